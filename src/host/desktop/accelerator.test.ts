import { expect, test } from 'vitest';
import type { Modifier } from '../api';
import { describeAccelerator, isPressed, keySymbol, parseAccelerator } from './accelerator';

const cases: Array<[text: string, shown: string, symbol: number]> = [
  ['CommandOrControl+Shift+Space', 'Ctrl+Shift+Space', 0x20],
  ['alt + F5', 'Alt+F5', 0xffc2],
  ['Ctrl+Plus', 'Ctrl++', 0x2b],
  ['Super+a', 'Super+A', 0x61],
  ['Ctrl+num7', 'Ctrl+Num7', 0xffb7],
];
for (const [text, shown, symbol] of cases) {
  test(`${text} is shown as ${shown}`, () => {
    expect([describeAccelerator(text), keySymbol(parseAccelerator(text).key)]).toEqual([shown, symbol]);
  });
}

test('what names no key, two keys or an unknown one is refused', () => {
  for (const text of ['', 'Ctrl', 'Ctrl+', 'Ctrl+A+B', 'Ctrl+constructor', 'F25', 'é']) {
    expect(() => parseAccelerator(text), text).toThrow();
  }
});

test('a pressed key fits only with exactly its modifiers', () => {
  const wanted = parseAccelerator('Ctrl+Shift+Up');
  const press = (...modifiers: Modifier[]) => ({ key: 'ArrowUp', code: 'ArrowUp', modifiers });
  expect(isPressed(wanted, press('shift', 'control'))).toBe(true);
  expect(isPressed(wanted, press('control'))).toBe(false);
  expect(isPressed(wanted, press('shift', 'control', 'alt'))).toBe(false);
  const cyrillic = { key: 'й', code: 'KeyQ', modifiers: ['control'] } as const;
  expect(isPressed(parseAccelerator('Ctrl+Q'), cyrillic)).toBe(true);
  expect(isPressed(parseAccelerator('Ctrl+W'), cyrillic)).toBe(false);
});
