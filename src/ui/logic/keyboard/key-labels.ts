// How keys are written in menus, tooltips and the shortcuts help.

import type { Platform } from '../../../shared/app/app-info';
import type { ShortcutCommand } from '../../../shared/bridge/ui-messages';

export type ShortcutKind = ShortcutCommand['kind'];

export const primaryKey = (platform: Platform) => (platform === 'darwin' ? '⌘' : 'Ctrl');
export const altKey = (platform: Platform) => (platform === 'darwin' ? '⌥' : 'Alt');

const KEYS: Partial<Record<ShortcutKind, (primary: string, alt: string) => string[]>> = {
  palette: (primary) => [primary, 'Shift', 'K'],
  settings: (primary) => [primary, ','],
  find: (primary) => [primary, 'F'],
  lock: (primary) => [primary, 'Shift', 'L'],
  'switch-workspace': (primary, alt) => [primary, alt, '1–9'],
  'shortcuts-help': () => ['F1'],
  'task-manager': () => ['Shift', 'Esc'],
  downloads: (primary) => [primary, 'J'],
  'reload-service': (primary) => [primary, 'R'],
  'toggle-sidebar': (primary) => [primary, 'B'],
  'next-service': () => ['Ctrl', 'Tab'],
  'prev-service': () => ['Ctrl', 'Shift', 'Tab'],
  'switch-service': (primary) => [primary, '1–9'],
  'hvchat-account': (primary) => [primary, 'Shift', '1–5'],
};

/** The keys that work everywhere, also while a service has the focus; none for a command without keys. */
export const shortcutKeys = (kind: ShortcutKind, platform: Platform): string[] =>
  KEYS[kind]?.(primaryKey(platform), altKey(platform)) ?? [];

/** Shorter, but only while the page itself has the focus. */
export const paletteUiKeys = (platform: Platform) => [primaryKey(platform), 'K'];

export const indexedShortcutKeys = (
  kind: 'switch-service' | 'switch-workspace',
  number: number,
  platform: Platform,
) => [primaryKey(platform), ...(kind === 'switch-workspace' ? [altKey(platform)] : []), String(number)];

function acceleratorKey(part: string, platform: Platform): string {
  switch (part.toLowerCase()) {
    case 'commandorcontrol':
    case 'cmdorctrl':
      return primaryKey(platform);
    case 'command':
    case 'cmd':
    case 'super':
    case 'meta':
      return platform === 'darwin' ? '⌘' : 'Win';
    case 'control':
    case 'ctrl':
      return 'Ctrl';
    case 'alt':
    case 'option':
    case 'altgr':
      return altKey(platform);
    case 'shift':
      return 'Shift';
    case 'escape':
    case 'esc':
      return 'Esc';
    default:
      return part.length === 1 ? part.toUpperCase() : part;
  }
}

/** Of a stored text such as "CommandOrControl+Shift+Space". */
export const acceleratorKeys = (accelerator: string, platform: Platform): string[] =>
  accelerator
    .split('+')
    .map((part) => part.trim())
    .filter((part) => part !== '')
    .map((part) => acceleratorKey(part, platform));

const MAC_SYMBOLS: ReadonlyMap<string, string> = new Map([
  ['Cmd', '⌘'],
  ['CmdOrCtrl', '⌘'],
  ['Super', '⌘'],
  ['Ctrl', '⌃'],
  ['Alt', '⌥'],
  ['Shift', '⇧'],
]);

/** Of a shortcut that the user recorded, which is always written in its normal form. */
export const acceleratorSymbols = (accelerator: string, platform: Platform): string[] =>
  accelerator
    .split('+')
    .map((part) => (platform === 'darwin' ? (MAC_SYMBOLS.get(part) ?? part) : part === 'CmdOrCtrl' ? 'Ctrl' : part));
