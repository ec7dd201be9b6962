// Remembers in the page's storage which notices the person has had. Where there is no storage, for as long as the page
// lives.
import { attempt } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';

const DAY_MS = 24 * 60 * 60_000;
const MAX_KEPT = 16;
const memory = new Map<string, string>();

function read(name: string): string | null {
  return (
    attempt(
      () => localStorage.getItem(name),
      () => null,
    ) ??
    memory.get(name) ??
    null
  );
}

function write(name: string, text: string) {
  memory.set(name, text);
  attempt(
    () => localStorage.setItem(name, text),
    () => {},
  );
}

/** True the first time that it is asked for this text. */
export function isFirstTime(name: string, text: string): boolean {
  if (read(name) === text) return false;
  write(name, text);
  return true;
}

/** True at most once a day for each key. */
export function isDueToday(name: string, key: string, now: number): boolean {
  const parsed: unknown = attempt(
    () => JSON.parse(read(name) ?? '{}'),
    () => ({}),
  );
  const seen = Object.entries(isRecord(parsed) ? parsed : {}).filter(
    (entry): entry is [string, number] => typeof entry[1] === 'number',
  );
  const at = seen.find(([known]) => known === key)?.[1];
  if (at !== undefined && now >= at && now - at < DAY_MS) return false;
  const kept = [...seen.filter(([known]) => known !== key), [key, now] as [string, number]];
  const newest = kept.sort((one, other) => other[1] - one[1]).slice(0, MAX_KEPT);
  write(name, JSON.stringify(Object.fromEntries(newest)));
  return true;
}
