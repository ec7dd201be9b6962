// Checks a secret against the stored record, and counts the wrong ones.
import type { LockAttemptResult, LockRefusal } from '../../../shared/privacy/lock-status';
import type { Logger } from '../../base/logging/log';
import type { LockFile } from './lock-file';
import { pinLengthOf, verifySecret } from './secret-record';
import type { Throttle } from './throttle';

export const OK = Object.freeze({ ok: true } as const);
export const refusal = (reason: LockRefusal, retryAt: string | null = null): LockAttemptResult => ({
  ok: false,
  reason,
  retryAt,
});

export type SecretCheckDeps = {
  file: Pick<LockFile, 'record'>;
  throttle: Pick<Throttle, 'retryAt' | 'recordFailure' | 'reset'>;
  notify: () => void;
  log: Logger;
};
export type SecretCheck = ReturnType<typeof createSecretCheck>;

export function createSecretCheck({ file, throttle, notify, log }: SecretCheckDeps) {
  let lastTurn: Promise<unknown> = Promise.resolve();

  return Object.freeze({
    /** All that checks or changes the secret takes turns: guesses sent together must meet the pause too. */
    inTurn<Result>(job: () => Promise<Result>): Promise<Result> {
      const turn = lastTurn.then(job);
      lastTurn = turn.catch(() => {});
      return turn;
    },

    /** Only inside a turn. It takes a while, and the application may lock meanwhile. Null is refused, but not counted. */
    async check(secret: string | null, whenWrong: 'wrong' | 'wrong_current'): Promise<LockAttemptResult> {
      const record = file.record();
      if (!record) return refusal('not_configured');
      const retryAt = throttle.retryAt();
      if (retryAt !== null) return refusal('throttled', retryAt);
      if (secret === null) return refusal(whenWrong);
      if (await verifySecret(secret, record)) {
        throttle.reset(pinLengthOf(record.method, secret));
        return OK;
      }
      log.warn('percobaan buka kunci gagal', { count: throttle.recordFailure() });
      notify();
      return refusal(whenWrong, throttle.retryAt());
    },
  });
}
