// Decides about one key press: does it belong to the application, and does the browser have a command for it?
import type { WireKeyRule } from './page-wire';

export type PressedKey = Record<'key' | 'code', string> &
  Record<'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey', boolean>;
export type KeyVerdict = {
  /** Only keys that a rule names, or that command something, are told. */
  isTold: boolean;
  isKept: boolean;
  isBrowserCommand: boolean;
  /** The command would close or reload the window with all pages in it, or open another one. */
  isWindowCommand: boolean;
  /** As the browser understands it, whatever the keyboard's script. */
  command: string | null;
  ruleId?: string;
  modifiers: string[];
};

// They would open tabs, windows, lists and tools of the browser, or reload and zoom the page that holds all others.
const BROWSER_COMMANDS = [
  /^control\+(?:[tnwrjhosgpdeklfu0-9]|tab|f4|f5|pageup|pagedown)$/,
  /^control\+(?:shift\+)?[^a-z0-9\s]$/, // each keyboard has other signs on the keys that zoom
  /^control\+shift\+(?:[tnwrijacbdopqm]|tab|delete)$/,
  /^alt\+(?:arrowleft|arrowright|home|[def]|f4)$/,
  /^(?:f1|f3|f5|f6|f7|f10|f11|f12|shift\+f[356]|shift\+escape)$/,
];
const WINDOW_COMMANDS = /^(?:control\+(?:shift\+)?(?:[tnwr]|tab)|control\+(?:f4|f5)|(?:shift\+)?f5|alt\+f4)$/;
const UNDERLINE = 'control+u'; // in formatted text; elsewhere the browser shows the page's source
const MODIFIERS = ['control', 'alt', 'shift', 'meta'];

/** For example "control+end". Null: it types a text, which is nobody's business. */
export function nameCommand(key: string, modifiers: readonly string[]): string | null {
  const held = MODIFIERS.filter((modifier) => modifiers.includes(modifier));
  const isText = key.length === 1 && held.every((modifier) => modifier === 'shift');
  return isText ? null : [...held, key.toLowerCase()].join('+');
}

/** Whatever a key types, this number is the Latin letter or the digit by which the browser knows it. */
function browserKeyOf({ key, keyCode = 0 }: PressedKey & { keyCode?: number }): string {
  const latin = String.fromCharCode(keyCode);
  return /^[A-Z0-9]$/.test(latin) ? latin : key;
}

export const toWireRules = (rules: readonly WireKeyRule[]): readonly WireKeyRule[] =>
  rules.map(({ key, code, modifiers, isKept, id }) => ({ key: key?.toLowerCase(), code, modifiers, isKept, id }));

export function resolveKey(
  pressed: PressedKey & { keyCode?: number },
  rules: readonly WireKeyRule[],
  isFormatted = false,
): KeyVerdict {
  const modifiers = listModifiers(pressed);
  const key = pressed.key.toLowerCase();
  const rule = rules.find(
    (candidate) =>
      (candidate.key === undefined || candidate.key === key) &&
      (candidate.code === undefined || candidate.code === pressed.code) &&
      candidate.modifiers.length === modifiers.length &&
      candidate.modifiers.every((modifier) => modifiers.includes(modifier)),
  );
  const command = nameCommand(browserKeyOf(pressed), modifiers);
  const isAmong = (patterns: readonly RegExp[]) =>
    command !== null && patterns.some((pattern) => pattern.test(command));
  return {
    isTold: rule !== undefined || nameCommand(key, modifiers) !== null,
    isKept: rule?.isKept ?? false,
    isBrowserCommand: isAmong(BROWSER_COMMANDS) && !(isFormatted && command === UNDERLINE),
    isWindowCommand: isAmong([WINDOW_COMMANDS]),
    command,
    ruleId: rule?.id,
    modifiers,
  };
}

export function listModifiers({ ctrlKey, altKey, shiftKey, metaKey }: Omit<PressedKey, 'key' | 'code'>): string[] {
  const held: Array<[boolean, string]> = [
    [ctrlKey, 'control'],
    [altKey, 'alt'],
    [shiftKey, 'shift'],
    [metaKey, 'meta'],
  ];
  return held.filter(([isHeld]) => isHeld).map(([, name]) => name);
}
