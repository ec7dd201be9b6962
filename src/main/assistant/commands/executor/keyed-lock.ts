// Lets the work of one key run one at a time, in the order of arrival.
import { abortReason, throwIfAborted } from '../../automation/errors';

/** Ends when `pending` has settled either way, and fails when the signal comes first. */
export function waitOrAbort(pending: Promise<unknown>, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const onAbort = () => reject(abortReason(signal));
    const onSettled = () => {
      signal.removeEventListener('abort', onAbort);
      resolve();
    };
    pending.then(onSettled, onSettled);
    throwIfAborted(signal);
    signal.addEventListener('abort', onAbort, { once: true });
  });
}

export function createKeyedLock() {
  const tails = new Map<string, Promise<void>>();

  return Object.freeze({
    async run<T>(key: string, signal: AbortSignal, work: () => Promise<T>): Promise<T> {
      const previous = tails.get(key) ?? Promise.resolve();
      let release = () => {};
      const released = new Promise<void>((resolve) => {
        release = resolve;
      });
      // The key stays until all before this one have ended too: a waiter that gives up must not free the holder's key.
      const tail: Promise<void> = Promise.all([previous, released]).then(() => {
        if (tails.get(key) === tail) tails.delete(key);
      });
      tails.set(key, tail);
      try {
        await waitOrAbort(previous, signal);
        return await work();
      } finally {
        release();
      }
    },
    size: () => tails.size,
  });
}
