// Records a shortcut that the user presses, and says why one cannot be used.
import { validatePrivacyShortcut } from '../../shared/privacy-shortcut';
import type { Platform } from '../../shared/ui-records/app-info';
import { type KeyPress, matchKeyShortcut } from './match-shortcut';

export type CapturedAccelerator =
  | { ok: true; accelerator: string }
  | {
      ok: false;
      problem: 'invalid' | 'no_modifier' | 'reserved' | 'app_conflict';
      /** The combination that the system keeps for itself. */
      detail: string | null;
    };

const MODIFIER_CODE = /^(?:Control|Shift|Alt|Meta|OS|AltGraph)(?:Left|Right)?$/;
const MODIFIER_KEY = /^(?:Control|Shift|Alt|Meta|AltGraph)$/;

const KEY_BY_CODE: ReadonlyMap<string, string> = new Map([
  ['Space', 'Space'],
  ['ArrowUp', 'Up'],
  ['ArrowDown', 'Down'],
  ['ArrowLeft', 'Left'],
  ['ArrowRight', 'Right'],
  ['Minus', '-'],
  ['Equal', '='],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Backslash', '\\'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
  ['Backquote', '`'],
  ...['Home', 'End', 'PageUp', 'PageDown', 'Insert', 'Delete', 'Backspace', 'Enter', 'Tab', 'Escape'].map(
    (name) => [name, name] as const,
  ),
]);

function keyFromCode(code: string): string | null {
  const character = /^(?:Key([A-Z])|Digit(\d))$/.exec(code);
  if (character) return character[1] ?? character[2] ?? null;
  if (/^F(?:[1-9]|1\d|2[0-4])$/.test(code)) return code;
  return KEY_BY_CODE.get(code) ?? null;
}

const refuse = (problem: (CapturedAccelerator & { ok: false })['problem'], detail: string | null = null) =>
  ({ ok: false, problem, detail }) as const;

/** Null while only modifiers are down: the recorder goes on listening. */
export function captureAccelerator(press: KeyPress, platform: Platform): CapturedAccelerator | null {
  if (MODIFIER_CODE.test(press.code) || MODIFIER_KEY.test(press.key)) return null;
  const key = keyFromCode(press.code);
  if (key === null) return refuse('invalid');

  const parts = [
    press.ctrlKey && 'Ctrl',
    press.altKey && 'Alt',
    press.shiftKey && 'Shift',
    press.metaKey && (platform === 'darwin' ? 'Cmd' : 'Super'),
    key,
  ].filter((part) => part !== false);
  const verdict = validatePrivacyShortcut(parts.join('+'), platform);
  if (!verdict.ok) return refuse(verdict.problem, verdict.reserved);
  return matchKeyShortcut(press, platform) ? refuse('app_conflict') : { ok: true, accelerator: verdict.normalized };
}
