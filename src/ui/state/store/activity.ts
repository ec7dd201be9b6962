// Changes to the activity log: newest first, with an end.

import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { createEvent } from '../../../shared/base/event';
import { useAppStore } from './app-store';

const MAX_ENTRIES = 500;

/** A known command keeps its place, so that a row does not jump while somebody reads it. */
export function mergeActivityEntry(list: readonly ActivityEntry[], entry: ActivityEntry, max = MAX_ENTRIES) {
  const isKnown = list.some(({ commandId }) => commandId === entry.commandId);
  if (isKnown) return list.map((old) => (old.commandId === entry.commandId ? entry : old));
  return [entry, ...list].slice(0, max);
}

export const setActivity = (list: readonly ActivityEntry[]) => {
  const newestFirst = list.toSorted((a, b) => Date.parse(b.receivedAt) - Date.parse(a.receivedAt));
  useAppStore.setState({ activity: newestFirst.slice(0, MAX_ENTRIES) });
};

/** Takes a log that was read earlier: the entries that have arrived since then are newer. */
export function addEarlierActivity(log: readonly ActivityEntry[]) {
  const { activity } = useAppStore.getState();
  const known = new Set(activity.map(({ commandId }) => commandId));
  setActivity([...activity, ...log.filter(({ commandId }) => !known.has(commandId))]);
}

const entryArrived = createEvent<{ entry: ActivityEntry; previous: ActivityEntry | undefined }>((error) =>
  console.error('[activity] pendengar gagal', error),
);
/** For what follows commands while they run; `previous` is the entry that this one replaced. */
export const onActivityEntry = entryArrived.on;

export function addActivity(entry: ActivityEntry) {
  const { activity } = useAppStore.getState();
  const previous = activity.find(({ commandId }) => commandId === entry.commandId);
  useAppStore.setState({ activity: mergeActivityEntry(activity, entry) });
  entryArrived.emit({ entry, previous });
}
