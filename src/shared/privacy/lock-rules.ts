// What the core and the page agree on about the lock's secret.
import type { LockSettings } from '../app/settings';

export const PIN_MIN_DIGITS = 6;
export const PIN_MAX_DIGITS = 12;
export const PIN_PATTERN = /^[0-9]{6,12}$/;
export const PASSWORD_MIN_CHARS = 8;
export const SECRET_MAX_CHARS = 256;
/** Pauses begin with this many wrong secrets in a row. */
export const THROTTLE_AFTER = 5;
export const BIOMETRIC_MAX_FAILURES = 3;
export const MAX_LOCKED_SERVICES = 100;

export const validPinLength = (length: unknown): length is number =>
  Number.isInteger(length) && Number(length) >= PIN_MIN_DIGITS && Number(length) <= PIN_MAX_DIGITS;

/** Digits that are all the same, or count up or down by one; 9 and 0 are neighbours. */
export function isWeakPinPattern(digits: string): boolean {
  const steps = new Set([...digits.slice(1)].map((digit, index) => (Number(digit) - Number(digits[index]) + 10) % 10));
  return steps.size === 1 && [0, 1, 9].some((step) => steps.has(step));
}

export const resolveLockUx = (lock?: Partial<LockSettings>) => ({
  pinAutoSubmit: lock?.pinAutoSubmit !== false,
  biometricAutoPrompt: lock?.biometricAutoPrompt !== false,
  unlockActiveWithApp: lock?.unlockActiveWithApp === true,
});
