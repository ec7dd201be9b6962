// The store of the profiles and the vault of their secrets, on a real disk.
import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { onTestFinished, test } from 'vitest';
import { nullLogger } from '../../../base/logging/logger';
import { createProfileStore } from './profile-store';
import { createSecretVault } from './secret-vault';

const [ONE, TWO] = ['net-000001', 'net-000002'];
/**
 * Leaves out fields such as bypass, which the store has to fill in.
 */
const record = (id: string, name = 'Office') => ({ id, name, type: 'http', createdAt: 'then', updatedAt: 'then' });

/**
 * Each test gets a folder of its own; without content the file does not exist at first.
 */
function setup(content?: string) {
  const folder = mkdtempSync(join(tmpdir(), 'hv-network-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'file');
  if (content !== undefined) writeFileSync(path, content);
  const logged: unknown[] = [];
  // Stands in for the system's keyring. Reversing the text keeps a secret from showing in the file
  // and is easily undone; tests close the keyring through isOpen.
  const keyring = {
    isOpen: true,
    isAvailable: () => keyring.isOpen,
    encrypt: (text: string) => Buffer.from(text).reverse(),
    decrypt: (bytes: Uint8Array) => Buffer.from(bytes).reverse().toString(),
  };
  // Keeps the details in full, so a test can search them for a secret.
  const log = { error: (_message: string, details?: object) => logged.push(inspect(details)) };
  return {
    path,
    keyring,
    logged,
    // The digits at the end of a backup's name vary, so they are cut off before comparing.
    files: () =>
      readdirSync(folder)
        .map((name) => name.replace(/\d+$/, ''))
        .sort(),
    openStore: () => createProfileStore({ path, log: nullLogger, debounceMs: 0 }),
    // Null stands for a list of profiles that is not whole; an array names the known ones.
    openVault: (known: string[] | null = null) =>
      createSecretVault({ path, secrets: keyring, log, knownIds: () => known && new Set(known) }),
  };
}

test('profiles keep their place over a restart, and nothing but their own fields is written', () => {
  const { openStore, path } = setup(JSON.stringify({ profiles: [record(ONE), record(TWO)] }));
  const store = openStore();
  assert.deepEqual([store.loadProblem(), store.mirror()], [null, undefined]);
  // The password is no field of a profile, and the last check of this test finds it missing from
  // the file.
  store.put(Object.assign(store.get(ONE)!, { name: 'Home', password: 'rahasia' }));
  store.setMirror(TWO);
  assert.throws(() => store.put({ ...store.get(TWO)!, port: 0 }));
  // Changes what list handed out; the store's own profile must stay as it was.
  (store.list()[1]!.bypass as string[]).push('*.lan');
  assert.deepEqual(store.peek(TWO)?.bypass, []);

  const again = openStore();
  assert.deepEqual([again.list().map(({ name }) => name), again.mirror()], [['Home', 'Office'], TWO]);
  assert.doesNotMatch(readFileSync(path, 'utf8'), /rahasia/);
});

test('a damaged list keeps what is whole, and its original', () => {
  const many = Array.from({ length: 60 }, (_, at) => record(`net-1000${at + 10}`));
  // 63 entries: one with a bad id, a pair with the same id, and 60 more. Of the pair the first
  // stays, and 50 profiles are kept in all.
  const profiles = [record('bad'), record(ONE), record(ONE, 'Twin'), ...many];
  // The default named in this file is what the store returns as its mirror.
  const { openStore, files } = setup(JSON.stringify({ version: 2, profiles, defaultProfileId: ONE }));
  const store = openStore();
  assert.deepEqual(
    [store.loadProblem(), store.list().length, store.get(ONE)?.name, store.mirror()],
    ['repaired', 50, 'Office', ONE],
  );
  assert.deepEqual(files(), ['file', 'file.corrupt-']);
  // The repaired list was written back, so the next opening finds nothing to mend.
  assert.equal(openStore().loadProblem(), null);
  for (const text of ['[]', 'null', '{"profiles"'])
    assert.equal(setup(text).openStore().loadProblem(), 'corrupt', text);
});

test('secrets are sealed, changed one by one, and take their file with them', () => {
  const { openVault, path, files } = setup();
  // Every step opens a new vault, so each one sees only what reached the disk.
  openVault().set(ONE, { password: 'rahasia', wireguardConfig: 'conf' });
  assert.doesNotMatch(readFileSync(path, 'utf8'), /rahasia/);
  assert.equal(statSync(path).mode & 0o777, 0o600);
  // Null deletes this one secret; the password, not mentioned, stays.
  openVault().set(ONE, { wireguardConfig: null });
  assert.deepEqual(openVault().get(ONE), { password: 'rahasia', wireguardConfig: null });
  // With the last secret gone, the file goes too.
  openVault().remove(ONE);
  assert.deepEqual(files(), []);
});

test('secrets of unknown profiles go only when the list of profiles is whole', () => {
  const { openVault } = setup();
  openVault([]).set(ONE, { password: 'a' });
  // The list is not whole here, so the secret of ONE has to survive this write.
  openVault(null).set(TWO, { password: 'b' });
  assert.equal(openVault().get(ONE).password, 'a');
  // Now the list is whole and empty: ONE is cleared away, but TWO stays although unknown, being
  // the one just set.
  openVault([]).set(TWO, { password: 'c' });
  assert.deepEqual(
    [ONE, TWO].map((id) => openVault().get(id).password),
    [null, 'c'],
  );
});

test('without a keyring nothing is read, stored or lost', () => {
  const { openVault, keyring } = setup();
  openVault().set(ONE, { password: 'a' });
  keyring.isOpen = false;
  const vault = openVault();
  assert.throws(() => vault.get(ONE), { reason: 'unavailable' });
  assert.throws(() => vault.set(TWO, { password: 'b' }), { reason: 'unavailable' });
  // Does not throw, and removes nothing: the secret is there again once the keyring opens.
  vault.remove(ONE);
  keyring.isOpen = true;
  assert.equal(vault.get(ONE).password, 'a');
});

test('an unreadable vault stays until a new secret comes, and is not quoted in the log', () => {
  // Written backwards, so that the test's keyring turns it into "rahasia", which is no valid
  // content and must not reach the log.
  const { openVault, files, logged } = setup([...'rahasia'].reverse().join(''));
  const vault = openVault();
  assert.throws(() => vault.get(ONE), { reason: 'unreadable' });
  // Removing must not cost the unreadable file, which might still be of use.
  vault.remove(ONE);
  assert.deepEqual(files(), ['file']);
  vault.set(TWO, { password: 'b' });
  // The old file was moved aside under a new name, and a fresh one holds the new secret.
  assert.deepEqual([files(), openVault().get(TWO).password], [['file', 'file.unreadable-'], 'b']);
  assert.doesNotMatch(String(logged), /rahasia/);
});
