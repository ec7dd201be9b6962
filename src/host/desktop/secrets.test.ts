import { statSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { hasProgram, startPrivateDesktop } from '../../testing/desk/private-desktop';
import { createSecrets } from './secrets';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

const open = async () => {
  const onError = (error: unknown) => desktop.errors.push(error);
  const parts = { bus: await desktop.connect(), appName: 'Halvana', userDataFolder: () => desktop.folder, onError };
  return createSecrets(parts);
};

test('no keyring: not available, and nothing is sealed with a made-up key', async () => {
  const { secrets, start } = await open();
  await start();
  expect([secrets.isAvailable(), secrets.backend]).toEqual([false, 'basic_text']);
  expect(() => secrets.encrypt('PIN')).toThrow();
});

test('the test key lasts for its folder, is private, and opens nothing that was changed', async () => {
  const [first, second] = [await open(), await open()];
  for (const { secrets } of [first, second]) secrets.useTestKey();
  const sealed = first.secrets.encrypt('rahasia ✓');
  expect(Buffer.from(sealed).includes('rahasia')).toBe(false);
  expect(second.secrets.decrypt(sealed)).toBe('rahasia ✓');
  expect(statSync(join(desktop.folder, 'test-secret-key')).mode & 0o777).toBe(0o600);

  const changed = sealed.slice();
  changed[changed.length - 1]! ^= 1;
  for (const foreign of [changed, sealed.slice(0, 20), new TextEncoder().encode('rahasia'), new Uint8Array(0)]) {
    expect(() => first.secrets.decrypt(foreign)).toThrow();
  }
});

describe.skipIf(!hasProgram('gnome-keyring-daemon'))('with the keyring of GNOME', () => {
  test('a keyring that comes later is noticed, and the browser keeps the store that it began with', async () => {
    const { secrets, start } = await open();
    await start();
    await desktop.startKeyring();
    await expect.poll(secrets.isAvailable, { timeout: 10_000 }).toBe(true);
    expect([desktop.errors, secrets.backend]).toEqual([[], 'basic_text']);
  });

  test('the wallet of KDE is a keyring that nobody may have started yet', async () => {
    const wallet = await desktop.own('org.kde.kwalletd6');
    const run = async () => {
      await desktop.startKeyring();
      return [true];
    };
    wallet.serve('/modules/kwalletd6', 'org.kde.KWallet', { methods: { isEnabled: { takes: '', gives: 'b', run } } });
    const { secrets, start } = await open();
    await start();
    expect([secrets.isAvailable(), secrets.backend, desktop.errors]).toEqual([true, 'gnome_libsecret', []]);
  });

  test('two starts of the application share one key', async () => {
    await desktop.startKeyring();
    const [first, second] = [await open(), await open()];
    await Promise.all([first.start(), second.start()]);
    expect(desktop.errors).toEqual([]);
    expect([first.secrets.isAvailable(), first.browserPasswordStore()]).toEqual([true, 'gnome-libsecret']);
    expect(second.secrets.decrypt(first.secrets.encrypt('rahasia'))).toBe('rahasia');
  });
});
