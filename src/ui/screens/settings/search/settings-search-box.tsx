// The field of the search. The arrow keys move through the results while one goes on typing.
import { Search, X } from 'lucide-react';
import type { KeyboardEvent, RefObject } from 'react';
import { Button } from '../../../kit/controls/button';
import { KeyCaps } from '../../../kit/controls/key-caps';
import { TextInput } from '../../../kit/controls/text-input';
import { primaryKey } from '../../../logic/keyboard/key-labels';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import type { FoundEntry } from './search-settings';
import { RESULTS_ID, reachResult, resultId, useReachedResult } from './use-search';

export type SettingsSearchBoxProps = {
  input: RefObject<HTMLInputElement | null>;
  query: string;
  found: readonly FoundEntry[];
  onChange: (query: string) => void;
  onPick: (found: FoundEntry) => void;
};

export function SettingsSearchBox({ input, query, found, onChange, onPick }: SettingsSearchBoxProps) {
  const { t } = useTranslator();
  const platform = useAppStore((state) => state.appInfo.platform);
  const reached = useReachedResult((state) => state.index);
  const isSearching = query.trim() !== '';

  function change(next: string) {
    reachResult(0);
    onChange(next);
  }

  function onKeyDown(event: KeyboardEvent) {
    if (!isSearching) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step !== undefined) {
      event.preventDefault();
      if (found.length > 0) reachResult((reached + step + found.length) % found.length);
    } else if (event.key === 'Enter') {
      const picked = found[reached] ?? found[0];
      if (picked) onPick(picked);
    }
  }

  return (
    <div className="relative">
      <Search aria-hidden className="pointer-events-none absolute top-2.5 left-2.5 size-4 text-subtle" />
      <TextInput
        ref={input}
        data-settings-search
        role="combobox"
        aria-label={t('settings.search.label')}
        aria-expanded={isSearching}
        aria-controls={isSearching ? RESULTS_ID : undefined}
        aria-activedescendant={isSearching && found.length > 0 ? resultId(reached) : undefined}
        aria-autocomplete="list"
        autoComplete="off"
        placeholder={t('settings.search.placeholder')}
        value={query}
        onChange={(event) => change(event.target.value)}
        onKeyDown={onKeyDown}
        className="pr-16 pl-8.5"
      />
      {query === '' ? (
        <KeyCaps keys={[primaryKey(platform), 'F']} className="pointer-events-none absolute top-2 right-2.5" />
      ) : (
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={t('settings.search.clear')}
          className="absolute top-1.5 right-1.5"
          onClick={() => {
            change('');
            input.current?.focus();
          }}
        >
          <X aria-hidden />
        </Button>
      )}
    </div>
  );
}
