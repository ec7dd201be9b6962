import { expect, test } from 'vitest';
import { nameKey } from './key-names';

const [L_KEY, GRAVE_KEY, F5_KEY] = [46, 49, 71];
const [CONTROL, CONTROL_SHIFT, SECOND_LAYOUT] = [4, 5, 0x2000];
const [DE, DEAD_CIRCUMFLEX, F5] = [0x6c4, 0xfe52, 0xffc2];

const cases: Array<[string, pressed: [key: number, modifiers: number], symbols: number[], named: [string, string]]> = [
  ['a letter with Shift', [L_KEY, CONTROL_SHIFT], [0x6c, 0x4c], ['l', 'KeyL']],
  ['a letter of another script goes by its place', [L_KEY, CONTROL], [DE, DE], ['', 'KeyL']],
  ['the layout that the person has chosen', [L_KEY, CONTROL | SECOND_LAYOUT], [DE, DE, 0x6e, 0x4e], ['n', 'KeyL']],
  ['a dead key goes by its place', [GRAVE_KEY, CONTROL], [DEAD_CIRCUMFLEX], ['', 'Backquote']],
  ['a key with a name', [F5_KEY, CONTROL], [F5], ['f5', '']],
];
for (const [name, [key, modifiers], symbols, [typed, code]] of cases) {
  test(name, () => {
    expect(nameKey({ key, modifiers }, new Map([[key, symbols]]))).toMatchObject({ key: typed, code, ctrlKey: true });
  });
}
