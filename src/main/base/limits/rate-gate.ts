// Lets one event of each kind through per interval.
const MAX_KEYS = 500;

export type RateGate = Readonly<{
  /** A clock that was set back lets the event through. */
  allow(key: string, now: number): boolean;
}>;

/** True when `at` lies less than `windowMs` before `now`; a time in the future does not count. */
export const isWithin = (at: number | null | undefined, windowMs: number, now: number) =>
  at !== null && at !== undefined && now >= at && now - at < windowMs;

export function createRateGate(windowMs: number): RateGate {
  const lastAt = new Map<string, number>();
  return Object.freeze({
    allow(key: string, now: number) {
      if (isWithin(lastAt.get(key), windowMs, now)) return false;
      if (lastAt.size >= MAX_KEYS) lastAt.clear(); // at worst one event too many gets through
      lastAt.set(key, now);
      return true;
    },
  });
}
