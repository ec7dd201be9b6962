// Counts sends in a sliding window of time.
type Timed = { readonly at: number };

/** A time in the future counts as now, so a clock that was set back never makes a send look older than it is. */
export const clampAt = (at: number, now: number) => Math.min(at, now);

const timesInWindow = (entries: readonly Timed[], windowMs: number, now: number) =>
  entries.filter(({ at }) => at > now - windowMs).map(({ at }) => clampAt(at, now));

export const countInWindow = (entries: readonly Timed[], windowMs: number, now: number) =>
  timesInWindow(entries, windowMs, now).length;

/** When a full window has room again; null while it has room. */
export function windowRetryAt(entries: readonly Timed[], windowMs: number, limit: number, now: number): number | null {
  const times = timesInWindow(entries, windowMs, now);
  if (times.length < limit) return null;
  return (times.sort((a, b) => a - b)[times.length - limit] ?? now) + windowMs;
}
