// Holds a request until something has happened, its time is over, or its caller has left.
import type { Unsubscribe } from '../../shared/base/event';
import type { Clock } from './clock';

export type Wait = {
  isDone: () => boolean;
  /** `isDone` is asked again after each of these. */
  onNews: (listener: () => void) => Unsubscribe;
  limitMs: number;
  signal?: AbortSignal;
};

export function waitFor(clock: Pick<Clock, 'after'>, { isDone, onNews, limitMs, signal }: Wait): Promise<void> {
  if (signal?.aborted || limitMs <= 0 || isDone()) return Promise.resolve();
  return new Promise((resolve) => {
    const undo = [onNews(() => isDone() && finish()), clock.after(limitMs, finish)];
    signal?.addEventListener('abort', finish);

    function finish() {
      for (const end of undo) end();
      signal?.removeEventListener('abort', finish);
      resolve();
    }
  });
}
