// The first step: find a service in the catalog, with the mouse or without.
import { Search, SearchX, Sparkles } from 'lucide-react';
import { type KeyboardEvent, useDeferredValue, useRef, useState } from 'react';
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import { Button } from '../../kit/controls/button';
import { cn } from '../../kit/controls/class-names';
import { SegmentedControl } from '../../kit/controls/segmented-control';
import { TextInput } from '../../kit/controls/text-input';
import { DialogDescription, DialogHeader, DialogTitle } from '../../kit/dialogs/dialog';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { serviceTypeName } from '../../logic/model/names';
import { normalizeServiceUrl } from '../../logic/model/service-address';
import { useWindowBelow } from '../../logic/theme/window-size';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import {
  type CategoryChoice,
  CUSTOM_ENTRY_ID,
  catalogCategories,
  searchCatalog,
  seeksCustomEntry,
} from './catalog-search';
import { assistantCapabilities, entryDescription, isCustomEntry } from './entry-texts';
import { resolveGridMove } from './grid-keys';

/** The width of the window from which on the categories need no smaller letters to stay in one row. */
const CATEGORIES_FIT_FROM = 800;

/** `typed`: the search that found nothing. It may be the address of what is wanted. */
type PickEntry = (entry: PublicCatalogEntry, typed?: string) => void;

export function CatalogPicker({ onPick }: { onPick: PickEntry }) {
  const { t } = useTranslator();
  const catalog = useAppStore((state) => state.catalog);
  const [query, setQuery] = useState('');
  const [category, setCategory] = useState<CategoryChoice>('all');
  const isNarrow = useWindowBelow(CATEGORIES_FIT_FROM);
  const search = useRef<HTMLInputElement>(null);
  const grid = useRef<HTMLDivElement>(null);
  /** All the cards take a busy computer seconds: first the search, which somebody may be typing into already. */
  const hasCards = useDeferredValue(true, false);

  const found = searchCatalog(catalog, category, query);
  const custom = catalog.find(({ id }) => id === CUSTOM_ENTRY_ID);
  const hasCustomCard = custom !== undefined && (category === 'all' || category === 'other');
  const isCustomSought = hasCustomCard && seeksCustomEntry(query);
  const hasNothing = found.length === 0 && !isCustomSought && (query.trim() !== '' || !hasCustomCard);

  const cards = () => [...(grid.current?.querySelectorAll('button') ?? [])];

  function onSearchKey(event: KeyboardEvent) {
    if (event.key === 'ArrowDown') cards()[0]?.focus();
    else if (event.key === 'Enter' && found.length === 1 && !isCustomSought) onPick(found[0]!);
    else if (event.key === 'Enter' && found.length === 0 && custom && normalizeServiceUrl(query).ok)
      onPick(custom, query);
    else return;
    event.preventDefault();
  }

  function onGridKey(event: KeyboardEvent) {
    const all = cards();
    const columns = getComputedStyle(grid.current!).gridTemplateColumns.split(' ').length;
    const index = all.indexOf(document.activeElement as HTMLButtonElement);
    const move = resolveGridMove(event.key, index, all.length, columns);
    if (!move) return;
    event.preventDefault();
    if (move.focus === 'search') search.current?.focus();
    else all[move.index]?.focus();
  }

  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('addService.title')}</DialogTitle>
        <DialogDescription>{t('addService.subtitle')}</DialogDescription>
      </DialogHeader>
      <div className="flex shrink-0 flex-wrap items-center gap-2 px-6 pb-4">
        <div className="relative min-w-52 flex-1">
          <Search aria-hidden className="pointer-events-none absolute top-2.5 left-3 size-4 text-subtle" />
          <TextInput
            ref={search}
            data-autofocus
            value={query}
            placeholder={t('addService.search')}
            aria-label={t('addService.search')}
            onChange={(event) => setQuery(event.target.value)}
            onKeyDown={onSearchKey}
            className="pl-9"
          />
        </div>
        <SegmentedControl
          label={t('addService.categories.all')}
          value={category}
          onChange={setCategory}
          options={catalogCategories(catalog).map((value) => ({ value, label: t(`addService.categories.${value}`) }))}
          size={isNarrow ? 'sm' : 'md'}
          className={isNarrow ? 'grow [&>button]:grow [&>button]:px-1.5' : undefined}
        />
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto border-line border-t bg-sunken px-6 py-5">
        {hasNothing ? (
          <div className="flex h-full flex-col items-center justify-center gap-4 text-center">
            <SearchX aria-hidden className="size-8 text-subtle" />
            <p role="status" className="max-w-sm text-body text-muted">
              {query.trim() ? t('addService.noResults', { query: query.trim() }) : t('addService.emptyCategory')}
            </p>
            {custom && <Button onClick={() => onPick(custom, query)}>{t('addService.useCustom')}</Button>}
          </div>
        ) : (
          // biome-ignore lint/a11y/noStaticElementInteractions: the keys go to the cards, which are buttons.
          <div
            ref={grid}
            onKeyDown={onGridKey}
            className="grid grid-cols-[repeat(auto-fill,minmax(236px,1fr))] gap-2.5"
          >
            {isCustomSought && <CatalogCard entry={custom} onPick={onPick} />}
            {hasCards && found.map((entry) => <CatalogCard key={entry.id} entry={entry} onPick={onPick} />)}
            {hasCards && hasCustomCard && !isCustomSought && <CatalogCard entry={custom} onPick={onPick} />}
          </div>
        )}
      </div>
    </>
  );
}

function CatalogCard({ entry, onPick }: { entry: PublicCatalogEntry; onPick: PickEntry }) {
  const translator = useTranslator();
  const name = serviceTypeName(translator, entry, entry.id);
  return (
    <button
      type="button"
      title={name}
      onClick={() => onPick(entry)}
      className={cn(
        'flex flex-col items-start rounded-lg border border-line bg-surface p-3.5 text-left shadow-low',
        'transition-[border-color,background-color] duration-150 hover:border-line-strong hover:bg-surface-hover',
        isCustomEntry(entry) && 'border-control border-dashed bg-transparent shadow-none',
      )}
    >
      <span className="flex min-h-9 w-full items-center gap-2.5">
        <ServiceIconTile type={entry.id} name={name} size={32} />
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium text-body-sm">{name}</span>
          {assistantCapabilities(entry).length > 0 && (
            <span className="flex items-center gap-1 text-accent-text text-micro">
              <Sparkles aria-hidden className="size-3 shrink-0" />
              <span className="truncate">{translator.t('addService.aiCapable')}</span>
            </span>
          )}
        </span>
      </span>
      <span className="mt-2.5 text-caption text-muted">{entryDescription(translator, entry)}</span>
    </button>
  );
}
