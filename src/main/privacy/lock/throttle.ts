// The pauses after wrong secrets. Each is measured on both clocks, so that setting the time of day never shortens it.
import { THROTTLE_AFTER } from '../../../shared/privacy/lock-rules';
import type { Timers } from '../../base/timing/timers';
import { type LockFile, MAX_FAILED_ATTEMPTS, NO_FAILURES, parseStoredTime, toStoredTime } from './lock-file';

const FIRST_THROTTLE_MS = 30_000;
const MAX_THROTTLE_MS = 900_000;

export const throttleDelayMs = (failures: number) =>
  failures < THROTTLE_AFTER ? 0 : Math.min(FIRST_THROTTLE_MS * 2 ** (failures - THROTTLE_AFTER), MAX_THROTTLE_MS);

export type ThrottleDeps = {
  file: Pick<LockFile, 'get' | 'change'>;
  now: () => number;
  timers: Pick<Timers, 'monotonicMs'>;
};
export type Throttle = ReturnType<typeof createThrottle>;

export function createThrottle({ file, now, timers }: ThrottleDeps) {
  const pauseMs = () => throttleDelayMs(file.get().failedAttempts);

  function leftByTimeOfDay(at: number): number {
    const failedAt = parseStoredTime(file.get().lastFailureAt);
    return failedAt === null ? 0 : Math.max(0, Math.min(failedAt, at) + pauseMs() - at);
  }

  const restoredMs = leftByTimeOfDay(now()) || Math.min(file.get().blockRemainingMs ?? 0, pauseMs());
  let deadline = timers.monotonicMs() + restoredMs;
  const leftByDeadline = () => Math.max(0, Math.round(deadline - timers.monotonicMs()));

  return Object.freeze({
    /** The end of the pause that runs. */
    retryAt(): string | null {
      const at = now();
      // The clock was set back. Left as it is, the pause would last until the clock has caught up.
      if ((parseStoredTime(file.get().lastFailureAt) ?? at) > at) file.change({ lastFailureAt: toStoredTime(at) });
      const leftMs = Math.max(leftByTimeOfDay(at), leftByDeadline());
      return leftMs > 0 ? toStoredTime(at + leftMs) : null;
    },

    /** Answers how many there were in a row. */
    recordFailure(): number {
      const failedAttempts = Math.min(file.get().failedAttempts + 1, MAX_FAILED_ATTEMPTS);
      const delayMs = throttleDelayMs(failedAttempts);
      deadline = timers.monotonicMs() + delayMs;
      file.change({ failedAttempts, lastFailureAt: toStoredTime(now()), blockRemainingMs: delayMs || null });
      return failedAttempts;
    },

    reset(pinLength: number | null) {
      deadline = 0;
      file.change({ ...NO_FAILURES, pinLength });
    },
    dropDeadline() {
      deadline = 0;
    },
    saveRemaining: () => file.change({ blockRemainingMs: leftByDeadline() || null }),

    outlook() {
      const { failedAttempts } = file.get();
      return {
        attemptsBeforePause: Math.max(1, THROTTLE_AFTER - failedAttempts),
        nextPauseMs: throttleDelayMs(failedAttempts + 1),
      };
    },
  });
}
