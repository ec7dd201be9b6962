/*
 * Starts createSecrets() again and again over one data folder, with the keyring absent, late,
 * locked or exchanged between the starts. Each open() stands for a new run of the application, so
 * what one run knows of another comes from the folder or the keyring. The results show in
 * `faults`, which onLost fills, and in the password store chosen for the browser. Tests that need
 * a real keyring are skipped where GNOME's daemon is not installed.
 */
import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { hasProgram, startPrivateDesktop } from '../../testing/desk/private-desktop';
import type { KeyringFault } from '../api';
import { createSecrets } from './secrets';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
  faults = [];
});
afterEach(() => desktop.stop());

let faults: KeyringFault[] = [];
const onLost = (fault: KeyringFault) => void faults.push(fault);

/**
 * Another desktop passed in lends just its bus. The data folder stays that of `desktop`, which is
 * how a test changes the keyring under the same data.
 */
const open = async ({ connect } = desktop) => {
  const onError = (error: unknown) => desktop.errors.push(error);
  return createSecrets({ bus: await connect(), appName: 'Halvana', userDataFolder: () => desktop.folder, onError });
};

test('no keyring: not available, and nothing is sealed with a made-up key', async () => {
  const { secrets, start } = await open();
  await start(onLost);
  expect([secrets.isAvailable(), secrets.backend]).toEqual([false, 'basic_text']);
  expect(() => secrets.encrypt('PIN')).toThrow();
});

test('the test key lasts for its folder, is private, and opens nothing that was changed', async () => {
  // Both use the same key file: the first call creates it, the second finds it there and reads it.
  const [first, second] = [await open(), await open()];
  for (const { secrets } of [first, second]) secrets.useTestKey();
  const sealed = first.secrets.encrypt('rahasia ✓');
  expect(Buffer.from(sealed).includes('rahasia')).toBe(false);
  expect(second.secrets.decrypt(sealed)).toBe('rahasia ✓');
  expect(statSync(join(desktop.folder, 'test-secret-key')).mode & 0o777).toBe(0o600);

  const changed = sealed.slice();
  // The last byte belongs to the encrypted text, so the length and the mark still fit and it is
  // the authentication tag that refuses it.
  changed[changed.length - 1]! ^= 1;
  // The other three are shorter than the 31 bytes of mark, nonce and tag (3 + 12 + 16), and are
  // refused before any decryption.
  for (const foreign of [changed, sealed.slice(0, 20), new TextEncoder().encode('rahasia'), new Uint8Array(0)]) {
    expect(() => first.secrets.decrypt(foreign)).toThrow();
  }
});

test('whoever has nothing sealed waits for no answer whether there shall be a keyring at all', async () => {
  await (await open()).start(onLost);
  const service = await desktop.own('org.freedesktop.secrets');
  const answer = (takes: string, gives: string, ...answers: unknown[]) => ({ takes, gives, run: () => answers });
  service.serve('/org/freedesktop/secrets', 'org.freedesktop.Secret.Service', {
    methods: {
      OpenSession: answer('sv', 'vo', ['s', ''], '/session/1'),
      SearchItems: answer('a{ss}', 'aoao', [], []),
      ReadAlias: answer('s', 'o', '/'),
      CreateCollection: answer('a{sv}s', 'oo', '/', '/prompt/1'),
    },
  });
  // The prompt accepts the call but never reports that it was completed, so the question stays
  // open. start() returns because it races the key against the question when nothing is sealed.
  service.serve('/prompt/1', 'org.freedesktop.Secret.Prompt', { methods: { Prompt: answer('s', '') } });
  const { browserPasswordStore, start } = await open();
  await start(onLost);
  expect([browserPasswordStore(), faults, desktop.errors]).toEqual(['basic', [], []]);
});

describe.skipIf(!hasProgram('gnome-keyring-daemon'))('with the keyring of GNOME', () => {
  test('a keyring that comes later is noticed, and the browser keeps the store that it began with', async () => {
    const { secrets, start } = await open();
    await start(onLost);
    await desktop.startKeyring();
    // The key is fetched in the background once the keyring appears, hence the polling. The
    // backend stays as start() settled it, since the browser is already running with that store.
    await expect.poll(secrets.isAvailable, { timeout: 10_000 }).toBe(true);
    expect([desktop.errors, secrets.backend]).toEqual([[], 'basic_text']);
  });

  test('the wallet of KDE is a keyring that nobody may have started yet', async () => {
    const wallet = await desktop.own('org.kde.kwalletd6');
    // Answers after the keyring is up, so start() finds one just if it waits for this answer
    // before it looks.
    const run = async () => {
      await desktop.startKeyring();
      return [true];
    };
    wallet.serve('/modules/kwalletd6', 'org.kde.KWallet', { methods: { isEnabled: { takes: '', gives: 'b', run } } });
    const { secrets, start } = await open();
    await start(onLost);
    expect([secrets.isAvailable(), secrets.backend, desktop.errors]).toEqual([true, 'gnome_libsecret', []]);
  });

  test('one that has sealed something and stays locked is told, and the browser does not ask for it again', async () => {
    await desktop.startKeyring();
    await (await open()).start(onLost);
    await desktop.lockKeyring();
    const { browserPasswordStore, start } = await open();
    await start(onLost);
    // 'locked' and not 'other': there is no key, yet a keyring is on the bus.
    expect([browserPasswordStore(), faults]).toEqual(['basic', ['locked']]);
  });

  test.for(['v10', 'v11'])('an earlier version kept no note of what it has sealed (%s)', async (mark) => {
    await desktop.startKeyring();
    await desktop.lockKeyring();
    const folder = join(desktop.folder, 'Partitions/svc-mail');
    mkdirSync(folder, { recursive: true });
    // No start has written a note here, so the cookie files are searched for the mark. With v11
    // the sealer counts as an unnamed keyring, with v10 as none, and then nothing can be lost.
    writeFileSync(join(folder, 'Cookies'), `SQLite format 3 sid${mark}…`);
    await (await open()).start(onLost);
    expect(faults).toEqual(mark === 'v11' ? ['locked'] : []);
  });

  test.for(['gone', 'another one, as after a change of desktop'])('one that is %s is missed once', async (now) => {
    await desktop.startKeyring();
    await (await open()).start(onLost);
    const elsewhere = await startPrivateDesktop();
    onTestFinished(elsewhere.stop);
    if (now !== 'gone') await elsewhere.startKeyring();
    // The first start compares the noted name with what it finds, reports it, and notes the new
    // state: 'basic' or the other keyring's name. The second start finds its own note and stays
    // silent.
    for (const _ of ['missed', 'known']) await (await open(elsewhere)).start(onLost);
    expect(faults).toEqual(['other']);
  });

  test('an earlier version did not note which one it was: one without a key of ours was another', async () => {
    const elsewhere = await startPrivateDesktop();
    onTestFinished(elsewhere.stop);
    await Promise.all([desktop.startKeyring(), elsewhere.startKeyring()]);
    await (await open()).start(onLost);
    // Puts back the note without a name. The start before it has made the folder and left a key in
    // this desktop's keyring.
    writeFileSync(join(desktop.folder, 'browser/password-store'), 'gnome-libsecret');
    const cancel = (fault: KeyringFault) => {
      onLost(fault);
      throw new Error('cancelled');
    };
    // The first start creates a key there, so that keyring cannot be the sealer, and it notes 'not
    // ' plus its name before it reports. Cancelling leaves that note standing. The second start
    // finds the key no longer new, but the note still rules this keyring out.
    for (const _ of ['first', 'second'])
      await expect((await open(elsewhere)).start(cancel)).rejects.toThrow('cancelled');
    // The note rules out the other keyring and not this one, so no third fault is added.
    await (await open()).start(onLost);
    expect(faults).toEqual(['other', 'other']);
  });

  test('two starts of the application share one key', async () => {
    await desktop.startKeyring();
    const [first, second] = [await open(), await open()];
    // Each start offers a random key of its own but takes the one that fetchKey() returns.
    // Unsealing with a different key would throw.
    await Promise.all([first.start(onLost), second.start(onLost)]);
    expect(desktop.errors).toEqual([]);
    expect([first.secrets.isAvailable(), first.browserPasswordStore()]).toEqual([true, 'gnome-libsecret']);
    expect(second.secrets.decrypt(first.secrets.encrypt('rahasia'))).toBe('rahasia');
  });
});
