// Waits for work, but only so long. The work itself goes on; only its waiter leaves.
import type { Timers } from './timers';

/** A timer that is so late was held up with the whole application: the computer slept, or a debugger stopped it. */
const STOOD_STILL_MS = 1_000;
/** Others could not answer meanwhile either, or their answer is here and not yet read. */
const SECOND_CHANCE_MS = 2_000;

export async function withTimeLimit<T>(
  { after }: Pick<Timers, 'after'>,
  limitMs: number,
  work: Promise<T>,
  /** Answers in place of the work, or throws. */
  late: () => T,
): Promise<T> {
  const endsAt = performance.now() + limitMs;
  let cancel = () => {};
  const timeIsUp = new Promise<void>((resolve) => {
    cancel = after(limitMs, () => {
      if (performance.now() - endsAt < STOOD_STILL_MS) resolve();
      else cancel = after(Math.min(limitMs, SECOND_CHANCE_MS), resolve);
    });
  });
  try {
    return await Promise.race([work, timeIsUp.then(late)]);
  } finally {
    cancel();
  }
}
