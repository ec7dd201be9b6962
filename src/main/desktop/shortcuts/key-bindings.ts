// The application's keyboard commands, and the rules by which the browser keeps their keys from the pages.
import type { App, KeyRule, Modifier } from '../../../host/api';
import type { ShortcutCommand } from '../../../shared/bridge/ui-messages';

export type KeyBinding = {
  command: ShortcutCommand;
  /** What the key types, or its name. On a keyboard with another script the place of the key counts. */
  key?: string;
  /** The place of the key, whatever it types. */
  code?: string;
  modifiers: readonly Modifier[];
  /** Again and again while the key is held. */
  repeats?: boolean;
  /** Services have commands of their own on these keys. */
  isOnlyInUi?: boolean;
  /** A service's popup keeps all other keys for itself. */
  isAlsoInPopups?: boolean;
};

const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9] as const;

export function listBindings(platform: App['platform']): readonly KeyBinding[] {
  const isMac = platform === 'darwin';
  const main: readonly Modifier[] = [isMac ? 'meta' : 'control'];
  const shifted: readonly Modifier[] = [...main, 'shift'];
  const withAlt: readonly Modifier[] = [...main, 'alt'];
  const zoom = (action: 'in' | 'out' | 'reset', keys: ReadonlyArray<Pick<KeyBinding, 'key' | 'code'>>) =>
    keys.flatMap((key) =>
      (action === 'reset' ? [main] : [main, shifted]).map((modifiers) => ({
        command: { kind: 'zoom', action } as const,
        ...key,
        modifiers,
        repeats: true,
      })),
    );

  return [
    { command: { kind: 'shortcuts-help' }, key: 'f1', modifiers: [] },
    { command: { kind: 'task-manager' }, key: 'escape', modifiers: ['shift'] },
    { command: { kind: 'next-service' }, key: 'tab', modifiers: ['control'], repeats: true },
    { command: { kind: 'prev-service' }, key: 'tab', modifiers: ['control', 'shift'], repeats: true },
    ...DIGITS.map((digit) => ({
      command: { kind: 'switch-workspace', index: digit - 1 } as const,
      // Option types other characters on a Mac, and AltGr does so elsewhere, where they belong to the page.
      ...(isMac ? { code: `Digit${digit}` } : { key: String(digit) }),
      modifiers: withAlt,
    })),
    ...zoom('in', [{ key: '=' }, { key: '+' }, { code: 'NumpadAdd' }]),
    ...zoom('out', [{ key: '-' }, { key: '_' }, { code: 'NumpadSubtract' }]),
    ...zoom('reset', [{ key: '0' }, { code: 'Numpad0' }]),
    { command: { kind: 'palette' }, key: 'k', modifiers: shifted },
    { command: { kind: 'lock' }, key: 'l', modifiers: shifted, isAlsoInPopups: true },
    { command: { kind: 'shortcuts-help' }, key: '/', modifiers: shifted, isOnlyInUi: true },
    { command: { kind: 'shortcuts-help' }, key: '/', modifiers: main, isOnlyInUi: true },
    { command: { kind: 'palette' }, key: 'k', modifiers: main, isOnlyInUi: true },
    { command: { kind: 'toggle-sidebar' }, key: 'b', modifiers: main, isOnlyInUi: true },
    { command: { kind: 'settings' }, key: ',', modifiers: main },
    { command: { kind: 'reload-service' }, key: 'r', modifiers: main },
    { command: { kind: 'find' }, key: 'f', modifiers: main },
    { command: { kind: 'downloads' }, key: 'j', modifiers: main },
    ...DIGITS.flatMap((digit) =>
      // Some keyboards type their digits only with Shift.
      [{ key: String(digit) }, { code: `Digit${digit}` }].map((key) => ({
        command: { kind: 'switch-service', index: digit - 1 } as const,
        ...key,
        modifiers: main,
      })),
    ),
  ];
}

/** Names a command in the rules. */
export const commandId = (command: ShortcutCommand): string => Object.values(command).join(' ');

const PLACES = new Map([
  ...[...'abcdefghijklmnopqrstuvwxyz'].map((letter) => [letter, `Key${letter.toUpperCase()}`] as const),
  ...[...'0123456789'].map((digit) => [digit, `Digit${digit}`] as const),
  ...Object.entries({
    Backquote: '`~',
    Minus: '-_',
    Equal: '=',
    BracketLeft: '[{',
    BracketRight: ']}',
    Backslash: '\\|',
    Semicolon: ';:',
    Quote: `'"`,
    Comma: ',<',
    Period: '.>',
    Slash: '/?',
  }).flatMap(([code, keys]) => [...keys].map((key) => [key, code] as const)),
]);
/** Where the key that types this lies on an American keyboard. */
export const placeOfKey = (key: string) => PLACES.get(key);

const LATIN_KEYS = Array.from({ length: 94 }, (_, index) => String.fromCharCode(0x21 + index)).filter(
  (key) => key === key.toLowerCase(), // rules compare in lower case
);

/** The first rule that fits a key press decides. */
export function resolveKeyRules(bindings: readonly KeyBinding[]): readonly KeyRule[] {
  const named = bindings.map(
    ({ command, key, code, modifiers }): KeyRule => ({
      ...(key !== undefined && { key }),
      ...(code !== undefined && { code }),
      modifiers,
      isKept: true,
      id: commandId(command),
    }),
  );
  const byPlace = named.flatMap(({ key = '', ...rule }) => {
    const code = PLACES.get(key);
    const mayTypeText = /\d/.test(key) && rule.modifiers.includes('alt');
    return code && !mayTypeText ? [{ ...rule, code }] : [];
  });
  // On a keyboard that moves the Latin letters, the place of K may well type T.
  const combinations = new Map(byPlace.map(({ modifiers }) => [modifiers.join(), modifiers]));
  const latin = [...combinations.values()].flatMap((modifiers) =>
    LATIN_KEYS.map((key): KeyRule => ({ key, modifiers, isKept: false })),
  );
  return [...named, ...latin, ...byPlace];
}
