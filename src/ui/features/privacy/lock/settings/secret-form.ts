// What is wrong with the form that sets, changes or removes the secret, and when to say so.
import {
  isWeakPinPattern,
  PASSWORD_MIN_CHARS,
  PIN_PATTERN,
  SECRET_MAX_CHARS,
} from '../../../../../shared/privacy/lock-rules';
import type { LockMethod } from '../../../../../shared/privacy/lock-status';

/** Nobody wants to be corrected at the first keys. */
const CHECK_FROM_CHARS = 4;

export function checkLockSecretInput(method: LockMethod, secret: string) {
  if (secret === '') return 'empty';
  if (secret.length > SECRET_MAX_CHARS) return 'tooLong';
  if (method === 'password') return secret.length < PASSWORD_MIN_CHARS ? 'passwordLength' : null;
  if (/[^0-9]/.test(secret)) return 'pinDigits';
  if (!PIN_PATTERN.test(secret)) return 'pinLength';
  return isWeakPinPattern(secret) ? 'pinWeak' : null;
}

export type SecretForm = { method: LockMethod; current: string; secret: string; repeat: string; isSubmitted: boolean };

/** The keys of the texts to show below each field. Once the form is submitted, that is all that is wrong. */
export function resolveFormErrors({ method, current, secret, repeat, isSubmitted }: SecretForm) {
  const problem = isSubmitted || secret.length >= CHECK_FROM_CHARS ? checkLockSecretInput(method, secret) : null;
  const differs = repeat !== '' && repeat !== secret && (isSubmitted || repeat.length >= secret.length);
  const missing = (text: string) => (isSubmitted && text === '' ? ('privacy.lock.dialog.errors.empty' as const) : null);
  return {
    current: missing(current),
    secret: problem && (`privacy.lock.dialog.errors.${problem}` as const),
    repeat: differs ? ('privacy.lock.dialog.mismatch' as const) : missing(repeat),
  };
}
