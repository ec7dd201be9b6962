/*
 * Checks both directions of shortcut handling: key presses turned into accelerator strings, and
 * accelerators turned into key labels for each platform. The first part is driven by a table, with
 * one test per row.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Platform } from '../../../../shared/app/app-info';
import { acceleratorFromKeyEvent, shortcutKeyLabels } from './recorded-shortcut';

/**
 * The last word of pressed is the key code, the words before it are held modifiers. The third
 * column is an accelerator, a problem name, or null when only a modifier is down.
 */
const cases: Array<[pressed: string, platform: Platform, recorded: string | null]> = [
  ['Control', 'linux', null],
  ['Shift KeyA', 'linux', 'needsModifier'],
  ['Control Enter', 'linux', 'unsupportedKey'],
  ['F5', 'linux', 'F5'],
  ['Shift F5', 'linux', 'Shift+F5'],
  ['Control Alt KeyK', 'linux', 'CommandOrControl+Alt+K'],
  ['Control Shift Space', 'win32', 'CommandOrControl+Shift+Space'],
  ['Meta Digit1', 'win32', 'Super+1'],
  ['Meta Control Numpad4', 'darwin', 'CommandOrControl+Control+num4'],
  ['Alt Backquote', 'linux', 'Alt+`'],
];
for (const [pressed, platform, expected] of cases) {
  test(`${pressed} on ${platform}`, () => {
    const keys = pressed.split(' ');
    const code = keys.at(-1)!;
    const press = {
      key: code,
      code,
      ctrlKey: keys.includes('Control'),
      metaKey: keys.includes('Meta'),
      altKey: keys.includes('Alt'),
      shiftKey: keys.includes('Shift'),
    };
    // A null result passes through the check below unchanged, so it can be compared with a null
    // expectation.
    const recorded = acceleratorFromKeyEvent(press, platform);
    assert.equal(recorded && ('problem' in recorded ? recorded.problem : recorded.accelerator), expected);
  });
}

test('a shortcut is shown as it stands on the keys of the system', () => {
  const shown = (['darwin', 'win32', 'linux'] as const).map((platform) =>
    shortcutKeyLabels('CommandOrControl+Super+Shift+Up', platform).join(' '),
  );
  assert.deepEqual(shown, ['⌘ ⌘ ⇧ ↑', 'Ctrl Win Shift ↑', 'Ctrl Super Shift ↑']);
});
