// Keeps those who try again when something has come back from doing it too often.
import type { Timers } from '../../base/timing/timers';

/** Runs at once, then at most once in each gap; triggers inside a gap become one run at its end. */
export function createTriggerCoalescer({ now, after }: Pick<Timers, 'now' | 'after'>, gapMs: number, run: () => void) {
  let lastRunAt = Number.NEGATIVE_INFINITY;
  let isWaiting = false;

  function runNow() {
    isWaiting = false;
    lastRunAt = now();
    run();
  }
  return () => {
    if (isWaiting) return;
    const waitMs = lastRunAt + gapMs - now();
    if (waitMs <= 0) return runNow();
    isWaiting = true;
    after(waitMs, runNow);
  };
}
