/*
 * Runs each accelerator in the table against the listed platforms and reduces the verdict to one
 * string, so a single equality check covers acceptance, plain refusal and reservation. A text
 * whose meaning depends on the system has one row per platform group: "CmdOrCtrl+Q" passes on
 * Windows and Linux but is reserved on macOS. Each pair becomes a test of its own, so one failure
 * does not hide the others.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { DEFAULT_PRIVACY_SHORTCUT } from '../app/settings';
import { type PrivacyShortcutPlatform, validatePrivacyShortcut } from './privacy-shortcut';

const ALL: PrivacyShortcutPlatform[] = ['win32', 'darwin', 'linux'];
const MAC: PrivacyShortcutPlatform[] = ['darwin'];
const OTHERS: PrivacyShortcutPlatform[] = ['win32', 'linux'];

// An accepted shortcut is listed with its normal form, a reserved one with a "!" and its label.
const cases: Array<[string, PrivacyShortcutPlatform[], string]> = [
  [DEFAULT_PRIVACY_SHORTCUT, ALL, DEFAULT_PRIVACY_SHORTCUT],
  [' ctrl + shift + k ', ALL, 'Ctrl+Shift+K'],
  ['F5', ALL, 'F5'],
  ['shift+f13', ALL, 'Shift+F13'],
  ['Ctrl+Plus', ALL, 'Ctrl+Plus'],
  ['Ctrl+Return', ALL, 'Ctrl+Enter'],
  ['Ctrl+F25', ALL, 'invalid'],
  ['Shift+A', ALL, 'no_modifier'],
  ['a', ALL, 'no_modifier'],
  ['Ctrl+Shift+Esc', ALL, '!Ctrl+Esc'],
  ['Ctrl+Alt+Del', ALL, '!Ctrl+Alt+Del'],
  ['Ctrl+Alt+F4', ALL, '!Alt+F4'],
  ['Super+K', OTHERS, '!Win/Super+*'],
  ['Super+K', MAC, 'Super+K'],
  ['Cmd+K', OTHERS, 'invalid'],
  ['Cmd+K', MAC, 'Cmd+K'],
  ['CmdOrCtrl+Q', OTHERS, 'CmdOrCtrl+Q'],
  ['CmdOrCtrl+Q', MAC, '!Cmd+Q'],
  ['Ctrl+CmdOrCtrl+K', OTHERS, 'invalid'],
  ['K+Ctrl', ALL, 'invalid'],
  ['Ctrl+Ctrl+K', ALL, 'invalid'],
  ['Ctrl+K+L', ALL, 'invalid'],
  ['AltGr+K', ALL, 'invalid'],
  ['Ctrl++', ALL, 'invalid'],
  ['Ctrl+Alt', ALL, 'invalid'],
  ['Ctrl+Alt+Shift+Super+K', ALL, 'invalid'],
  ['', ALL, 'invalid'],
  [`Ctrl+${' '.repeat(60)}K`, ALL, 'invalid'],
];
for (const [accelerator, platforms, expected] of cases) {
  for (const platform of platforms) {
    // The cut to 30 characters keeps the padded case, 66 characters long, from filling the test's
    // name.
    test(`${accelerator.slice(0, 30)} on ${platform}: ${expected}`, () => {
      const verdict = validatePrivacyShortcut(accelerator, platform);
      // `reserved` is null for the other two refusals, which therefore fall through to their
      // problem code.
      const answer = verdict.ok ? verdict.normalized : verdict.reserved ? `!${verdict.reserved}` : verdict.problem;
      assert.equal(answer, expected);
    });
  }
}
