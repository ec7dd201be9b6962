import assert from 'node:assert/strict';
import { test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../shared/app/settings';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import { checkAccelerator } from './check-accelerator';
import { createGlobalShortcut } from './global-shortcut';

const verdicts: Record<string, ReturnType<typeof checkAccelerator>> = {
  'CommandOrControl+Shift+Space': 'ok',
  'alt + space': 'ok',
  'Ctrl+Plus': 'ok',
  F5: 'ok',
  'Shift+F24': 'ok',
  'Shift+A': 'no_modifier',
  Space: 'no_modifier',
  F25: 'invalid',
  'Ctrl+Shift': 'invalid',
  'Ctrl+A+B': 'invalid',
  'Ctrl+Ctrl+A': 'invalid',
  'Ctrl++': 'invalid',
  'Ctrl+é': 'invalid',
  '': 'invalid',
};
for (const [accelerator, verdict] of Object.entries(verdicts)) {
  test(`"${accelerator}" is ${verdict}`, () => assert.equal(checkAccelerator(accelerator), verdict));
}

test('follows the setting, and says once why a combination does not work', () => {
  const host = createMemoryHost();
  let setting = { enabled: true, accelerator: 'Ctrl+Space' };
  let presses = 0;
  const problems: string[] = [];
  const shortcut = createGlobalShortcut({
    shortcuts: host.globalShortcuts,
    settings: { get: () => ({ ...DEFAULT_SETTINGS, globalShortcut: setting }) },
    lang: () => 'en',
    log: nullLogger,
    onPressed: () => presses++,
    tellProblem: (message) => problems.push(message),
  });
  function change(next: Partial<typeof setting>) {
    setting = { ...setting, ...next };
    shortcut.apply();
    shortcut.apply();
  }
  host.globalShortcuts.register('Ctrl+T', () => {});

  change({});
  host.drive.pressGlobalShortcut('Ctrl+Space');
  change({ accelerator: 'Ctrl+T' });
  change({ accelerator: 'Shift+T' });
  host.drive.pressGlobalShortcut('Ctrl+Space');
  assert.equal(presses, 1);
  assert.deepEqual(
    problems.map((text) => /Ctrl\+T is already used|"Shift\+T" is not valid/.test(text)),
    [true, true],
  );
  change({ accelerator: 'Alt+T' });
  change({ enabled: false });
  host.drive.pressGlobalShortcut('Alt+T');
  assert.equal(presses, 1);
});
