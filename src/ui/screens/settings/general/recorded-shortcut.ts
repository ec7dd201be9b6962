// Turns a key press into the shortcut that works in every application, as the core writes it.
import type { Platform } from '../../../../shared/app/app-info';
import { altKey, primaryKey } from '../../../logic/keyboard/key-labels';
import { acceleratorKeyOfCode, isModifier } from '../../../logic/keyboard/key-names';
import type { KeyPress } from '../../../logic/keyboard/match-shortcut';

export type ShortcutProblem = 'needsModifier' | 'unsupportedKey';
export type RecordedShortcut = { accelerator: string } | { problem: ShortcutProblem };

const FUNCTION_KEY = /^F(?:[1-9]|1\d|2[0-4])$/;

/** The keys of the number pad, which only shortcuts of the whole desktop tell apart. */
const PAD_NAMES: ReadonlyMap<string, string> = new Map([
  ['NumpadAdd', 'numadd'],
  ['NumpadSubtract', 'numsub'],
  ['NumpadMultiply', 'nummult'],
  ['NumpadDivide', 'numdiv'],
  ['NumpadDecimal', 'numdec'],
]);
const LEFT_TO_APPLICATIONS = ['Backspace', 'Enter', 'Tab', 'Escape'];

function keyNameFromCode(code: string): string | null {
  const padDigit = /^Numpad(\d)$/.exec(code)?.[1];
  if (padDigit) return `num${padDigit}`;
  return LEFT_TO_APPLICATIONS.includes(code) ? null : (PAD_NAMES.get(code) ?? acceleratorKeyOfCode(code));
}

/** Null while only modifiers are down. */
export function acceleratorFromKeyEvent(press: KeyPress, platform: Platform): RecordedShortcut | null {
  if (isModifier(press)) return null;
  const key = keyNameFromCode(press.code);
  if (key === null) return { problem: 'unsupportedKey' };

  const isMac = platform === 'darwin';
  const strong = [
    (isMac ? press.metaKey : press.ctrlKey) && 'CommandOrControl',
    (isMac ? press.ctrlKey : press.metaKey) && (isMac ? 'Control' : 'Super'),
    press.altKey && 'Alt',
  ].filter((part) => part !== false);
  if (strong.length === 0 && !FUNCTION_KEY.test(key)) return { problem: 'needsModifier' };
  return { accelerator: [...strong, ...(press.shiftKey ? ['Shift'] : []), key].join('+') };
}

/** What stands on the keys of a recorded shortcut. */
export function shortcutKeyLabels(accelerator: string, platform: Platform): string[] {
  const isMac = platform === 'darwin';
  const labels = new Map([
    ['CommandOrControl', primaryKey(platform)],
    ['Control', isMac ? '⌃' : 'Ctrl'],
    ['Super', isMac ? '⌘' : platform === 'win32' ? 'Win' : 'Super'],
    ['Alt', altKey(platform)],
    ['Shift', isMac ? '⇧' : 'Shift'],
    ['Up', '↑'],
    ['Down', '↓'],
    ['Left', '←'],
    ['Right', '→'],
  ]);
  return accelerator.split('+').map((part) => labels.get(part) ?? part);
}
