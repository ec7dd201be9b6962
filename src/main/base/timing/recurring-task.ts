// A task that comes round again and again, but only while there is something to do.
import type { CancelTimer, Timers } from './timers';

export type RecurringTaskDeps = {
  timers: Pick<Timers, 'every'>;
  periodMs: number;
  isNeeded: () => boolean;
  run: () => void;
};

export function createRecurringTask({ timers, periodMs, isNeeded, run }: RecurringTaskDeps) {
  let cancel: CancelTimer | null = null;

  function stop() {
    cancel?.();
    cancel = null;
  }

  return Object.freeze({
    /** After everything that may change whether it is needed. It runs first as soon as it is. */
    look() {
      if (!isNeeded()) return stop();
      if (cancel) return;
      cancel = timers.every(periodMs, run);
      run();
    },
    stop,
  });
}
