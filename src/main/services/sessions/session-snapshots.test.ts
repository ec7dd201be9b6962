import assert from 'node:assert/strict';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../base/logging/logger';
import { temporaryPath } from '../../base/storage/atomic-write';
import type { LiveSession, PendingSession, StorageEntries } from './page-session';
import type { NewSessionEvent } from './session-events';
import { SessionSnapshotStore } from './session-snapshot-store';
import { createSessionSnapshots, type PageSessions } from './session-snapshots';
import { decideWrite, packContent, type WriteFacts } from './snapshots-content';

const CHAT = 'telegram-00000a';
const MAIL = 'gmail-00000b';
const HOME = 'https://a.example/';
const ORIGIN = 'https://a.example';
const NOW = 1_770_000_000_000;
const DAY_MS = 24 * 60 * 60_000;
const MINUTE_MS = 60_000;

const folders: string[] = [];
afterEach(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
});

type Options = {
  folder?: string;
  startAt?: number;
  services?: string[];
  isRegistryWhole?: boolean;
  isSecure?: boolean;
};

/** One run of the application. */
function start({
  folder,
  startAt = NOW,
  services = [CHAT, MAIL],
  isRegistryWhole = true,
  isSecure = true,
}: Options = {}) {
  const root = folder ?? mkdtempSync(join(tmpdir(), 'snapshots-'));
  if (!folder) folders.push(root);
  const path = join(root, 'session-snapshots.bin');
  const timers = createManualTimers();
  const now = () => startAt + timers.monotonicMs();
  const store = new SessionSnapshotStore();
  const awake = new Map<string, LiveSession>();
  const events: string[] = [];
  const state = { canSeal: true, allowed: new Set(services) };

  const views: PageSessions = {
    exportPendingSessions: () => store.exportAll(),
    importPendingSessions(sessions) {
      for (const { id, url, origins } of sessions) {
        for (const { origin, entries, chars, at } of origins) store.putOrigin(id, origin, entries, chars, at);
        if (url) store.setUrl(id, url.url, url.home, url.at);
      }
    },
    dropPendingSession: (id) => store.drop(id),
    prunePendingSessions: (cutoff, future) => store.prune(cutoff, future),
    liveSessionViews: () => new Map([...awake].map(([id, { pageId }]) => [id, pageId])),
    async collectLiveSessions(_budgetMs, onState) {
      const sessions = [...awake.values()];
      await Promise.resolve(); // pages take their time
      for (const session of sessions) onState(session);
    },
  };
  const snapshots = createSessionSnapshots({
    path,
    secrets: {
      isAvailable: () => isSecure,
      encrypt(text) {
        if (!state.canSeal) throw new Error('keyring closed');
        return Buffer.from(`sealed${Buffer.from(text).toString('base64')}`);
      },
      decrypt(bytes) {
        const text = Buffer.from(bytes).toString();
        if (!text.startsWith('sealed')) throw new Error('foreign bytes');
        return Buffer.from(text.slice('sealed'.length), 'base64').toString();
      },
    },
    storeSecure: () => isSecure,
    serviceAllowed: (id) => state.allowed.has(id),
    serviceKnown: (id) => services.includes(id),
    registryLoaded: () => isRegistryWhole,
    views,
    record: ({ svc, reason }: NewSessionEvent) => void events.push(`${svc} ${reason}`),
    log: nullLogger,
    timers,
    now,
  });
  snapshots.load();
  return {
    snapshots,
    store,
    awake,
    events,
    state,
    timers,
    path,
    root,
    show(id: string, entries: StorageEntries, pageId = 1) {
      const chars = entries.flat().join('').length;
      awake.set(id, { id, pageId, origin: ORIGIN, entries, chars, url: `${HOME}chat`, home: HOME });
    },
    /** Each look at the pages is over, with its write, once the next one is planned. */
    async pass(ms: number) {
      for (let leftMs = ms; leftMs > 0; leftMs -= MINUTE_MS) {
        await timers.advanceAsync(Math.min(leftMs, MINUTE_MS));
        while (timers.pending() === 0) await new Promise((resolve) => setTimeout(resolve, 2));
      }
    },
    keysOnDisk(): string[] {
      if (!existsSync(path)) return [];
      const text = Buffer.from(readFileSync(path, 'utf8').slice('sealed'.length), 'base64').toString();
      const { services: stored } = JSON.parse(text) as {
        services: Array<{ id: string; origins: Array<{ e: string[][] }> }>;
      };
      return stored.flatMap(({ id, origins }) => [id, ...origins.flatMap(({ e }) => e.map(([key]) => key!))]);
    },
  };
}

const token: StorageEntries = [['token', 'secret']];
const putAsleep = ({ store }: ReturnType<typeof start>, id: string, at = NOW) => {
  store.putOrigin(id, ORIGIN, token, 11, at);
  store.setUrl(id, `${HOME}chat`, HOME, at);
};

test('brings sleeping and waking pages across a restart', async () => {
  const first = start();
  putAsleep(first, MAIL);
  first.show(CHAT, token);
  const exit = first.snapshots.flushForExit();
  first.awake.clear(); // the views close while the last capture runs
  await Promise.all([exit, first.snapshots.flushForExit()]);
  first.snapshots.dispose();
  assert.doesNotMatch(readFileSync(first.path, 'utf8'), /secret|a\.example/);

  const { store, events } = start({ folder: first.root, startAt: NOW + DAY_MS });
  for (const id of [CHAT, MAIL]) {
    assert.deepEqual(store.takeOriginEntry(id, ORIGIN), { entries: token, at: NOW });
    assert.deepEqual(store.takeUrlEntry(id, HOME), { url: `${HOME}chat`, at: NOW });
  }
  assert.deepEqual(events, []);
});

test('what a service brought from another computer is on the disk at once, or it is said that it is not', () => {
  const { snapshots, state, keysOnDisk } = start();
  const arrived = (id: string) => ({
    id,
    url: null,
    origins: [{ origin: ORIGIN, at: NOW, entries: token, chars: 11 }],
  });
  assert.equal(snapshots.adopt(arrived(CHAT)), true);
  assert.deepEqual(keysOnDisk(), [CHAT, 'token']);
  state.canSeal = false;
  assert.equal(snapshots.adopt(arrived(MAIL)), false);
  assert.equal(start({ isSecure: false }).snapshots.adopt(arrived(CHAT)), true); // nothing is kept there
});

test('keeps nothing where secrets cannot be sealed, not even an older file', async () => {
  const first = start();
  putAsleep(first, CHAT);
  first.snapshots.writeNow();
  const second = start({ folder: first.root, isSecure: false });
  assert.deepEqual([second.keysOnDisk(), second.events], [[], ['null insecure_store']]);
  putAsleep(second, CHAT);
  await second.snapshots.flushForExit();
  assert.equal(existsSync(second.path), false);
});

test('leaves out what is too old or no longer wanted, and takes it off the disk', () => {
  const first = start();
  putAsleep(first, CHAT, NOW);
  putAsleep(first, MAIL, NOW + 1);
  first.snapshots.writeNow();
  const later = start({ folder: first.root, startAt: NOW + 14 * DAY_MS + 1 });
  assert.deepEqual([later.store.has(CHAT), later.store.has(MAIL)], [false, true]);
  assert.deepEqual([later.events, later.keysOnDisk()], [[`${CHAT} expired`], [MAIL, 'token']]);

  const without = start({ folder: first.root, services: [CHAT] });
  assert.deepEqual([without.store.has(MAIL), without.keysOnDisk()], [false, []]);
});

test('deletes a file that it cannot read', () => {
  for (const [bytes, reason] of [
    ['{"v":1}', 'decrypt_failed'],
    [`sealed${Buffer.from('{"v":1}').toString('base64')}`, 'corrupt'],
  ] as const) {
    const folder = mkdtempSync(join(tmpdir(), 'snapshots-'));
    folders.push(folder);
    writeFileSync(join(folder, 'session-snapshots.bin'), bytes);
    writeFileSync(join(folder, 'session-snapshots.bin.tmp-1-a'), 'unfinished');
    assert.deepEqual(start({ folder }).events, [`null ${reason}`]);
    assert.deepEqual(readdirSync(folder), []);
  }
});

test('a service that a damaged list does not name keeps its session until the list is whole again', () => {
  const first = start();
  putAsleep(first, CHAT);
  putAsleep(first, MAIL);
  first.snapshots.writeNow();
  const damaged = start({ folder: first.root, services: [CHAT], isRegistryWhole: false });
  damaged.snapshots.writeNow();
  assert.deepEqual([damaged.store.has(MAIL), damaged.keysOnDisk()], [false, [MAIL, 'token', CHAT, 'token']]);
  assert.ok(start({ folder: first.root }).store.has(MAIL));
});

test('writes additions at leisure and removals at the next look', async () => {
  const { show, pass, keysOnDisk } = start();
  show(CHAT, token);
  await pass(MINUTE_MS);
  assert.deepEqual(keysOnDisk(), [CHAT, 'token']);
  const large: StorageEntries = [...token, ['draft', 'x'.repeat(1_000_000)]];
  show(CHAT, large);
  await pass(2 * MINUTE_MS);
  assert.deepEqual(keysOnDisk(), [CHAT, 'token']);
  await pass(8 * MINUTE_MS);
  assert.deepEqual(keysOnDisk(), [CHAT, 'token', 'draft']);
  show(CHAT, [['draft', 'y']]);
  await pass(2 * MINUTE_MS);
  assert.deepEqual(keysOnDisk(), [CHAT, 'draft']);
});

test('a sign-in that has brought the pages nothing new writes nothing', async () => {
  const { snapshots, show, path } = start();
  show(CHAT, token);
  await snapshots.persistNews();
  const before = statSync(path).ino; // each write makes another file
  await snapshots.persistNews();
  assert.equal(statSync(path).ino, before);
  show(CHAT, [['token', 'newer']]);
  await snapshots.persistNews();
  assert.notEqual(statSync(path).ino, before);
});

test('a sign-out is final, also for a capture that has begun before it', async () => {
  const run = start();
  const { snapshots, events, show, keysOnDisk } = run;
  putAsleep(run, CHAT);
  show(MAIL, token);
  await snapshots.persistNow();
  assert.deepEqual(keysOnDisk(), [MAIL, 'token', CHAT, 'token']);
  const capture = snapshots.persistNow();
  snapshots.invalidate(CHAT);
  snapshots.invalidate(MAIL);
  await capture;
  assert.deepEqual(keysOnDisk(), []);
  snapshots.invalidate(CHAT);
  assert.deepEqual(events, [`${CHAT} logout`, `${MAIL} logout`]);
});

test('deletes the older file when it cannot write what a sign-out left', async () => {
  const run = start();
  const { snapshots, state, events, keysOnDisk, path } = run;
  putAsleep(run, CHAT);
  snapshots.writeNow();
  state.canSeal = false;
  putAsleep(run, MAIL);
  snapshots.writeNow(); // only adds, so the older file still tells the truth
  assert.deepEqual(keysOnDisk(), [CHAT, 'token']);
  snapshots.forget(CHAT);
  assert.equal(existsSync(path), false);

  state.canSeal = true;
  const obstacle = temporaryPath(path);
  mkdirSync(obstacle);
  snapshots.writeNow();
  rmSync(obstacle, { recursive: true });
  snapshots.writeNow();
  assert.deepEqual(keysOnDisk(), [MAIL, 'token']);
  assert.deepEqual(events, ['null encrypt_failed', 'null write_failed']);
});

test('a start that cannot write deletes a file that holds what is no longer wanted', () => {
  const first = start();
  putAsleep(first, CHAT);
  putAsleep(first, MAIL);
  first.snapshots.writeNow();
  mkdirSync(temporaryPath(first.path)); // in the way of every write
  const second = start({ folder: first.root, services: [CHAT] });
  assert.ok(second.store.has(CHAT));
  assert.equal(existsSync(second.path), false);
});

test('a part that a page took back stays on disk, with its time, until the page is read again', async () => {
  const first = start();
  putAsleep(first, CHAT, NOW - DAY_MS);
  first.snapshots.writeNow();
  const { snapshots, store, keysOnDisk, show } = start({ folder: first.root });
  const { entries, at } = store.takeOriginEntry(CHAT, ORIGIN)!;
  show(CHAT, [], 7);
  snapshots.noteTaken(CHAT, 7, { origin: ORIGIN, entries, chars: 11, at });
  snapshots.writeNow();
  assert.deepEqual(keysOnDisk(), [CHAT, 'token']);
  await snapshots.tick();
  assert.deepEqual(keysOnDisk(), [CHAT]);
});

test('goes on after an exit that was called off', async () => {
  const { snapshots, show, pass, keysOnDisk } = start();
  await snapshots.flushForExit();
  snapshots.resumeAfterAbort();
  show(CHAT, token);
  await pass(2 * MINUTE_MS - 1);
  assert.deepEqual(keysOnDisk(), []);
  await pass(1);
  assert.deepEqual(keysOnDisk(), [CHAT, 'token']);
});

test('forgets everything when the local data is cleared', () => {
  const run = start();
  putAsleep(run, CHAT);
  run.snapshots.writeNow();
  run.snapshots.clear();
  assert.deepEqual([run.store.has(CHAT), existsSync(run.path)], [false, false]);
});

test('keeps within its limits by leaving out what is oldest', () => {
  const capture = (index: number, chars: number, at: number) => ({
    origin: `https://${String(index).padStart(2, '0')}.example`,
    at,
    entries: token,
    chars,
  });
  const session = (id: string, origins: PendingSession['origins']): PendingSession => ({ id, url: null, origins });
  const large = Array.from({ length: 9 }, (_, index) =>
    session(`s${index}`, [capture(0, 1_000_000, index), capture(1, 1_000_000, index), capture(2, 1, index)]),
  );
  const { services, chars } = packContent(large);
  assert.deepEqual([services.map(({ id }) => id).join(), chars], ['s1,s2,s3,s4,s5,s6,s7,s8', 16_000_000]);
  const many = session(
    'many',
    Array.from({ length: 70 }, (_, index) => capture(index, 1, 0)),
  );
  assert.equal(packContent([many]).services[0]!.origins.length, 64);
});

test('decides when a look at the pages is worth a write', () => {
  const changed: WriteFacts = { isChanged: true, isLacking: false, chars: 10, sinceWriteMs: 0 };
  const cases: Array<[Partial<WriteFacts>, boolean]> = [
    [{ sinceWriteMs: MINUTE_MS - 1 }, false],
    [{ sinceWriteMs: MINUTE_MS }, true],
    [{ sinceWriteMs: -1 }, true],
    [{ isLacking: true }, true],
    [{ chars: 1_000_000, sinceWriteMs: 10 * MINUTE_MS - 1 }, false],
    [{ isChanged: false, sinceWriteMs: 6 * 60 * MINUTE_MS - 1 }, false],
    [{ isChanged: false, sinceWriteMs: 6 * 60 * MINUTE_MS }, true],
  ];
  for (const [facts, isWritten] of cases) assert.equal(decideWrite({ ...changed, ...facts }), isWritten);
});
