// Two ways to wait: no longer than so long, and one after the other.
import type { PageTimers } from './environment';

export const TOO_LATE = Symbol('too late');

/** The work goes on when the time is over. */
export function within<T>(timers: PageTimers, limitMs: number, work: Promise<T>): Promise<T | typeof TOO_LATE> {
  return new Promise((resolve, reject) => {
    const cancel = timers.after(limitMs, () => resolve(TOO_LATE));
    work.then(resolve, reject).finally(cancel);
  });
}

export const succeedsWithin = (timers: PageTimers, limitMs: number, work: Promise<unknown>) =>
  within(timers, limitMs, work).then(
    (outcome) => outcome !== TOO_LATE,
    () => false,
  );

/** A step that fails does not stop those behind it. */
export function createChain() {
  let last: Promise<unknown> = Promise.resolve();
  return (step: () => unknown, onFailed: () => void) => (last = last.then(step).catch(onFailed));
}
