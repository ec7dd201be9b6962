// Backups between real stores and real files; only the dialogs are played.
import { randomBytes } from 'node:crypto';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test } from 'vitest';
import type { BackupImportOptions } from '../../../../shared/online/backup';
import { SYNC_OFF } from '../../../../shared/online/sync-status';
import { openLocalStores, type SyncComputer, startSyncWorld, syncInTurn } from '../../../../testing/fixtures/test-sync';
import type { Logger } from '../../../base/logging/log';
import { type BackupDeps, createBackupCore } from './backup-core';
import { MAX_BACKUP_BYTES, MAX_BACKUP_PLAINTEXT } from './file/backup-format';
import { weakSecretPassphrase } from './file/passphrase-rules';
import { encryptBackup } from './file/write-backup';
import { createBackupFileDialogs } from './file-dialogs';
import { BACKUP_TOKEN_TTL_MS } from './held-backups';

/**
 * Child loggers are this same object, so whatever asks for one stays silent too.
 */
const log: Logger = { debug() {}, info() {}, warn() {}, error() {}, child: () => log };
const SLOW = { timeout: 60_000 }; // each key takes a good part of a second
/**
 * The é is one code point here. Its NFD form has two, which lets the first test unlock with a
 * differently composed spelling of the same text.
 */
const PASSPHRASE = 'caf\u00e9 on the corner';
const PLAIN = { passphrase: null, includeNetworkSecrets: false };
/**
 * Without a passphrase this imports a plain file, or an encrypted one whose token has been
 * unlocked before.
 */
const MERGE = { passphrase: null, mode: 'merge' } as const;
const REPLACE = { passphrase: null, mode: 'replace', confirmReplace: true } as const;
const PROXY = {
  name: 'Office',
  type: 'http',
  host: 'proxy.example',
  port: 8080,
  username: 'me',
  password: 'hunter2',
} as const;
/**
 * For a computer outside any group: exclusive work simply runs at once, and a restore has nobody
 * to tell.
 */
const NO_GROUP: BackupDeps['sync'] = {
  status: () => SYNC_OFF,
  exclusiveLocal: (work) => work(),
  noteLocalRestore() {},
};

/**
 * Builds one computer with its own temporary folder, which is removed when the test ends. Given a
 * member of a sync world, it uses that member's stores and sync, so restores go through the
 * group's real engine. Two calls without a member share nothing, which makes them two separate
 * computers.
 */
function setup(member?: SyncComputer) {
  const folder = mkdtempSync(join(tmpdir(), 'hv-backup-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const owners = member ?? openLocalStores(folder, log);
  const path = join(folder, 'files/setup.hvbackup');
  // The dialogs and the clock read these fields at each call, so a test steers them by assigning
  // or pushing in between.
  const world = { nowMs: Date.now(), offered: [] as string[], answers: [] as Array<string | null>, toOpen: path };
  const dialogs = {
    open: async () => world.toOpen,
    async save(suggestion: string) {
      world.offered.push(suggestion);
      // The length is checked first because a queued null is an answer of its own, a dismissed
      // dialog, while an empty queue means the usual path.
      return world.answers.length > 0 ? (world.answers.shift() ?? null) : path;
    },
  };
  const sync = member?.sync ?? NO_GROUP;
  const names = () => owners.registry.list().map(({ name }) => name);
  /** What whoever quits meanwhile finds at the next start. */
  const finished: unknown[] = [];
  const backup = createBackupCore({
    owners,
    sync,
    dialogs,
    // Each export or import adds two items once its work is done: whether the file exists, and the
    // names of the services at that moment.
    async finishFirst(work) {
      const result = await work();
      finished.push(existsSync(path), names());
      return result;
    },
    appVersion: '1.2.3',
    lang: () => 'en',
    now: () => world.nowMs,
    log,
  });

  async function inspect(content: string | object) {
    world.toOpen = join(folder, 'chosen');
    // A string is written as it stands, so a test can supply broken or oversized text. Objects
    // become JSON.
    writeFileSync(world.toOpen, typeof content === 'string' ? content : JSON.stringify(content));
    return (await backup.inspect(null))!;
  }
  return {
    ...owners,
    backup,
    folder,
    path,
    world,
    inspect,
    add: (name: string) => owners.registry.add({ type: 'custom', name, url: 'https://private.example/' }).id,
    names,
    finished,
    // Reads the usual path, whatever the dialog answered. Tests that queue another answer call
    // backup.export themselves.
    save: (options: Parameters<typeof backup.export>[0] = PLAIN) =>
      backup.export(options).then(() => JSON.parse(readFileSync(path, 'utf8'))),
    // Inspects anew each time, since a token is used up by its import.
    restore: async (file: object, options: BackupImportOptions) => backup.import((await inspect(file)).token, options),
  };
}

test('an encrypted backup carries everything, secrets included, and opens only as it was written', SLOW, async () => {
  const [from, to] = [setup(), setup()];
  const { id: networkProfileId } = await from.network.create(PROXY);
  const { id: workspaceId } = from.workspaces.add({ name: 'Work' });
  from.registry.update(from.add('Payroll'), { workspaceId, networkProfileId });
  from.settings.update({ theme: 'light', network: { defaultProfileId: networkProfileId } });
  const file = await from.save({ passphrase: PASSPHRASE, includeNetworkSecrets: true });
  // The word "example" occurs in both the service's address and the proxy's host, so one pattern
  // covers the two of them.
  expect(JSON.stringify(file)).not.toMatch(/Payroll|hunter2|example/);
  // The mask drops the file type bits. What remains must be read and write for the owner and
  // nothing for others.
  expect(statSync(from.path).mode & 0o777).toBe(0o600);

  // The header stays readable but is bound to the encrypted part: with appVersion changed, even
  // the right passphrase fails. The unknown member added below changes nothing.
  const edited = await to.inspect({ ...file, appVersion: '9.9.9' });
  expect((await to.backup.unlock(edited.token, PASSPHRASE)).error).toMatch(/^Wrong password/);

  const { token, summary } = await to.inspect({ ...file, note: 'unknown members do no harm' });
  expect([summary?.services, summary?.replacePreview]).toEqual([1, undefined]);
  expect((await to.backup.import(token, MERGE)).error).toMatch(/Enter its password/);
  // A wrong passphrase gives the same token back, still locked, so the next attempt needs no new
  // inspection.
  expect(await to.backup.unlock(token, 'not this one')).toMatchObject({ token, needsPassphrase: true });
  expect((await to.backup.unlock(token, PASSPHRASE.normalize('NFD'))).summary?.includesNetworkSecrets).toBe(true);

  // Notes the service's route and the default profile at every change of the registry. The set
  // folds repeats, so a single entry proves that no change ever showed the service without its
  // profile, or before the default was in place.
  const routes = new Set<string>();
  to.registry.onChange(([one]) => routes.add(`${one?.networkProfileId} ${to.settings.get().network.defaultProfileId}`));
  expect(await to.backup.import(token, MERGE)).toEqual({ ok: true, error: null });
  expect([...routes]).toEqual([`${networkProfileId} ${networkProfileId}`]);
  expect(to.registry.list()).toMatchObject([{ name: 'Payroll', workspaceId }]);
  expect([to.settings.get().theme, (await to.network.exportSecrets(networkProfileId))?.password]).toEqual([
    'light',
    'hunter2',
  ]);
});

describe('saving', () => {
  // All rows meet the same stores, whose secrets cannot be read and whose content is too large, so
  // each row also shows which check comes first. "7 chars" has 7 characters. "nine char" has 9 and
  // passes the length check, but is too common to guard secrets. The good passphrase gets as far
  // as the unreadable secrets, and only the last row, which asks for none, reaches the size limit.
  test.each([
    [null, true, /password is required/],
    ['7 chars', false, /at least 8/],
    ['nine char', true, /uncommon password/],
    [PASSPHRASE, true, /cannot be read on this computer/],
    [null, false, /too large/],
  ])(
    'with the passphrase %s (secrets: %s) is refused before any dialog',
    async (passphrase, includeNetworkSecrets, text) => {
      const { backup, network, registry, add, world } = setup();
      await network.create(PROXY);
      network.exportSecrets = async () => null;
      // 48,000 bytes become 64,000 base64 characters, so 34 services carry 2,176,000 characters of
      // styles.
      const customCss = randomBytes(48_000).toString('base64');
      for (let count = 0; count < 34; count++) registry.update(add('A'), { appearance: { customCss } });
      await expect(backup.export({ passphrase, includeNetworkSecrets })).rejects.toThrow(text);
      expect(world.offered).toEqual([]);
    },
  );

  test('tells weak passphrases from others', () => {
    // The emoji sample is 12 UTF-16 units long but has only 8 characters. Among the digits,
    // 3456789012 is weak though it runs on from 9 to 0, while 9012345678 and 2109876543 are not.
    const weak = ['Pass word  ', 'aaaaaaaaaa', '3456789012', '9876543210', ' '.repeat(10), '😀😀😀😀abcd'];
    const others = ['2109876543', '9012345678', PASSPHRASE];
    // filter keeps the order, so equality shows both that each weak sample is caught and that none
    // of the others is.
    expect([...weak, ...others].filter(weakSecretPassphrase)).toEqual(weak);
  });

  test('adds the extension, but never overwrites a file that the dialog has not asked about', async () => {
    const { backup, folder, path, world, network } = setup();
    await network.create(PROXY);
    world.answers.push(join(folder, 'files/setup'));
    expect(await backup.export(PLAIN)).toEqual({ saved: true, path });
    expect(readFileSync(path, 'utf8')).not.toContain('hunter2');

    // The user picks "setup", and only the added extension leads to the existing file. The dialog
    // must therefore open again with the full name, and the queued null then dismisses it with the
    // file untouched.
    writeFileSync(path, 'precious');
    world.answers.push(join(folder, 'files/setup'), null);
    expect(await backup.export(PLAIN)).toEqual({ saved: false, path: null });
    expect([world.offered.at(-1), readFileSync(path, 'utf8')]).toEqual([path, 'precious']);

    // The parent of this path is a file, so the write must fail. The message ends in the system's
    // error code, and the folder must hold no leftover of the attempt.
    world.answers.push(join(path, 'below-a-file.json'));
    await expect(backup.export(PLAIN)).rejects.toThrow(/could not be saved: E[A-Z]+$/);
    expect(readdirSync(join(folder, 'files'))).toEqual(['setup.hvbackup']);
  });

  test('on a desktop without a file dialog says so in the user’s language', async () => {
    // A function rather than one shared promise, so that each dialog gets a rejection of its own.
    const missing = () => Promise.reject(new Error('none'));
    const dialogs = createBackupFileDialogs({
      dialogs: { openFile: missing, saveFile: missing },
      documentsFolder: tmpdir,
      parentWindow: () => undefined,
      lang: () => 'id',
      log,
    });
    for (const asked of [dialogs.open, () => dialogs.save('a')])
      await expect(asked()).rejects.toThrow('pemilih berkas');
  });
});

test('whoever quits meanwhile has the file written, and the services back, first', async () => {
  const { add, registry, save, restore, finished } = setup();
  const id = add('Payroll');
  const file = await save();
  // Removed between the two calls, so the second list can name Payroll only if the restore was
  // complete before finishFirst's work ended.
  await registry.remove(id, { clearData: false });
  await restore(file, MERGE);
  expect(finished).toEqual([true, ['Payroll'], true, ['Payroll']]);
});

test('hostile files are refused', SLOW, async () => {
  const { backup, inspect, save, world, folder } = setup();
  const plain = await save();
  const { data, ...header } = plain;
  // Encrypted properly with the right passphrase, but its plaintext is one character over the
  // limit. Inspection cannot notice that, so the refusal comes at the import below.
  const bomb = await encryptBackup(
    { ...header, encrypted: true },
    JSON.stringify(data).padEnd(MAX_BACKUP_PLAINTEXT + 1),
    PASSPHRASE,
  );
  // Put in place of the opening of data, this keeps the JSON well formed, with 500,000 arrays
  // nested in one another.
  const deep = `"data":{"deep":${'['.repeat(500_000)}${']'.repeat(500_000)},`;
  // Null means that the file is accepted. The first two rows differ by one space of padding, which
  // JSON ignores, so they mark the size limit exactly. The kdf rows must fail at inspection,
  // before a passphrase is even tried.
  const cases: Array<[string | object, RegExp | null]> = [
    [JSON.stringify(plain).padEnd(MAX_BACKUP_BYTES), null],
    [JSON.stringify(plain).padEnd(MAX_BACKUP_BYTES + 1), /too large/],
    ['null', /not a valid/],
    [{ ...plain, format: 'other' }, /not a valid/],
    [{ ...plain, encrypted: true }, /not a valid/],
    [JSON.stringify(plain).replace('"data":{', deep), /not a valid/],
    [{ ...plain, version: 2 }, /newer version/],
    [{ ...plain, data: { schema: 2 } }, /newer version/],
    [{ ...bomb, kdf: { ...bomb.kdf, N: 2 ** 30 } }, /not supported/],
    [{ ...bomb, kdf: { ...bomb.kdf, p: 2 } }, /not supported/],
  ];
  for (const [content, text] of cases) {
    const { token, error } = await inspect(content);
    // A file yields either a usable token or an error, never both.
    expect([token === '', error]).toEqual([text !== null, text && expect.stringMatching(text)]);
  }
  const opened = await backup.import((await inspect(bomb)).token, { ...MERGE, passphrase: PASSPHRASE });
  expect(opened).toEqual({ ok: false, error: expect.stringMatching(/corrupted/) });
  // The loop assigns straight to world.toOpen. The inspect helper would point it at a file of its
  // own. /dev/zero never ends, so reading it to the end would hang the test.
  for (world.toOpen of ['/dev/zero', join(folder, 'missing')])
    expect((await backup.inspect(null))?.error).toMatch(/cannot be read/);
});

test('a token serves once, for ten minutes, and among the latest five', async () => {
  const { backup, inspect, save, world } = setup();
  const file = await save();
  const tokens: string[] = [];
  // Six inspections for five places: the sixth pushes out token 0 and leaves token 1 as the oldest
  // one held.
  while (tokens.length < 6) tokens.push((await inspect(file)).token);
  const works = async (place: number) => (await backup.import(tokens[place]!, MERGE)).ok;
  // Being refused for the missing confirmation does not use the token up: token 1 still works in
  // the next step.
  await expect(backup.import(tokens[1]!, { ...MERGE, mode: 'replace' })).rejects.toThrow('Confirm first');
  // The two imports with token 1 start together, and only the first gets it. Token must be taken
  // before anything is awaited.
  expect(await Promise.all([0, 1, 1].map(works))).toEqual([false, true, false]);
  // The clock has stood still until now, so every token reaches exactly its lifetime here, and
  // that already counts as expired. Token 2 was held and unused, which leaves time as the only
  // reason.
  world.nowMs += BACKUP_TOKEN_TTL_MS;
  expect(await works(2)).toBe(false);
});

describe('restoring', () => {
  test('merges without deleting, keeps AI permissions, and takes scripts only when asked', async () => {
    const { registry, add, names, save, inspect, restore } = setup();
    const [kept, lost] = [add('Kept'), add('Lost')];
    for (const id of [kept, lost]) registry.update(id, { appearance: { customJs: 'theirs()', customCss: 'a{}' } });
    const file = await save();
    await registry.remove(lost, { clearData: false });
    // Three kinds of change since the backup: the name must go back, while the AI permission and
    // the local script must stay.
    registry.update(kept, { name: 'Renamed', ai: { read: true }, appearance: { customJs: 'mine()' } });
    add('New');
    const scripts = () => registry.list().map(({ appearance }) => appearance.customJs);

    expect((await inspect(file)).summary?.customJsServices).toEqual(['Kept', 'Lost']);
    await restore(file, MERGE);
    // The lost service returns with its styles but without its script, and the one the backup does
    // not know stays, behind those it lists.
    expect([names(), scripts()]).toEqual([
      ['Kept', 'Lost', 'New'],
      ['mine()', '', ''],
    ]);
    expect([registry.get(kept)?.ai.read, registry.get(lost)?.appearance.customCss]).toEqual([true, 'a{}']);
    await restore(file, { ...MERGE, includeCustomJs: true });
    expect(scripts()).toEqual(['theirs()', 'theirs()', '']);
  });

  test('replaces what the preview names, even when both setups together exceed the limits', SLOW, async () => {
    const [from, to] = [setup(), setup()];
    for (const [name, { add, registry, workspaces }] of Object.entries({ from, to })) {
      // Each side has 60 services and 30 workspaces, so for a while both setups would need 120 and
      // 60. What is refused in the first round is made in a second one, after the removals, and
      // only that round's failures count.
      for (let count = 0; count < 60; count++) {
        const workspaceId = count < 30 ? workspaces.add({ name: `${name} ${count}` }).id : null;
        registry.update(add(`${name} ${count}`), { workspaceId });
      }
    }
    const file = await from.save();
    const preview = (await to.inspect(file)).summary?.replacePreview;
    expect([preview?.removeServices.map(({ name }) => name), preview?.removeWorkspaces]).toEqual([to.names(), 30]);
    expect(await to.restore(file, REPLACE)).toEqual({ ok: true, error: null });
    // Compares ids as well as places, so services and workspaces must come back under the ids they
    // had.
    const layout = ({ registry }: typeof to) => registry.list().map(({ id, workspaceId }) => [id, workspaceId]);
    expect(layout(to)).toEqual(layout(from));
  });

  test('follows keys that are no valid ids, and never lets a service go without its profile', async () => {
    const { registry, workspaces, network, settings, names, save, restore } = setup();
    const { id: localProfile } = await network.create(PROXY);
    const record = (data: object) => ({ data, updatedAt: 1 });
    const service = (name: string, more: object) =>
      record({ type: 'custom', name, url: 'https://a.example/', ...more });
    // toString and constructor are names that every plain object inherits. A lookup that found the
    // inherited ones would take "constructor" for a workspace, whereas First must end up with
    // none. The order names S:1 twice, and it still gets one place.
    const data = {
      schema: 1,
      entities: {
        workspaces: { 'W:1': record({ name: 'Work' }) },
        services: {
          toString: service('Second', { workspaceId: 'W:1' }),
          'S:1': service('First', { workspaceId: 'constructor' }),
          'S:2': service('Proxied', { networkProfileId: localProfile }),
        },
      },
      settings: { data: { network: { defaultProfileId: 'net-gone' }, sync: { auto: false } }, updatedAt: 1 },
      order: { services: { ids: ['S:1', 'S:1', 'toString'], updatedAt: 1 } },
    };
    const file = { ...(await save()), data };
    // The one item is the default profile net-gone, which exists nowhere. Proxied is made, since a
    // merge may use a profile of this computer that the backup only names.
    expect((await restore(file, MERGE)).error).toMatch(/^1 item/);
    expect(registry.list()).toMatchObject([
      { name: 'First', workspaceId: null },
      { name: 'Second', workspaceId: workspaces.list()[0]!.id },
      { name: 'Proxied', networkProfileId: localProfile },
    ]);
    // A replacement does not look among the local profiles, so Proxied is skipped as well: with
    // net-gone that makes two. The second round starts its count afresh, so Proxied is not counted
    // twice. The setting sync.auto is not a synced path and stays true.
    expect(await restore(file, REPLACE)).toEqual({ ok: true, error: expect.stringMatching(/^2 item/) });
    expect([names(), network.list(), settings.get().sync.auto]).toEqual([['First', 'Second'], [], true]);
  });

  test('a merge takes no service off its network profile, nor the others off the default', async () => {
    const { registry, network, settings, add, save, restore } = setup();
    const id = add('Mail');
    const file = await save();
    const { id: profile } = await network.create(PROXY);
    // The backup was made before any profile existed, so it holds no route for the service and no
    // default. The merge must bring back the name alone, and the replacement must clear both
    // routes.
    registry.update(id, { name: 'Renamed', networkProfileId: profile });
    settings.update({ network: { defaultProfileId: profile } });
    const routes = () => [registry.get(id)?.networkProfileId, settings.get().network.defaultProfileId];

    expect(await restore(file, MERGE)).toEqual({ ok: true, error: null });
    expect([registry.get(id)?.name, ...routes()]).toEqual(['Mail', profile, profile]);
    await restore(file, REPLACE);
    expect(routes()).toEqual([null, null]);
  });

  test.each([
    [true, 'their own way'],
    [false, 'the same way'],
  ])('a merge tells of a new default profile; with "keep" %s the services here go %s', async (keeps) => {
    const [old, here] = [setup(), setup()];
    const { id: profile } = await old.network.create(PROXY);
    old.settings.update({ network: { defaultProfileId: profile } });
    old.add('Mail');
    const file = await old.save();
    expect((await here.inspect(file)).summary).not.toHaveProperty('newDefaultProfile'); // nobody would notice
    here.add('Bank');

    const { token, summary } = await here.inspect(file);
    expect(summary?.newDefaultProfile).toBe('Office');
    expect(await here.backup.import(token, { ...MERGE, keepDefaultProfile: keeps })).toEqual({ ok: true, error: null });
    // A service without a profile of its own goes by the default, so this compares the way each
    // one really takes. With "keep", the default here stays empty and Mail gets the profile as its
    // own. Otherwise the default changes, and Bank goes along with it.
    const fallback = here.settings.get().network.defaultProfileId;
    const routes = here.registry.list().map(({ name, networkProfileId }) => [name, networkProfileId ?? fallback]);
    expect(Object.fromEntries(routes)).toEqual({ Bank: keeps ? null : profile, Mail: profile });
  });

  test('makes no service whose default profile could not be made', async () => {
    const [old, fresh] = [setup(), setup()];
    old.settings.update({ network: { defaultProfileId: (await old.network.create(PROXY)).id } });
    old.add('Mail');
    const file = await old.save();
    fresh.network.beforeWrite = () => Promise.reject(new Error('disk full'));
    // Three items fail: the profile itself, Mail, which would have followed it, and the default
    // setting that names it. The second try shows that nothing left behind blocks a later restore.
    expect([(await fresh.restore(file, MERGE)).error, fresh.names()]).toEqual([expect.stringMatching(/^3 item/), []]);

    fresh.network.beforeWrite = async () => {};
    expect([(await fresh.restore(file, MERGE)).error, fresh.names()]).toEqual([null, ['Mail']]);
  });

  test('in a sync group reaches the others: deletions are not held, and what comes back stays', async () => {
    const world = await startSyncWorld();
    onTestFinished(world.stop);
    const [one, two] = [await world.addComputer(), await world.addComputer()];
    const { add, save, restore } = setup(one);
    const old = add('Old');
    await world.formGroup(one, two);
    const file = await save();
    // The backup knows only Old, so the replacement deletes six services at once and brings back
    // one whose deletion the group has already taken over.
    for (const name of 'ABCDEF') add(name);
    await one.registry.remove(old, { clearData: false });
    await syncInTurn(one, two);
    await restore(file, REPLACE);
    // The last turn lets the first computer take in whatever the second one sent back, which would
    // undo the restore if the group still preferred its older state.
    await syncInTurn(one, two, one);
    expect([one.names(), two.names(), one.sync.status().error]).toEqual([['Old'], ['Old'], null]);
  });
});
