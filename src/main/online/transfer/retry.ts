// Repeats a request that may well succeed next time, with growing pauses.
import { isTransient } from './api/api-error';
import { abortableSleep, throwIfAborted } from './cancellation';
import type { OwnComputer, TransferDeps } from './transfer-deps';

/**
 * Caps the growing pause alone; a longer wait asked for by the server still holds.
 */
const MAX_PAUSE_MS = 30_000;

export type RetryRule = { tries: number; signal: AbortSignal; heedsRetryAfter?: boolean };
export type Retry = <T>(rule: RetryRule, request: () => Promise<T>) => Promise<T>;
export type RetryDeps = Pick<TransferDeps, 'timers'> & Pick<OwnComputer, 'timing'>;

export const createRetry =
  ({ timers, timing }: RetryDeps): Retry =>
  async ({ tries, signal, heedsRetryAfter }, request) => {
    for (let done = 0; ; done++) {
      throwIfAborted(signal);
      try {
        return await request();
      } catch (error) {
        // An abort during the request comes out as the abort, not as the error that the broken
        // request threw.
        throwIfAborted(signal);
        // With three tries, failures at `done` 0 and 1 lead to a pause and the one at 2 is thrown
        // on; even zero tries make one request.
        if (!isTransient(error) || done + 1 >= tries) throw error;
        const askedMs = heedsRetryAfter ? (error.retryAfterS ?? 0) * 1_000 : 0;
        await abortableSleep(timers, Math.max(askedMs, Math.min(timing.retryBaseMs * 2 ** done, MAX_PAUSE_MS)), signal);
      }
    }
  };
