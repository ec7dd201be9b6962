// Which entries of the catalog are offered for a category and a search.
import { CATEGORY_ORDER, type PublicCatalogEntry, type ServiceCategory } from '../../../shared/services/catalog';

type Catalog = readonly PublicCatalogEntry[];
export type CategoryChoice = 'all' | ServiceCategory;

/** Takes any address; it stands apart from the services that have a name. */
export const CUSTOM_ENTRY_ID = 'custom';

const namedEntries = (catalog: Catalog) => catalog.filter(({ id }) => id !== CUSTOM_ENTRY_ID);

/** Those with an entry, and the last one, where the custom entry is. */
export function catalogCategories(catalog: Catalog): CategoryChoice[] {
  const used = new Set(namedEntries(catalog).map(({ category }) => category));
  return ['all', ...CATEGORY_ORDER.filter((category) => category === 'other' || used.has(category))];
}

function matchesQuery({ id, name, description, keywords }: PublicCatalogEntry, query: string): boolean {
  const wanted = query.trim().toLowerCase();
  return [name, id, description.id, description.en, ...keywords].some((text) => text.toLowerCase().includes(wanted));
}

/** Those that are called so come before those that only speak of it. */
export function searchEntries(entries: Catalog, query: string): Catalog {
  const wanted = ` ${query.trim().toLowerCase()}`;
  const isCalledSo = ({ name }: PublicCatalogEntry) => ` ${name.toLowerCase()}`.includes(wanted);
  const found = entries.filter((entry) => matchesQuery(entry, query));
  return [...found.filter(isCalledSo), ...found.filter((entry) => !isCalledSo(entry))];
}

export const searchCatalog = (catalog: Catalog, category: CategoryChoice, query: string): Catalog =>
  searchEntries(
    namedEntries(catalog).filter((entry) => category === 'all' || entry.category === category),
    query,
  );

/** The custom entry's name in both languages; it comes first for whoever types it. */
const CUSTOM_NAMES = ['custom service', 'layanan kustom', 'kustom'];
const MIN_NAME_LETTERS = 3;

export function seeksCustomEntry(query: string): boolean {
  const wanted = query.trim().toLowerCase();
  return wanted.length >= MIN_NAME_LETTERS && CUSTOM_NAMES.some((name) => name.startsWith(wanted));
}
