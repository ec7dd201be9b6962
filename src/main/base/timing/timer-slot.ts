// A place for one timer: setting it again replaces the one that waits.
import type { CancelTimer, Timers } from './timers';

export type TimerSlot = ReturnType<typeof createTimerSlot>;

export function createTimerSlot(timers: Pick<Timers, 'after'>) {
  let end: CancelTimer | null = null;

  function cancel() {
    end?.();
    end = null;
  }

  return Object.freeze({
    set(delayMs: number, run: () => unknown) {
      cancel();
      end = timers.after(delayMs, () => {
        end = null;
        run();
      });
    },
    isSet: () => end !== null,
    cancel,
  });
}
