// Keeps those who try again when something has come back from doing it too often.
import type { Timers } from '../../base/timing/timers';

/** Runs at once, then at most once in each gap; triggers inside a gap become one run at its end. */
export function createTriggerCoalescer(
  { monotonicMs, after }: Pick<Timers, 'monotonicMs' | 'after'>,
  gapMs: number,
  run: () => void,
) {
  let lastRunAt = Number.NEGATIVE_INFINITY;
  let isWaiting = false;

  function runNow() {
    isWaiting = false;
    lastRunAt = monotonicMs();
    run();
  }
  return () => {
    if (isWaiting) return;
    const waitMs = lastRunAt + gapMs - monotonicMs();
    if (waitMs <= 0) return runNow();
    isWaiting = true;
    after(waitMs, runNow);
  };
}
