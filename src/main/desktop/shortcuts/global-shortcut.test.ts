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

const settle = () => new Promise((done) => setImmediate(done));

function setup() {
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
  /** Which of them show the window. */
  const working = (...accelerators: string[]) =>
    accelerators.filter((accelerator) => {
      const before = presses;
      host.drive.pressGlobalShortcut(accelerator);
      return presses > before;
    });
  host.globalShortcuts.register('Ctrl+T', () => {});
  return { shortcut, change, working, problems };
}

test('follows the setting, and says once why a combination does not work', async () => {
  const { change, working, problems } = setup();
  change({});
  await settle();
  assert.deepEqual(working('Ctrl+Space'), ['Ctrl+Space']);
  for (const accelerator of ['Ctrl+T', 'Shift+T']) {
    change({ accelerator });
    await settle();
  }
  assert.deepEqual(working('Ctrl+Space'), []);
  assert.deepEqual(
    problems.map((text) => /Ctrl\+T is already used|"Shift\+T" is not valid/.test(text)),
    [true, true],
  );
});

test('only the last of several quick changes counts', async () => {
  const { shortcut, change, working, problems } = setup();
  for (const accelerator of ['Ctrl+Space', 'Ctrl+T', 'Alt+T', 'Ctrl+Space', 'Alt+T']) change({ accelerator });
  await settle();
  assert.deepEqual([working('Ctrl+Space', 'Alt+T'), problems], [['Alt+T'], []]);
  change({ enabled: false });
  change({ enabled: true });
  await settle();
  assert.deepEqual(working('Alt+T'), ['Alt+T']);
  change({ accelerator: 'Ctrl+Space' });
  await Promise.resolve(); // the desktop is being asked by now
  shortcut.dispose();
  await settle();
  assert.deepEqual(working('Ctrl+Space', 'Alt+T'), []);
});
