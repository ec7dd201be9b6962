// Allows a crashed page a few quick reloads, then none until it has been calm for a while.
const WINDOW_MS = 5 * 60_000;
const RELOAD_DELAYS_MS = [1_000, 4_000, 10_000] as const;

export type CrashVerdict = { action: 'reload'; delayMs: number } | { action: 'give_up' };
export type CrashTracker = ReturnType<typeof createCrashTracker>;

export function createCrashTracker() {
  let crashes: readonly number[] = [];
  return Object.freeze({
    record(now: number): CrashVerdict {
      crashes = [...crashes.filter((at) => now - at < WINDOW_MS), now];
      const delayMs = RELOAD_DELAYS_MS[crashes.length - 1];
      return delayMs === undefined ? { action: 'give_up' } : { action: 'reload', delayMs };
    },
    /** A successful load does not: a page that dies soon after each load must come to rest. */
    reset() {
      crashes = [];
    },
  });
}
