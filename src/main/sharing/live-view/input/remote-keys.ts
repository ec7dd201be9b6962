// Which keys of a viewer may reach a page. Letters come as text, never as keys, and no key may work the application.
import type { Modifier } from '../../../../host/api';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewMods } from '../../../../shared/sharing/live-view-viewer-message';

export type RemoteKey = { key: string; code: string; mods: LiveViewMods };
export type RemoteCommand = 'selectAll' | 'copy' | 'cut' | 'paste' | 'undo' | 'redo';
type BlockReason =
  'invalid' | 'function_key' | 'not_allowlisted' | 'meta' | 'escape_combo' | 'tab_combo' | 'modifier_combo';
export type KeyVerdict =
  | { action: 'block'; reason: BlockReason }
  | { action: 'command'; command: RemoteCommand }
  | { action: 'inject'; key: string; code: string; char: string | null; modifiers: Modifier[] };

const ARROWS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];
/**
 * The lists build on each other: a key added to the arrows may also move by line and by word, and
 * passes the allowlist. Put a key only where all of that holds.
 */
const LINE_NAV_KEYS = [...ARROWS, 'Backspace'];
const WORD_NAV_KEYS = [...LINE_NAV_KEYS, 'Delete'];
const REMOTE_NAV_KEYS = [...WORD_NAV_KEYS, 'Enter', 'Tab', 'Escape', 'Home', 'End', 'PageUp', 'PageDown', ' '];
const KEY_CHARS: Record<string, string> = { Enter: '\r', Tab: '\t', ' ': ' ' };
const FUNCTION_KEY = /^F(?:[1-9]|1\d|2[0-4])$/;
const MODIFIERS = [
  ['s', 'shift'],
  ['c', 'control'],
  ['a', 'alt'],
  ['m', 'meta'],
] as const;

/**
 * The names come in the order of the table, whatever the viewer sent. The comparisons with joined
 * names below rely on it.
 */
export const keyModifiers = (mods: LiveViewMods): Modifier[] =>
  MODIFIERS.filter(([letter]) => mods[letter]).map(([, name]) => name);

const block = (reason: BlockReason): KeyVerdict => ({ action: 'block', reason });

function resolveCommand({ key, code, mods }: RemoteKey, isMac: boolean): RemoteCommand | null {
  // On a keyboard without Latin letters the key's place decides.
  const letter = (/^[a-z]$/i.test(key) ? key : code.match(/^Key([A-Z])$/)?.[1])?.toLowerCase();
  // Stands before the check for Shift, so Shift changes nothing for a paste. Undo becomes redo
  // with it, and the other letters then mean no command.
  if (letter === 'v') return 'paste';
  if (letter === 'z') return mods.s ? 'redo' : 'undo';
  if (mods.s) return null;
  if (letter === 'a') return 'selectAll';
  if (letter === 'c') return 'copy';
  if (letter === 'x') return 'cut';
  return letter === 'y' && !isMac ? 'redo' : null;
}

export function classifyRemoteKey(input: RemoteKey, platform: string): KeyVerdict {
  const { key, code, mods } = input;
  const { keyMaxChars } = LIVE_VIEW_LIMITS;
  if (key === '' || key.length > keyMaxChars || code.length > keyMaxChars) return block('invalid');
  const isMac = platform === 'darwin';
  const modifiers = keyModifiers(mods);
  // Without Shift, so that selecting with the arrows stays possible. Two modifiers join to
  // "control,alt", which equals no single name and so fits none of the combinations below.
  const held = modifiers.filter((modifier) => modifier !== 'shift').join();
  const isEditModifier = held === (isMac ? 'meta' : 'control');

  // The browser takes Shift and Delete for a cut, too, and would put it on this computer's clipboard.
  const isOldCut = !isMac && key === 'Delete' && modifiers.join() === 'shift';
  // Commands are found before the allowlist is asked, because letters are not in it. Control with
  // Shift and L is no command, goes on, and ends as not_allowlisted.
  const command = isOldCut ? 'cut' : isEditModifier ? resolveCommand(input, isMac) : null;
  if (command) return { action: 'command', command };
  if (FUNCTION_KEY.test(key)) return block('function_key');
  if (!REMOTE_NAV_KEYS.includes(key)) return block('not_allowlisted');
  if (mods.m && !isMac) return block('meta');
  if (key === 'Escape' && modifiers.length > 0) return block('escape_combo');
  // Shift with Tab passes, as `held` leaves Shift out.
  if (key === 'Tab' && held !== '') return block('tab_combo');

  // On Linux, Control with ArrowLeft moves by word, but with PageDown it is blocked. On a Mac,
  // Meta passes with Backspace, which is in the line list, and not with Delete.
  const movesByWord = held === (isMac ? 'alt' : 'control') && WORD_NAV_KEYS.includes(key);
  const movesByLine = held === 'meta' && LINE_NAV_KEYS.includes(key);
  if (held !== '' && !movesByWord && !movesByLine && !(isEditModifier && key === 'Enter'))
    return block('modifier_combo');
  // Shift keeps the character, so Shift with Enter still gives "\r". Any other modifier takes it
  // away.
  const char = held === '' ? (KEY_CHARS[key] ?? null) : null;
  // The code is made from the allowed key; the one the viewer sent goes no further.
  return { action: 'inject', key, code: key === ' ' ? 'Space' : key, char, modifiers };
}

export type RemoteKeyEvent = {
  type: 'keyDown' | 'char' | 'keyUp';
  key: string;
  code?: string;
  modifiers?: readonly Modifier[];
};

/** The second look, at the event itself just before it is sent. A key that the person has made a shortcut stays theirs. */
export function remoteKeyEventBlocked(event: RemoteKeyEvent, platform: string, shortcutHit: boolean): boolean {
  if (shortcutHit) return true;
  const { key, code = '', modifiers = [] } = event;
  const has = (modifier: Modifier) => modifiers.includes(modifier);
  const mods = { s: has('shift'), c: has('control'), a: has('alt'), m: has('meta') };
  // A character event carries "\r" or "\t" as its key, which the allowlist does not know, so only
  // its modifiers are judged.
  if (event.type === 'char') return mods.c || mods.a || mods.m;
  // A command is blocked here as well: as a bare key event it would go around the planned copy or
  // paste.
  return classifyRemoteKey({ key, code, mods }, platform).action !== 'inject';
}
