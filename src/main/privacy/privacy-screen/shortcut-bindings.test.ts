import assert from 'node:assert/strict';
import { test } from 'vitest';
import { resolveKey } from '../../../host/in-page/key-rules';
import { resolveKeyRules } from '../../../shared/bridge/key-bindings';
import { shortcutBindings } from './shortcut-bindings';

const cases: Array<[shortcut: string, held: string, key: string, code: string, matches: boolean]> = [
  ['Ctrl+`', 'ctrl', '`', 'Backquote', true],
  ['Ctrl+`', 'ctrl', 'Dead', 'Backquote', true],
  ['Ctrl+`', 'ctrl shift', '~', 'Backquote', false],
  ['CmdOrCtrl+P', 'ctrl', 'з', 'KeyP', true],
  ['Ctrl+P', 'ctrl', 'l', 'KeyP', false],
  ['Alt+Shift+D', 'alt shift', ']', 'KeyD', true],
  ['Ctrl+Shift+?', 'ctrl', '?', 'KeyM', true],
  ['Ctrl+?', 'ctrl shift', '?', 'Slash', true],
  ['Ctrl+Shift+;', 'ctrl shift', ':', 'Semicolon', true],
  ['Ctrl+;', 'ctrl', 'm', 'Semicolon', false],
  ['Ctrl+[', 'ctrl', 'х', 'BracketLeft', true],
  ['Alt+1', 'alt', '&', 'Digit1', true],
  ['Alt+Plus', 'alt shift', '+', 'Equal', true],
  ['Alt+Up', 'alt', 'ArrowUp', 'ArrowUp', true],
  ['F9', '', 'F9', 'F9', true],
  ['F9', 'alt', 'F9', 'F9', false],
];
test.each(cases)('%s, pressed as %s %s on %s: %s', (shortcut, held, key, code, matches) => {
  const [ctrlKey, altKey, shiftKey] = [held.includes('ctrl'), held.includes('alt'), held.includes('shift')];
  const rules = resolveKeyRules(shortcutBindings(shortcut, 'linux'));
  assert.equal(resolveKey({ key, code, ctrlKey, altKey, shiftKey, metaKey: false }, rules).isKept, matches);
});
