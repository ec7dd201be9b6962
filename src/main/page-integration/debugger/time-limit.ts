// Gives up waiting for a page that does not answer.
import type { Timers } from '../../timing/timers';

export class TimeLimitError extends Error {
  override readonly name = 'TimeLimitError';
}

/**
 * When the limit wins, only the waiting ends: the work behind the answer goes on, and its late
 * result is ignored.
 */
export const createTimeLimit =
  (timers: Pick<Timers, 'after'>) =>
  async <T>(limitMs: number, answer: Promise<T>, question: string): Promise<T> => {
    let cancel = () => {};
    const limit = new Promise<never>((_, reject) => {
      cancel = timers.after(limitMs, () => reject(new TimeLimitError(`${question} tidak dijawab dalam batas waktu`)));
    });
    try {
      return await Promise.race([answer, limit]);
    } finally {
      // Without this, the timer would stay pending after an early answer or failure.
      cancel();
    }
  };
