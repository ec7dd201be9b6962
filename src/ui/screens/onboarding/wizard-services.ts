// Which services the first-run wizard offers, and how their names fit on small cards.
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import { CUSTOM_ENTRY_ID } from '../add-service/catalog-search';

type Catalog = readonly PublicCatalogEntry[];

/** They stand first, in this order. */
const POPULAR = [
  'whatsapp',
  'whatsapp-business',
  'telegram',
  'instagram',
  'messenger',
  'gmail',
  'discord',
  'slack',
  'googlechat',
  'teams',
  'facebook',
  'xcom',
  'linkedin',
  'shopee',
  'tokopedia',
  'tiktok',
];

/** Only what can be added without another question: an entry without an address needs one from the user. */
export function wizardCatalog(catalog: Catalog): Catalog {
  const placeOf = ({ id }: PublicCatalogEntry) => (POPULAR.includes(id) ? POPULAR.indexOf(id) : POPULAR.length);
  return catalog.filter(({ id, url }) => id !== CUSTOM_ENTRY_ID && url !== '').sort((a, b) => placeOf(a) - placeOf(b));
}

/** "WhatsApp Business" beside "WhatsApp" is shown as its variant "Business". */
export function twinParts(
  { name }: Pick<PublicCatalogEntry, 'name'>,
  catalog: ReadonlyArray<Pick<PublicCatalogEntry, 'name'>>,
): { base: string; variant: string | null } {
  const bases = catalog.filter((other) => other.name !== '' && name.startsWith(`${other.name} `));
  const base = bases.map((other) => other.name).sort((a, b) => b.length - a.length)[0];
  return base === undefined ? { base: name, variant: null } : { base, variant: name.slice(base.length).trim() || null };
}
