// The delayed work of one view. It dies with the view, and a task that fails is logged.
import type { CancelTimer, Timers } from '../../../base/timing/timers';

export type ViewDelays = ReturnType<typeof createViewDelays>;

export type ViewDelaysDeps = {
  timers: Pick<Timers, 'after'>;
  isClosing: () => boolean;
  onError: (error: unknown) => void;
};

export function createViewDelays({ timers, isClosing, onError }: ViewDelaysDeps) {
  const pending = new Set<CancelTimer>();

  return Object.freeze({
    after(delayMs: number, run: () => void): CancelTimer {
      const cancelTimer = timers.after(delayMs, () => {
        pending.delete(cancel);
        if (isClosing()) return;
        try {
          run();
        } catch (error) {
          onError(error);
        }
      });
      const cancel = () => {
        pending.delete(cancel);
        cancelTimer();
      };
      pending.add(cancel);
      return cancel;
    },
    cancelAll() {
      for (const cancel of [...pending]) cancel();
    },
  });
}
