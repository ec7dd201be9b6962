// Records a shortcut that the user presses, and says why one cannot be used.

import type { Platform } from '../../../shared/app/app-info';
import { validatePrivacyShortcut } from '../../../shared/privacy/privacy-shortcut';
import { acceleratorKeyOfCode, isModifier } from './key-names';
import { type KeyPress, matchKeyShortcut } from './match-shortcut';

export type CapturedAccelerator =
  | { ok: true; accelerator: string }
  | {
      ok: false;
      problem: 'invalid' | 'no_modifier' | 'reserved' | 'app_conflict';
      /** The combination that the system keeps for itself. */
      detail: string | null;
    };

const refuse = (problem: (CapturedAccelerator & { ok: false })['problem'], detail: string | null = null) =>
  ({ ok: false, problem, detail }) as const;

/** Null while only modifiers are down: the recorder goes on listening. */
export function captureAccelerator(press: KeyPress, platform: Platform): CapturedAccelerator | null {
  if (isModifier(press)) return null;
  const key = acceleratorKeyOfCode(press.code);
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
