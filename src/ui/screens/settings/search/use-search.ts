// What the search has found, and which result the arrow keys have reached.
import { useMemo } from 'react';
import { useSections } from '../../../kit/settings-pages/sections';
import { createUiStore } from '../../../state/store/ui-store';
import { useTranslator } from '../../../texts/ui-translator';
import { searchSettings } from './search-settings';

export const useReachedResult = createUiStore<{ index: number }>({ index: 0 });
export const reachResult = (index: number) => useReachedResult.setState({ index });

export const RESULTS_ID = 'settings-search-results';
export const resultId = (index: number) => `${RESULTS_ID}-${index}`;

export function useFoundEntries(query: string) {
  const sections = useSections();
  const translator = useTranslator();
  return useMemo(() => searchSettings(query, sections, translator), [query, sections, translator]);
}
