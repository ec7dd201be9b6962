// Which keyboard shortcut may enter and leave the privacy screen. What the system keeps for itself would never
// reach the application, and a shortcut without a strong modifier would fire while somebody types.
export type PrivacyShortcutPlatform = 'win32' | 'darwin' | 'linux';
/**
 * `reserved` holds a label from the reserved table only when the problem is "reserved"; otherwise
 * it is null.
 */
export type PrivacyShortcutVerdict =
  | { ok: true; normalized: string }
  | { ok: false; problem: 'invalid' | 'no_modifier' | 'reserved'; reserved: string | null };

/**
 * Spellings are compared by kind, not by label: "Super" and "Cmd" are both meta, so on macOS
 * "Super+Cmd+K" counts as a repeated modifier.
 */
type Modifier = 'ctrl' | 'alt' | 'shift' | 'meta';
type ModifierPart = { kind: Modifier; label: string };
type KeyPart = { code: string; label: string };

const MAX_SHORTCUT_LENGTH = 64;
const MAX_PARTS = 4;

/**
 * Maps lower-case spellings to the label shown; the label in lower case is the key's code. "del"
 * and "delete" thus share the code "delete", which the reserved rows are matched against. "plus"
 * is needed because a literal "+" separates parts.
 */
const NAMED_KEYS = new Map([
  ['esc', 'Escape'],
  ['escape', 'Escape'],
  ['tab', 'Tab'],
  ['space', 'Space'],
  ['del', 'Delete'],
  ['delete', 'Delete'],
  ['backspace', 'Backspace'],
  ['insert', 'Insert'],
  ['return', 'Enter'],
  ['enter', 'Enter'],
  ['home', 'Home'],
  ['end', 'End'],
  ['pageup', 'PageUp'],
  ['pagedown', 'PageDown'],
  ['up', 'Up'],
  ['down', 'Down'],
  ['left', 'Left'],
  ['right', 'Right'],
  ['plus', 'Plus'],
]);

/**
 * `key` must be spelled like a `KeyPart` code, in lower case, or the row never matches.
 */
type Reserved = { label: string; platforms: PrivacyShortcutPlatform[]; modifiers: Modifier[]; key: string | null };
const ALL: PrivacyShortcutPlatform[] = ['win32', 'darwin', 'linux'];

// The first match names the shortcut to the user. A key of null stands for any key.
const RESERVED_SHORTCUTS: readonly Reserved[] = [
  { label: 'Ctrl+Esc', platforms: ALL, modifiers: ['ctrl'], key: 'escape' },
  { label: 'Alt+Tab', platforms: ALL, modifiers: ['alt'], key: 'tab' },
  { label: 'Alt+Esc', platforms: ALL, modifiers: ['alt'], key: 'escape' },
  { label: 'Alt+F4', platforms: ALL, modifiers: ['alt'], key: 'f4' },
  { label: 'Win/Super+*', platforms: ['win32', 'linux'], modifiers: ['meta'], key: null },
  { label: 'Ctrl+Alt+Del', platforms: ALL, modifiers: ['ctrl', 'alt'], key: 'delete' },
  { label: 'Cmd+Tab', platforms: ['darwin'], modifiers: ['meta'], key: 'tab' },
  { label: 'Cmd+Q', platforms: ['darwin'], modifiers: ['meta'], key: 'q' },
  { label: 'Cmd+Space', platforms: ['darwin'], modifiers: ['meta'], key: 'space' },
];

/** Null for a word that is no modifier; "invalid" for one that this platform does not have. */
function modifierOf(word: string, platform: PrivacyShortcutPlatform): ModifierPart | 'invalid' | null {
  switch (word) {
    case 'ctrl':
    case 'control':
      return { kind: 'ctrl', label: 'Ctrl' };
    case 'alt':
    case 'option':
      return { kind: 'alt', label: 'Alt' };
    case 'shift':
      return { kind: 'shift', label: 'Shift' };
    case 'super':
    case 'meta':
      return { kind: 'meta', label: 'Super' };
    case 'cmd':
    case 'command':
      return platform === 'darwin' ? { kind: 'meta', label: 'Cmd' } : 'invalid';
    case 'cmdorctrl':
    case 'commandorcontrol':
      // The kind follows the platform but the label does not, so the normal form stays "CmdOrCtrl"
      // everywhere.
      return { kind: platform === 'darwin' ? 'meta' : 'ctrl', label: 'CmdOrCtrl' };
    case 'altgr':
      return 'invalid';
    default:
      return null;
  }
}

function keyOf(part: string): KeyPart | null {
  // Stops at F24: "f25" fits neither this pattern nor the named keys and ends as null.
  if (/^([a-z0-9]|f([1-9]|1\d|2[0-4]))$/i.test(part)) return { code: part.toLowerCase(), label: part.toUpperCase() };
  if (/^[!-/:-@[-`{-~]$/.test(part)) return { code: part, label: part };
  const label = NAMED_KEYS.get(part.toLowerCase());
  return label === undefined ? null : { code: label.toLowerCase(), label };
}

const refuse = (problem: 'invalid' | 'no_modifier' | 'reserved', reserved: string | null = null) =>
  ({ ok: false, problem, reserved }) as const;

/**
 * Splits the text, sorts the parts into modifiers and one key, then tests for a strong modifier
 * and last for a reserved combination. With several faults, the earliest check decides the answer.
 */
export function validatePrivacyShortcut(
  accelerator: unknown,
  platform: PrivacyShortcutPlatform,
): PrivacyShortcutVerdict {
  // The length is measured before trimming, so padding counts too.
  if (typeof accelerator !== 'string' || accelerator.length > MAX_SHORTCUT_LENGTH) return refuse('invalid');
  const parts = accelerator.split('+').map((part) => part.trim());
  // "Ctrl++" splits into "Ctrl" and two empty parts, and is refused here.
  if (parts.length > MAX_PARTS || parts.includes('')) return refuse('invalid');

  // A Map keeps insertion order, so the normal form lists modifiers as they were typed:
  // "shift+ctrl+k" gives "Shift+Ctrl+K".
  const modifiers = new Map<Modifier, string>();
  let key: KeyPart | null = null;
  for (const part of parts) {
    if (key !== null) return refuse('invalid'); // the key is always the last part
    const modifier = modifierOf(part.toLowerCase(), platform);
    if (modifier === 'invalid') return refuse('invalid');
    if (modifier === null) {
      key = keyOf(part);
      if (key === null) return refuse('invalid');
    } else if (modifiers.has(modifier.kind)) {
      return refuse('invalid');
    } else {
      modifiers.set(modifier.kind, modifier.label);
    }
  }
  // Reached with modifiers alone, as in "Ctrl+Alt".
  if (key === null) return refuse('invalid');

  const { code, label } = key;
  // Needs a digit after the "f", so the letter F still requires a strong modifier while F5 may
  // stand alone.
  const isFunctionKey = /^f\d+$/.test(code);
  const hasStrongModifier = modifiers.has('ctrl') || modifiers.has('alt') || modifiers.has('meta');
  if (!isFunctionKey && !hasStrongModifier) return refuse('no_modifier');

  // A row matches when its modifiers are all present, even among others: "Ctrl+Shift+Esc" falls
  // under "Ctrl+Esc", and "Ctrl+Alt+F4" under "Alt+F4".
  const reserved = RESERVED_SHORTCUTS.find(
    (row) =>
      row.platforms.includes(platform) &&
      (row.key === null || row.key === code) &&
      row.modifiers.every((modifier) => modifiers.has(modifier)),
  );
  if (reserved) return refuse('reserved', reserved.label);
  return { ok: true, normalized: [...modifiers.values(), label].join('+') };
}
