// The search behind the list's search field. Only the answer to the newest text counts.
import { chatState, setChatState } from './chat-store';
import { afterDelay, perGeneration } from './generation';
import { invokeForSlot } from './requests';

const SEARCH_DELAY_MS = 180;
const MIN_CHARS = 2;
const MAX_HITS = 40;

const search = perGeneration(() => ({ number: 0, cancel: () => {} }));

/**
 * The slot is the one at the time of typing. Cancelling stops a search that still waits; the
 * number makes the answer to one already sent worthless, even when the new text is too short to
 * search.
 */
export function setSearchQuery(query: string) {
  const state = search();
  const { slot } = chatState();
  const text = query.trim();
  const number = ++state.number;
  state.cancel();
  if (text.length < MIN_CHARS) {
    setChatState({ query, results: [], searching: false });
    return;
  }
  setChatState({ query, searching: true });
  state.cancel = afterDelay(SEARCH_DELAY_MS, async () => {
    const answer = await invokeForSlot(slot, 'searchMessages', { query: text, limit: MAX_HITS });
    // A new generation has its own state, which this answer must not touch.
    if (search() !== state || state.number !== number) return;
    setChatState({ searching: false, results: answer.ok ? answer.value.results : [] });
  });
}
