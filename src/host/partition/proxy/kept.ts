// Something that is read anew now and then. A reading that fails or takes long does not take away what is known.
import { waitAtMost } from '../../wait-at-most';

export type KeptOptions = { keepMs: number; now?: () => number };

/** How long a new reading may hold up those who could go on with the last one. */
const PATIENCE_MS = 3_000;
const AGAIN_AFTER_FAILURE_MS = 5_000;

/** The first reading is waited for, and its failure thrown. */
export function createKept<T>(read: () => Promise<T>, { keepMs, now = Date.now }: KeptOptions): () => Promise<T> {
  let last: { value: T } | null = null;
  let failure: unknown;
  let dueAt = Number.NEGATIVE_INFINITY;
  let reading: { whole: Promise<void>; patience: Promise<void> } | null = null;

  async function readAnew() {
    try {
      last = { value: await read() };
      dueAt = now() + keepMs;
    } catch (error) {
      failure = error;
      dueAt = now() + Math.min(keepMs, AGAIN_AFTER_FAILURE_MS);
    }
    reading = null;
  }

  return async () => {
    if (!reading && now() >= dueAt) {
      const whole = readAnew();
      reading = { whole, patience: waitAtMost(PATIENCE_MS, whole) };
    }
    await (last ? reading?.patience : reading?.whole);
    if (last) return last.value;
    throw failure;
  };
}
