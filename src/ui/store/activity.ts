// Changes to the activity log: newest first, with an end.
import type { ActivityEntry } from '../../shared/ui-records/activity-entry';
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

export const addActivity = (entry: ActivityEntry) =>
  useAppStore.setState(({ activity }) => ({ activity: mergeActivityEntry(activity, entry) }));
