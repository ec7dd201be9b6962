/*
 * Drives the session forensics through a real store in a temporary folder, with timers that move
 * only when a test advances them. `setup` builds the pair and returns helpers that feed in cookie
 * changes and read back what was recorded. Most expectations depend on how far the timers have
 * moved, because a removal is confirmed only after its waiting time has run out. A restart is
 * played by a second `setup` on the folder of the first, which sees only what was flushed before.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import type { CookieCause } from '../../../host/api';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../base/logging/logger';
import { createSessionForensics } from './session-forensics';
import { openForensicsStore } from './session-log';

const CHAT = 'telegram-00000a';
const MAIL = 'gmail-00000b';
/**
 * A whole multiple of 60,000, so every test starts at the beginning of a minute, which matters to
 * the limit on removal events per minute.
 */
const NOW = 1_770_000_000_000;

const folders: string[] = [];
// Taking the folders out of the list while deleting them keeps a later test from deleting them
// again.
afterEach(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
});

/**
 * Without `folder` a new one is made and noted for deletion. A folder passed in belongs to an
 * earlier `setup`, which has noted it already. `file` is written before the store opens, so that
 * the store finds it as the history of an earlier run.
 */
function setup({ folder, file }: { folder?: string; file?: object } = {}) {
  const root = folder ?? mkdtempSync(join(tmpdir(), 'forensics-'));
  if (!folder) folders.push(root);
  const path = join(root, 'session-forensics.json');
  if (file) writeFileSync(path, JSON.stringify(file));
  const timers = createManualTimers();
  const loggedOut: string[] = [];
  const forensics = createSessionForensics({
    store: openForensicsStore({ path, log: nullLogger, timers }),
    log: nullLogger,
    onSiteLogout: (id) => void loggedOut.push(id),
    timers,
    // Wall clock and timers advance together, so windows measured by either clock agree with
    // `timers.advance`.
    now: () => NOW + timers.monotonicMs(),
  });
  // Reports one change of a cookie that differs between calls only in its name. Any cause that
  // does not start with `inserted` is passed on as a removal, `overwrite` included.
  function change(name: string, cause: CookieCause, id = CHAT, toldWithinMs = 0) {
    const cookie = {
      name,
      value: 'secret-value',
      domain: 'a.example',
      hostOnly: true,
      path: '/',
      secure: true,
      httpOnly: true,
      session: true,
      sameSite: 'lax' as const,
    };
    forensics.cookieChanged(id, cookie, cause, !cause.startsWith('inserted'), toldWithinMs);
  }
  return {
    forensics,
    timers,
    loggedOut,
    change,
    root,
    path,
    kinds: (id = CHAT) => forensics.infoFor(id).events.map(({ kind }) => kind),
    counters: (id = CHAT) => forensics.infoFor(id).counters,
  };
}

test('a cookie that comes back was replaced; one that stays away was removed', () => {
  const { change, timers, counters, kinds, loggedOut } = setup();
  // The removal waits 2,000 ms and the cookie is back after 1,500, which makes one rotation. The
  // overwrite below counts as the second without any wait.
  change('sid', 'explicit');
  timers.advance(1_500);
  change('sid', 'inserted');
  change('sid', 'overwrite');
  change('theme', 'explicit'); // says nothing about a sign-in
  timers.advance(10_000);
  assert.deepEqual([counters()?.rotated, counters()?.removed, kinds()], [2, {}, []]);

  // Both removals are confirmed in the order they came. The first adds a suspicion and the `csrf`
  // one does not, hence three events. Neither reports a site logout: `expired` is not a cause that
  // does, and `csrf` ends before that step.
  change('sid', 'expired');
  change('csrf', 'explicit');
  timers.advance(2_000);
  assert.deepEqual(counters()?.removed, { expired: 1, explicit: 1 });
  assert.deepEqual(kinds(), ['cookie_removed', 'logout_suspected', 'cookie_removed']);
  assert.deepEqual(loggedOut, []);

  // The suspicion above is only 2 seconds old, so no second one is counted, yet the logout
  // callback still runs.
  change('auth', 'explicit');
  timers.advance(2_000);
  assert.deepEqual([counters()?.suspected, loggedOut], [1, [CHAT]]); // one suspicion a minute
});

test('a renewed sign-in whose return is told late is no sign-out', () => {
  const { change, timers, counters, loggedOut } = setup();
  // The wait is 2,000 + 2,000 = 4,000 ms, so a return told after 3,900 ms still counts as a
  // rotation. Without the extra time this cause would have been reported as a site logout.
  change('sid', 'expired-overwrite', CHAT, 2_000);
  timers.advance(3_900);
  change('sid', 'inserted', CHAT, 2_000);
  timers.advance(10_000);
  assert.deepEqual([counters()?.rotated, counters()?.removed, loggedOut], [1, {}, []]);
});

test('ignores what the application itself writes and clears', () => {
  const { forensics, change, timers, counters, kinds } = setup();
  // The key has to match what `cookieKey` makes of the cookie in `change`: here domain, path and
  // name.
  forensics.noteSelfWrite(CHAT, 'a.example|/|sid');
  change('sid', 'overwrite');
  change('sid', 'inserted');
  // Null rather than zeros: nothing at all has been counted for this service.
  assert.equal(counters(), null);
  change('sid', 'explicit'); // the site signs out right after
  timers.advance(2_000);
  assert.deepEqual(counters()?.removed, { explicit: 1 });

  forensics.storageClearing(MAIL, 'user');
  change('sid', 'explicit', MAIL);
  // One millisecond past the quiet time of 15,000 ms. The removal reported during it was dropped,
  // not postponed, so it does not turn up now.
  timers.advance(15_001);
  assert.deepEqual(kinds(MAIL), ['storage_cleared']);
  change('sid', 'explicit', MAIL);
  timers.advance(2_000);
  assert.deepEqual(counters(MAIL)?.removed, { explicit: 1 });
});

test('one busy service cannot fill the history', () => {
  const { forensics, change, timers, counters, path } = setup();
  forensics.record({ kind: 'app_start', svc: null, clean: true });
  // All 25 are confirmed at the same moment and so in the same minute: 20 become events, while the
  // counter takes all 25.
  for (let index = 0; index < 25; index++) change(`sid${index}`, 'expired');
  timers.advance(2_000);
  forensics.record({ kind: 'sleep_held', svc: CHAT, reason: 'store_full' });
  timers.advance(10 * 60_000);
  // Ten minutes after the first, well within the hour in which a further `sleep_held` is counted
  // but not added as an event.
  forensics.record({ kind: 'sleep_held', svc: CHAT, reason: 'store_full' });
  // These go straight to the history, whose own limit for one service leaves 120 of them. The
  // start of the application, which belongs to no service, must survive.
  for (let index = 0; index < 150; index++) forensics.record({ kind: 'sleep', svc: MAIL, reason: 'idle' });
  forensics.flush();

  const { events } = JSON.parse(readFileSync(path, 'utf8')) as { events: Array<{ kind: string; svc: string | null }> };
  const count = (kind: string) => events.filter((event) => event.kind === kind).length;
  assert.deepEqual([count('app_start'), count('cookie_removed'), count('sleep_held'), count('sleep')], [1, 20, 1, 120]);
  assert.deepEqual([counters()?.removed, counters()?.sleepHeld], [{ expired: 25 }, 2]);
});

test('tells after a restart whether the last run ended in order, and what happened to a service', () => {
  const first = setup();
  // An empty history counts as a clean end, so a first start raises no alarm.
  assert.equal(first.forensics.previousRunClean(), true);
  first.forensics.record({ kind: 'app_start', svc: null, clean: true });
  first.change('sid', 'explicit');
  first.timers.advance(2_000);
  // Flushed but without an `app_exit`, as after a crash: the last of the two kinds on disk is then
  // `app_start`.
  first.forensics.flush();

  const second = setup({ folder: first.root });
  assert.equal(second.forensics.previousRunClean(), false);
  assert.deepEqual(second.kinds(), ['cookie_removed', 'logout_suspected']);
  assert.deepEqual(
    second.forensics.summaryByType((id) => (id === CHAT ? 'telegram' : null)),
    {
      telegram: { services: 1, removed: { explicit: 1 }, rotated: 0, persisted: 0, suspected: 1, sleepHeld: 0 },
    },
  );
  second.forensics.record({ kind: 'app_exit', svc: null, clean: true });
  second.forensics.dispose();
  assert.equal(setup({ folder: first.root }).forensics.previousRunClean(), true);
});

test('holds neither names nor values, and forgets the link to old names when cleared', () => {
  const { forensics, change, timers, path } = setup();
  const removeAndRead = () => {
    change('my-sid', 'explicit');
    timers.advance(2_000);
    forensics.flush();
    const text = readFileSync(path, 'utf8');
    assert.doesNotMatch(text, /my-sid|secret-value|a\.example/);
    // The removal is the first event in the file both times, because the file is gone after
    // `clear`. The suspicion that follows it carries no hash.
    return JSON.parse(text).events[0].h as string;
  };
  const hash = removeAndRead();
  assert.match(hash, /^[0-9a-f]{8}$/);
  forensics.clear();
  assert.equal(existsSync(path), false);
  assert.notEqual(removeAndRead(), hash);
});

test('an event that the file would refuse does not keep the others out of it', () => {
  const { forensics, kinds } = setup();
  // Capitals, spaces and the exclamation mark fall outside the pattern for `reason`, so this event
  // alone is refused.
  forensics.record({ kind: 'sleep', svc: CHAT, reason: 'Not a code!' });
  forensics.record({ kind: 'sleep', svc: CHAT, reason: 'idle' });
  assert.deepEqual(kinds(), ['sleep']);
});

test('saves what is valid in a damaged history', () => {
  const event = { at: 1, kind: 'logged_in', svc: CHAT };
  // The salt fails for its capitals and the second event for its extra key. The valid event and
  // the counter of the chat service must come through, and a copy of the damaged file must remain
  // beside it.
  const file = {
    salt: 'ABCD',
    events: [event, { ...event, cookie: 'sid' }],
    counters: { [CHAT]: { rotated: 3 }, x: {} },
  };
  const { kinds, counters, root } = setup({ file });
  assert.deepEqual([kinds(), counters()?.rotated], [['logged_in'], 3]);
  assert.ok(readdirSync(root).some((name) => name.includes('.corrupt-')));
});
