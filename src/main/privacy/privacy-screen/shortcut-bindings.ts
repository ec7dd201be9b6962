// Turns the privacy screen's shortcut into the keys that the pages must leave to the application.
import { type KeyBinding, modifiersOf, placeOfKey } from '../../../shared/bridge/key-bindings';
import type { PrivacyShortcutPlatform } from '../../../shared/privacy/privacy-shortcut';

type Key = Pick<KeyBinding, 'key' | 'code'>;

/** Keyboards differ in whether these need Shift. */
const SHIFTED_SYMBOL = /^(?:Plus|["~!@#$%^&*()_{}|:<>?])$/;

const named = (code: string): Key[] => [{ key: code.toLowerCase() }, { code }];
const SPECIAL_KEYS: Readonly<Record<string, Key[]>> = {
  '`': [{ key: '`' }, { code: 'Backquote' }],
  Space: [{ key: ' ' }, { code: 'Space' }],
  Enter: [...named('Enter'), { code: 'NumpadEnter' }],
  Plus: [{ key: '+' }, { code: 'NumpadAdd' }],
  Up: named('ArrowUp'),
  Down: named('ArrowDown'),
  Left: named('ArrowLeft'),
  Right: named('ArrowRight'),
};

function keysOf(label: string, hasShift: boolean): Key[] {
  const special = SPECIAL_KEYS[label];
  if (special) return special;
  if (label.length > 1) return named(label);
  const key = label.toLowerCase();
  // With Shift the key of ";" types ":", and some keyboards type no digit without it: there the place counts.
  const code = /\d/.test(key) || (hasShift && /[-=[\]\\;',./]/.test(key)) ? placeOfKey(key) : undefined;
  return code ? [{ key }, { code }] : [{ key }];
}

/** `normalized` has passed `validatePrivacyShortcut`. */
export function shortcutBindings(normalized: string, platform: PrivacyShortcutPlatform): KeyBinding[] {
  const parts = normalized.split('+');
  const label = parts.pop() ?? '';
  const held = modifiersOf(parts, platform);
  const unshifted = held.filter((modifier) => modifier !== 'shift');
  const ways: Array<KeyBinding['modifiers']> = SHIFTED_SYMBOL.test(label)
    ? [unshifted, [...unshifted, 'shift']]
    : [held];
  return keysOf(label, held.includes('shift')).flatMap((key) =>
    ways.map((modifiers) => ({
      command: { kind: 'privacy-screen' } as const,
      ...key,
      modifiers,
    })),
  );
}
