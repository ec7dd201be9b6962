// The user's changes that the core has not answered yet. Each has a number, so that an answer settles exactly its own.
export type Pending<Change> = { readonly seq: number; readonly change: Change };

let lastSeq = 0;

/** One count for the whole page. */
export const nextOptimisticSeq = () => ++lastSeq;

export const withoutPending = <Change>(pending: readonly Pending<Change>[], seq: number) =>
  pending.filter((entry) => entry.seq !== seq);

/** Oldest first, so that the newest change wins. */
export const foldPending = <Value, Change>(
  base: Value,
  pending: readonly Pending<Change>[],
  apply: (value: Value, change: Change) => Value,
) => pending.reduce((value, { change }) => apply(value, change), base);
