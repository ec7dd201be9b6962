// Which command of the application a key press means.

import type { Platform } from '../../../shared/app/app-info';
import type { ShortcutCommand } from '../../../shared/bridge/ui-messages';

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'> & {
  altGraph?: boolean;
};

const MAX_ACCOUNT_SHORTCUTS = 5;
let accountShortcutCount = 0;

/** One chat account needs no shortcuts between accounts. */
export const setHvChatAccountShortcutCount = (count: number) => {
  accountShortcutCount = count > 1 ? Math.min(count, MAX_ACCOUNT_SHORTCUTS) : 0;
};

/** On a keyboard with another script the place of the key counts. */
const letterOf = ({ key, code }: KeyPress) =>
  /^[a-z]$/i.test(key) ? key.toLowerCase() : /^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase();

function digitOf({ key, code }: KeyPress): number | null {
  const digit = /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1] ?? (/^\d$/.test(key) ? key : null);
  return digit === null ? null : Number(digit);
}

function matchWorkspace(press: KeyPress, platform: Platform): ShortcutCommand | null {
  const digit = digitOf(press);
  if (digit === null || press.shiftKey || press.altGraph) return null;
  // Ctrl+Alt types a character on some keyboards, just as AltGr does.
  if (platform !== 'darwin' && press.key.length === 1 && !/\d/.test(press.key)) return null;
  return { kind: 'switch-workspace', index: digit - 1 }; // 0 shows all services
}

export function matchKeyShortcut(press: KeyPress, platform: Platform): ShortcutCommand | null {
  const { key, code, ctrlKey, metaKey, shiftKey, altKey } = press;
  if (key === 'F1' && !ctrlKey && !metaKey && !altKey && !shiftKey) return { kind: 'shortcuts-help' };
  if (key === 'Escape' && shiftKey && !ctrlKey && !metaKey && !altKey) return { kind: 'task-manager' };
  if (key === 'Tab' && ctrlKey && !metaKey && !altKey) return { kind: shiftKey ? 'prev-service' : 'next-service' };

  const hasPrimary = platform === 'darwin' ? metaKey && !ctrlKey : ctrlKey && !metaKey;
  if (!hasPrimary) return null;
  if (altKey) return matchWorkspace(press, platform);

  const digit = digitOf(press);
  if (!shiftKey && digit !== null && digit > 0) return { kind: 'switch-service', index: digit - 1 };
  if (!shiftKey && (key === ',' || code === 'Comma')) return { kind: 'settings' };
  if (key === '/') return { kind: 'shortcuts-help' };

  const letter = letterOf(press);
  if (letter === 'k') return { kind: 'palette' };
  if (shiftKey) {
    if (letter === 'l') return { kind: 'lock' };
    const isAccount = digit !== null && digit > 0 && digit <= accountShortcutCount;
    return isAccount ? { kind: 'hvchat-account', index: digit - 1 } : null;
  }
  if (letter === 'r') return { kind: 'reload-service' };
  if (letter === 'b') return { kind: 'toggle-sidebar' };
  if (letter === 'f') return { kind: 'find' };
  return letter === 'j' ? { kind: 'downloads' } : null;
}
