// What a key of the display is for a page: both have to agree on which keys belong to the application.
import { pageNameOf } from '../../desktop/accelerator';
import type { PressedKey } from '../../in-page/key-rules';
import type { KeySymbols } from '../../x11-symbols';
import type { KeyGrab } from './x11-keys';

export const [SHIFT, CAPS_LOCK, CONTROL, ALT, NUM_LOCK, META] = [1, 2, 4, 8, 16, 64] as const;
const SECOND_LAYOUT = 0x2000;

const places = (firstKey: number, row: string, ...rest: string[]) =>
  [...[...row].map((key) => (/\d/.test(key) ? `Digit${key}` : `Key${key}`)), ...rest].map(
    (code, index) => [firstKey + index, code] as const,
  );
const CODES = new Map([
  ...places(10, '1234567890', 'Minus', 'Equal'),
  ...places(24, 'QWERTYUIOP', 'BracketLeft', 'BracketRight'),
  ...places(38, 'ASDFGHJKL', 'Semicolon', 'Quote', 'Backquote', 'ShiftLeft', 'Backslash'),
  ...places(52, 'ZXCVBNM', 'Comma', 'Period', 'Slash'),
]);

export function nameKey({ key, modifiers }: KeyGrab, symbols: KeySymbols): PressedKey {
  const has = (bit: number) => (modifiers & bit) !== 0;
  const [plain = 0, shifted = 0] = (symbols.get(key) ?? []).slice(has(SECOND_LAYOUT) ? 2 : 0);
  return {
    key: pageNameOf((has(SHIFT) && shifted) || plain),
    code: CODES.get(key) ?? '',
    ctrlKey: has(CONTROL),
    altKey: has(ALT),
    shiftKey: has(SHIFT),
    metaKey: has(META),
  };
}
