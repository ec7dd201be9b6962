import { expect, test } from 'vitest';
import { decideKey, type HoldReason, type KeyVerdict } from './key-verdict';

const [A, ENTER, ESCAPE, CONTROL_KEY] = [38, 36, 9, 37];
const CONTROL = 4;
const cases: Array<[string, number, number, HoldReason[], boolean, KeyVerdict]> = [
  ['a letter', A, 0, [], false, 'pass'],
  ['the Enter key', ENTER, 0, [], false, 'command'],
  ['Escape', ESCAPE, 0, [], false, 'command'],
  ['a letter with Ctrl', A, CONTROL, [], false, 'command'],
  ['Ctrl itself, held down', CONTROL_KEY, CONTROL, [], false, 'pass'],
  ['a letter after a click', A, 0, ['click'], false, 'wait'],
  ['a command after another one', ENTER, 0, ['command'], false, 'wait'],
  ['what locks the window, whatever waits', A, CONTROL, ['core', 'click'], true, 'hide'],
];
for (const [name, key, modifiers, holds, isHiding, verdict] of cases) {
  test(`${name}: ${verdict}`, () => expect(decideKey({ key, modifiers }, { isHiding, holds })).toBe(verdict));
}
