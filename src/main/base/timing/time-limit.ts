// Waits for work, but only so long. The work itself goes on; only its waiter leaves.
import type { Timers } from './timers';

export async function withTimeLimit<T>(
  { after }: Pick<Timers, 'after'>,
  limitMs: number,
  work: Promise<T>,
  /** Answers in place of the work, or throws. */
  late: () => T,
): Promise<T> {
  let cancel = () => {};
  const timeIsUp = new Promise<void>((resolve) => {
    cancel = after(limitMs, resolve);
  });
  try {
    return await Promise.race([work, timeIsUp.then(late)]);
  } finally {
    cancel();
  }
}
