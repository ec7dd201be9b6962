// Which PINs the owner and team members may choose.
import { LIVE_VIEW_PIN_PATTERN } from './live-view-values';

/** Weak is one digit repeated, or counting up or down, also past 9 or 0. */
export function liveViewPinProblem(pin: unknown): 'format' | 'weak' | null {
  if (typeof pin !== 'string' || !LIVE_VIEW_PIN_PATTERN.test(pin)) return 'format';
  const digits = [...pin].map(Number);
  const stepsBy = (step: number) => digits.slice(1).every((digit, before) => digit === (digits[before]! + step) % 10);
  return [0, 1, 9].some(stepsBy) ? 'weak' : null;
}
