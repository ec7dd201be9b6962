// What becomes of a key that the display has stopped before the browser gets it.
import { CONTROL } from './key-names';
import type { KeyGrab } from './x11-keys';

/** Why keys are kept back: the core wants it, or a page has yet to tell of a command or a click. */
export type HoldReason = 'core' | 'command' | 'click';
export type KeyVerdict =
  /** It hides what the window shows, and no page gets it. */
  | 'hide'
  | 'wait'
  /** It goes on, and what follows waits for what it does. */
  | 'command'
  | 'pass';

// By their place, which is the same on every keyboard.
export const ESCAPE = 9;
export const ENTERS = [36, 104];
export const F1 = 67;
const MODIFIER_KEYS: ReadonlySet<number> = new Set([37, 50, 62, 64, 66, 77, 92, 105, 108, 133, 134, 203]);

export const isModifier = ({ key }: KeyGrab) => MODIFIER_KEYS.has(key);
const mayCommand = (pressed: KeyGrab) =>
  !isModifier(pressed) && ((pressed.modifiers & CONTROL) !== 0 || [ESCAPE, F1, ...ENTERS].includes(pressed.key));

export function decideKey(
  pressed: KeyGrab,
  { isHiding, holds }: { isHiding: boolean; holds: readonly HoldReason[] },
): KeyVerdict {
  if (isHiding) return 'hide';
  if (holds.length > 0) return 'wait';
  return mayCommand(pressed) ? 'command' : 'pass';
}
