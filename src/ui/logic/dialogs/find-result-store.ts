// What the search in a service's page has found. Answers come as events, some of them late.
import { createUiStore } from '../../state/store/ui-store';

export type FindResult = {
  readonly requestId: number;
  readonly activeMatchOrdinal: number;
  readonly matches: number;
  readonly finalUpdate: boolean;
};

/** The find bar searches this long after the last key. */
export const FIND_TYPING_DELAY_MS = 120;
export const FIND_QUERY_MAX = 1_000; // characters

export const FindResultStore = createUiStore<{ pending: number | null; result: FindResult | null }>({
  pending: null,
  result: null,
});

/** The number of the latest search: what an earlier one still answers is dropped. */
export const setPendingFind = (requestId: number) => FindResultStore.setState({ pending: requestId });
export const resetFindResults = () => FindResultStore.setState({ pending: null, result: null });
export const receiveFindResult = (result: FindResult) =>
  FindResultStore.setState((state) =>
    state.pending !== null && result.requestId < state.pending ? state : { result },
  );
