// Notices that nobody has used the application for the time that the user chose.
import { attempt } from '../../../shared/base/attempt';
import type { CancelTimer, Timers } from '../../base/timing/timers';

const IDLE_CHECK_MS = 15_000;

export type IdleSources = { systemIdleMs: () => number; isInUse: () => boolean };
export type IdleWatchDeps = {
  sources: IdleSources;
  /** 0: never. */
  limitMinutes: () => number;
  onIdle: () => void;
  now: () => number;
  timers: Timers;
};

export function createIdleWatch({ sources, limitMinutes, onIdle, now, timers }: IdleWatchDeps) {
  let usedAt = { monotonic: timers.monotonicMs(), timeOfDay: now() };
  let cancelTimer: CancelTimer | null = null;

  function noteActivity(agoMs = 0) {
    const monotonic = timers.monotonicMs() - agoMs;
    if (monotonic >= usedAt.monotonic) usedAt = { monotonic, timeOfDay: now() - agoMs };
  }

  function report(idleMs: number) {
    if (limitMinutes() > 0 && idleMs >= limitMinutes() * 60_000) onIdle();
  }

  function tickIdle() {
    // The system's idle time tells of this application only while it is what the person works with.
    const systemIdleMs = attempt(
      () => (sources.isInUse() ? sources.systemIdleMs() : null),
      () => null,
    );
    if (systemIdleMs !== null && systemIdleMs >= 0) noteActivity(systemIdleMs);
    report(timers.monotonicMs() - usedAt.monotonic);
  }

  return Object.freeze({
    noteActivity: () => noteActivity(),
    /** The monotonic clock may stand still while the computer sleeps. */
    checkAfterSleep: () => report(now() - usedAt.timeOfDay),
    setWatching(isWanted: boolean) {
      if (isWanted === (cancelTimer !== null)) return;
      cancelTimer?.();
      cancelTimer = isWanted ? timers.every(IDLE_CHECK_MS, tickIdle) : null;
      if (isWanted) noteActivity();
    },
  });
}
