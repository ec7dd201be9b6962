// How keys are written in menus, tooltips and the shortcuts help.

import type { Platform } from '../../../shared/app/app-info';
import { type CommandName, KEYBOARD_COMMANDS, shownKeys } from '../../../shared/bridge/keyboard-commands';

export const primaryKey = (platform: Platform) => (platform === 'darwin' ? '⌘' : 'Ctrl');
export const altKey = (platform: Platform) => (platform === 'darwin' ? '⌥' : 'Alt');

/** Empty for a command without keys. */
export const shortcutKeys = (name: CommandName, platform: Platform): string[] =>
  acceleratorKeys(shownKeys(name), platform);

/** Shorter, but only while the page itself has the focus. */
export const paletteUiKeys = (platform: Platform) =>
  (KEYBOARD_COMMANDS.palette.keysInWindow ?? []).flatMap((keys) => acceleratorKeys(keys, platform));

export const indexedShortcutKeys = (
  name: 'switch-service' | 'switch-workspace' | 'hvchat-account',
  number: number | string,
  platform: Platform,
) => acceleratorKeys(shownKeys(name, number), platform);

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
