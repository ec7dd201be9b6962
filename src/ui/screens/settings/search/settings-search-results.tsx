// The settings that the search has found.
import { useEffect } from 'react';
import { cn } from '../../../kit/controls/class-names';
import { useTranslator } from '../../../texts/ui-translator';
import { type FoundEntry, settingsEntryTabLabel } from './search-settings';
import { RESULTS_ID, reachResult, resultId, useReachedResult } from './use-search';

export type SettingsSearchResultsProps = {
  query: string;
  found: readonly FoundEntry[];
  onPick: (found: FoundEntry) => void;
};

export function SettingsSearchResults({ query, found, onPick }: SettingsSearchResultsProps) {
  const { t, tp } = useTranslator();
  const reached = useReachedResult((state) => state.index);
  useEffect(() => {
    document.getElementById(resultId(reached))?.scrollIntoView({ block: 'nearest' });
  }, [reached]);

  if (found.length === 0) {
    return (
      <div id={RESULTS_ID} role="status" className="px-3 py-2 text-body-sm">
        <p className="font-medium [overflow-wrap:anywhere]">{t('settings.search.empty', { query: query.trim() })}</p>
        <p className="mt-1 text-caption text-muted">{t('settings.search.emptyHint')}</p>
      </div>
    );
  }
  return (
    <>
      <p id={`${RESULTS_ID}-count`} role="status" className="px-3 pb-1 font-medium text-micro text-subtle">
        {tp('settings.search.results', found.length)}
      </p>
      <div role="listbox" id={RESULTS_ID} aria-labelledby={`${RESULTS_ID}-count`} className="flex flex-col gap-px">
        {found.map((result, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the keys go to the search field
          <div
            key={result.entry.id}
            id={resultId(index)}
            role="option"
            tabIndex={-1}
            aria-selected={index === reached}
            // Scrolling under a still pointer is no movement.
            onMouseMove={({ movementX, movementY }) => (movementX || movementY) && reachResult(index)}
            onMouseDown={(event) => event.preventDefault()} // the field keeps the focus
            onClick={() => onPick(result)}
            className="no-drag flex items-start gap-2.5 rounded-md px-3 py-1.5 aria-selected:bg-selected"
          >
            <Result result={result} />
          </div>
        ))}
      </div>
    </>
  );
}

function Result({ result }: { result: FoundEntry }) {
  const { t } = useTranslator();
  const { section, entry } = result;
  const tab = settingsEntryTabLabel(result);
  const place = [t(`settings.tabs.${section.id}`), tab && t(tab)].filter(Boolean).join(' › ');
  return (
    <>
      <section.Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-subtle" />
      <span className="min-w-0 flex-1">
        <span className={cn('line-clamp-2 text-body-sm', entry.id === section.id && 'font-medium')}>
          {t(entry.title)}
        </span>
        {entry.id !== section.id && <span className="block truncate text-micro text-muted">{place}</span>}
      </span>
    </>
  );
}
