import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Platform } from '../../../shared/app/app-info';
import type { ShortcutCommand } from '../../../shared/bridge/keyboard-commands';
import { captureAccelerator } from './capture-accelerator';
import { acceleratorKeys, acceleratorSymbols } from './key-labels';
import { matchKeyShortcut, setHvChatAccountShortcutCount } from './match-shortcut';

/** "Ctrl+Shift+1 /Digit1" presses those keys; what follows the slash is the physical key. */
function press(keys: string) {
  const [combination = '', code = ''] = keys.split(' /');
  const parts = combination.split('+');
  const has = (name: string) => parts.includes(name);
  return {
    key: parts.at(-1) ?? '',
    code,
    ctrlKey: has('Ctrl'),
    metaKey: has('Meta'),
    shiftKey: has('Shift'),
    altKey: has('Alt'),
  };
}

const commands: Array<[keys: string, platform: Platform, expected: ShortcutCommand | null]> = [
  ['F1', 'win32', { kind: 'shortcuts-help' }],
  ['Ctrl+/', 'win32', { kind: 'shortcuts-help' }],
  ['Shift+Escape', 'linux', { kind: 'task-manager' }],
  ['Ctrl+Shift+Tab', 'darwin', { kind: 'prev-service' }],
  ['Ctrl+3 /Digit3', 'win32', { kind: 'switch-service', index: 2 }],
  ['Ctrl+0 /Digit0', 'win32', { kind: 'zoom', action: 'reset' }],
  ['Ctrl+Alt+2 /Digit2', 'win32', { kind: 'switch-workspace', index: 1 }],
  ['Ctrl+Alt+0 /Digit0', 'win32', { kind: 'switch-workspace', index: -1 }],
  ['Ctrl+Alt+@ /Digit2', 'win32', null], // this keyboard types a character with it
  ['Meta+Alt+™ /Digit2', 'darwin', { kind: 'switch-workspace', index: 1 }],
  ['Ctrl+K', 'darwin', null],
  ['Meta+k', 'darwin', { kind: 'palette' }],
  ['Ctrl+Shift+K', 'win32', { kind: 'palette' }],
  ['Ctrl+л /KeyK', 'linux', { kind: 'palette' }], // by the place of the key
  ['Ctrl+Shift+L', 'win32', { kind: 'lock' }],
  ['Ctrl+Shift+R', 'win32', null],
  ['Ctrl+r', 'win32', { kind: 'reload-service' }],
  ['Ctrl+Meta+r', 'win32', null],
  ['r', 'win32', null],
];
for (const [keys, platform, expected] of commands) {
  test(`${keys} on ${platform}`, () => assert.deepEqual(matchKeyShortcut(press(keys), platform), expected));
}

test('chat accounts have shortcuts only when there are several', () => {
  const third = press('Ctrl+Shift+# /Digit3');
  const matches = [1, 2, 3, 9].map((count) => {
    setHvChatAccountShortcutCount(count);
    return matchKeyShortcut(third, 'win32');
  });
  const account = { kind: 'hvchat-account', index: 2 };
  assert.deepEqual(matches, [null, null, account, account]);
  assert.equal(matchKeyShortcut(press('Ctrl+Shift+^ /Digit6'), 'win32'), null);
});

test('records a shortcut, or says what is wrong with it', () => {
  const cases: Array<[keys: string, expected: unknown]> = [
    ['Ctrl+` /Backquote', { ok: true, accelerator: 'Ctrl+`' }],
    ['Shift /ShiftLeft', null],
    ['Shift+A /KeyA', { ok: false, problem: 'no_modifier', detail: null }],
    ['Ctrl+b /KeyB', { ok: false, problem: 'app_conflict', detail: null }],
    ['Alt+F4 /F4', { ok: false, problem: 'reserved', detail: 'Alt+F4' }],
    ['Ctrl+1 /Numpad1', { ok: false, problem: 'invalid', detail: null }],
  ];
  for (const [keys, expected] of cases) assert.deepEqual(captureAccelerator(press(keys), 'win32'), expected, keys);
});

test('writes keys the way each system does', () => {
  assert.deepEqual(acceleratorKeys('CommandOrControl+ Shift+space', 'darwin'), ['⌘', 'Shift', 'space']);
  assert.deepEqual(acceleratorSymbols('Cmd+Shift+P', 'darwin'), ['⌘', '⇧', 'P']);
  assert.deepEqual(acceleratorSymbols('CmdOrCtrl+K', 'win32'), ['Ctrl', 'K']);
});
