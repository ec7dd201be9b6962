// How running work learns that it is no longer wanted.
import type { Timers } from '../../base/timing/timers';

export class CanceledError extends Error {
  override readonly name = 'CanceledError';
  override readonly message = 'dibatalkan';
}

export function throwIfAborted(signal: AbortSignal | undefined) {
  if (signal?.aborted) throw new CanceledError();
}

export function abortableSleep(timers: Pick<Timers, 'after'>, delayMs: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    throwIfAborted(signal);
    const cancel = timers.after(delayMs, () => {
      signal.removeEventListener('abort', giveUp);
      resolve();
    });
    function giveUp() {
      cancel();
      reject(new CanceledError());
    }
    signal.addEventListener('abort', giveUp, { once: true });
  });
}
