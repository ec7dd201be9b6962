// Turns a key press into the shortcut that works in every application, as the core writes it.
import type { Platform } from '../../../shared/ui-records/app-info';
import type { KeyPress } from '../../keyboard/match-shortcut';

export type ShortcutProblem = 'needsModifier' | 'unsupportedKey';
export type RecordedShortcut = { accelerator: string } | { problem: ShortcutProblem };

const MODIFIER = /^(?:Control|Shift|Alt|Meta|OS)(?:Left|Right)?$/;
const FUNCTION_KEY = /^F(?:[1-9]|1\d|2[0-4])$/;

/** By the place of the key, so that it does not depend on the keyboard's script. */
const NAMES: ReadonlyMap<string, string> = new Map([
  ['ArrowUp', 'Up'],
  ['ArrowDown', 'Down'],
  ['ArrowLeft', 'Left'],
  ['ArrowRight', 'Right'],
  ['Minus', '-'],
  ['Equal', '='],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Backslash', '\\'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
  ['Backquote', '`'],
  ['NumpadAdd', 'numadd'],
  ['NumpadSubtract', 'numsub'],
  ['NumpadMultiply', 'nummult'],
  ['NumpadDivide', 'numdiv'],
  ['NumpadDecimal', 'numdec'],
  ...['Space', 'Home', 'End', 'PageUp', 'PageDown', 'Insert', 'Delete'].map((name) => [name, name] as const),
]);

function keyName(code: string): string | undefined {
  const character = /^(?:Key([A-Z])|Digit(\d))$/.exec(code);
  if (character) return character[1] ?? character[2];
  const padDigit = /^Numpad(\d)$/.exec(code)?.[1];
  if (padDigit) return `num${padDigit}`;
  return FUNCTION_KEY.test(code) ? code : NAMES.get(code);
}

/** Null while only modifiers are down. */
export function recordShortcut(press: KeyPress, platform: Platform): RecordedShortcut | null {
  if (MODIFIER.test(press.code) || MODIFIER.test(press.key)) return null;
  const key = keyName(press.code);
  if (key === undefined) return { problem: 'unsupportedKey' };

  const isMac = platform === 'darwin';
  const strong = [
    (isMac ? press.metaKey : press.ctrlKey) && 'CommandOrControl',
    (isMac ? press.ctrlKey : press.metaKey) && (isMac ? 'Control' : 'Super'),
    press.altKey && 'Alt',
  ].filter((part) => part !== false);
  if (strong.length === 0 && !FUNCTION_KEY.test(key)) return { problem: 'needsModifier' };
  return { accelerator: [...strong, ...(press.shiftKey ? ['Shift'] : []), key].join('+') };
}
