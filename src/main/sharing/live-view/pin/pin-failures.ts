// What wrong PINs cost: a growing delay, then a lock, and after too many in a day the PIN itself.
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';

const { pinLockAfterFailures, pinLockMs, pinAbuseFailures, pinAbuseWindowMs } = LIVE_VIEW_LIMITS;
const MAX_DELAY_MS = 8_000;

export type PinCounters = {
  /** The times of wrong PINs, the oldest first. */
  failures: number[];
  /** Stays when the lock is over: what came before it does not count toward the next. */
  lockedUntil: number | null;
  disabledReason: 'pin_abuse' | null;
};
export type PinFailureOutcome = { delayMs: number } & (
  | { kind: 'retry'; attemptsLeft: number }
  | { kind: 'locked' | 'disabled'; until: number }
);

export const liveViewPinFailureDelayMs = (inRow: number) =>
  Number.isFinite(inRow) && inRow >= 1 ? Math.min(MAX_DELAY_MS, 2 ** (inRow - 1) * 1_000) : 0;

const recent = (failures: readonly number[], now: number) =>
  failures.filter((at) => at > now - pinAbuseWindowMs).slice(-pinAbuseFailures);

const pinStreak = ({ failures, lockedUntil }: PinCounters, now: number) =>
  recent(failures, now).filter((at) => lockedUntil === null || at > lockedUntil).length;

/** Null while no lock runs. Never further ahead than one lock lasts, even when the clock was set back. */
export const pinLockedUntil = ({ lockedUntil }: PinCounters, now: number) =>
  lockedUntil !== null && lockedUntil > now ? Math.min(lockedUntil, now + pinLockMs) : null;

export const pinAttemptsLeft = (counters: PinCounters, now: number) =>
  pinLockedUntil(counters, now) === null ? Math.max(0, pinLockAfterFailures - pinStreak(counters, now)) : 0;

export function recordPinFailure(
  counters: PinCounters,
  now: number,
): { next: PinCounters; outcome: PinFailureOutcome } {
  const { lockedUntil, disabledReason } = counters;
  const next = { failures: recent([...counters.failures, now], now), lockedUntil, disabledReason };
  const streak = pinStreak(next, now);
  const delayMs = liveViewPinFailureDelayMs(streak);
  const until = now + pinLockMs;
  if (next.failures.length >= pinAbuseFailures) {
    return {
      next: { ...next, lockedUntil: until, disabledReason: 'pin_abuse' },
      outcome: { kind: 'disabled', until, delayMs },
    };
  }
  if (streak >= pinLockAfterFailures)
    return { next: { ...next, lockedUntil: until }, outcome: { kind: 'locked', until, delayMs } };
  return { next, outcome: { kind: 'retry', attemptsLeft: pinLockAfterFailures - streak, delayMs } };
}

/** Only a new PIN takes the mark of abuse away. */
export const recordPinSuccess = ({ disabledReason }: PinCounters): PinCounters => ({
  failures: [],
  lockedUntil: null,
  disabledReason,
});
