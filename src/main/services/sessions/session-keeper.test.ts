/*
 * Drives the keeper against an in-memory host with manual timers, so that weeks pass without
 * waiting. The tests write cookies through `site`, let time, a direct `round` or `beforeExit` act
 * on them, and mostly read back through `lasting` how many days are left. `state` is read through
 * callbacks, so a test can change the person's wish or the store's verdict midway. Several tests
 * replace `session.cookies.list` to slip a change, a failure or a hang in between the keeper's
 * reading and its writing.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { CookieDetails } from '../../../host/api';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import type { CookieStoreVerdict } from './cookie-store-security';
import type { NewSessionEvent } from './session-events';
import { createSessionKeeper } from './session-keeper';

const CHAT = 'telegram-00000a';
const NOW = 1_770_000_000_000;
const DAY_MS = 24 * 60 * 60_000;
const URL = 'https://a.example/';

function setup() {
  const host = createMemoryHost();
  const session = host.session(`persist:svc-${CHAT}`);
  const timers = createManualTimers();
  const events: NewSessionEvent[] = [];
  const state = { keepSignedIn: true, verdict: { secure: true } as CookieStoreVerdict };
  const keeper = createSessionKeeper({
    log: nullLogger,
    forensics: {
      cookieChanged() {},
      noteSelfWrite() {},
      persisted(svc, n, withEvent) {
        if (withEvent) events.push({ kind: 'cookies_persisted', svc, n });
      },
      record: (event) => void events.push(event),
    },
    keepSignedIn: () => state.keepSignedIn,
    storeVerdict: () => state.verdict,
    serviceOrigin: () => 'https://a.example',
    timers,
    // Follows the manual timers, so the time of day and the timers move together; otherwise ends
    // computed from `now` would not shift as days are advanced.
    now: () => NOW + timers.monotonicMs(),
  });
  const site = (name: string, details: Partial<CookieDetails> = {}) =>
    session.cookies.set({ url: URL, name, value: 'x', secure: true, ...details });
  return {
    keeper,
    session,
    timers,
    events,
    state,
    site,
    /** Each cookie's name and how many days it lasts; null for a session cookie. */
    async lasting() {
      const cookies = await session.cookies.list();
      // `expirationDate` is in seconds, the clock in milliseconds. Rounding to days hides the few
      // seconds that pass after a write: an end set 14 days ahead three seconds ago still reads
      // 14.
      const nowMs = NOW + timers.monotonicMs();
      return Object.fromEntries(
        cookies.map(({ name, expirationDate }) => [
          name,
          expirationDate === undefined ? null : Math.round((expirationDate * 1_000 - nowMs) / DAY_MS),
        ]),
      );
    },
  };
}

test('lets session cookies last, and gives them back when keeping is switched off', async () => {
  const { keeper, session, timers, state, site, lasting } = setup();
  await site('own', { expirationDate: NOW / 1_000 + 30 * 24 * 60 * 60 });
  await site('old');
  keeper.attach(CHAT, session);
  await timers.advanceAsync(3_000);
  assert.deepEqual(await lasting(), { own: 30, old: 14 });
  await site('new');
  await timers.advanceAsync(3_000);
  assert.deepEqual(await lasting(), { own: 30, old: 14, new: 14 });

  state.keepSignedIn = false;
  keeper.keepChanged(CHAT);
  // Switching off does not wait for anything to settle; advancing by 0 only lets the started work
  // finish.
  await timers.advanceAsync(0);
  assert.deepEqual(await lasting(), { own: 30, old: null, new: null });

  state.keepSignedIn = true;
  keeper.keepChanged(CHAT);
  await timers.advanceAsync(0);
  state.verdict = { secure: false, reason: 'linux_basic_text' };
  assert.equal(keeper.persistence(CHAT), 'insecure_store');
  // This takes in a five-minute check. The person wants the cookies kept, but the store is no
  // longer secure, so they stay session cookies.
  await timers.advanceAsync(5 * 60_000);
  assert.deepEqual(await lasting(), { own: 30, old: null, new: null });
});

test('renews what it keeps for as long as the service is used', async () => {
  const { keeper, session, timers, site, lasting } = setup();
  await site('sid');
  keeper.attach(CHAT, session);
  // A lifetime of 14 days given only once would have run out long before day 40, so having 12 or
  // more left shows that the end was moved forward on the way.
  for (let day = 0; day < 40; day++) await timers.advanceAsync(DAY_MS);
  const { sid } = await lasting();
  assert.ok(sid! >= 12, `${sid}`);
});

test('waits for a cookie to settle, but not for ever', async () => {
  const { keeper, session, timers, site, lasting } = setup();
  keeper.attach(CHAT, session);
  // Each write comes one second after the last, too soon for the cookie to settle, and after 29
  // seconds it is still a session cookie.
  for (let second = 0; second < 29; second++) {
    await site('restless', { value: String(second) });
    await timers.advanceAsync(1_000);
    assert.deepEqual(await lasting(), { restless: null });
  }
  // Written at second 29 and kept at second 30, although it is only one second old: the waiting is
  // limited from the first change, not from the latest.
  await site('restless', { value: 'last' });
  await timers.advanceAsync(1_000);
  assert.deepEqual(await lasting(), { restless: 14 });
});

test('does not write over what the site changes in between', async () => {
  const { keeper, session, site } = setup();
  // Taken before the method is replaced, so that the replacement and the final check can still
  // reach the real one.
  const { list } = session.cookies;
  const ownEnd = NOW / 1_000 + 30 * 24 * 60 * 60;
  await site('value');
  await site('end');
  await site('gone');
  let isChanged = false;
  session.cookies.list = async (filter) => {
    const found = await list(filter);
    // Only a search that filters by `isSession` triggers the changes. The flag is set before the
    // writes, so they happen once even if the keeper lists again.
    if (filter?.isSession === undefined || isChanged) return found;
    isChanged = true;
    await site('value', { value: 'newer' });
    await site('end', { expirationDate: ownEnd });
    await session.cookies.remove(URL, 'gone');
    // The answer dates from before the three changes, so the keeper starts from a list that is
    // already outdated.
    return found;
  };
  keeper.attach(CHAT, session);
  assert.deepEqual(await keeper.round(CHAT, true), { persisted: 0, reverted: 0 });
  const cookies = await list();
  assert.deepEqual(
    cookies.map(({ name, value, expirationDate }) => [name, value, expirationDate]),
    [
      ['value', 'newer', undefined],
      ['end', 'x', ownEnd],
    ],
  );
});

test('does not take back a cookie that the site has made its own meanwhile', async () => {
  const { keeper, session, state, site, lasting } = setup();
  await site('sid');
  keeper.attach(CHAT, session);
  await keeper.round(CHAT, true);
  // The wish changes without `keepChanged`, so it is the direct round below that takes the 14 days
  // back.
  state.keepSignedIn = false;
  const { list } = session.cookies;
  session.cookies.list = async (filter) => {
    const found = await list(filter);
    // A search with `isSession: false` is how the keeper finds cookies to give back. The site's 30
    // days arrive just after that search, and must win over the end the keeper had set.
    if (filter?.isSession === false) await site('sid', { expirationDate: NOW / 1_000 + 30 * 24 * 60 * 60 });
    return found;
  };
  await keeper.round(CHAT);
  assert.deepEqual(await lasting(), { sid: 30 });
});

test('calls during a round share one more pass', async () => {
  const { keeper, session, site } = setup();
  await site('a');
  keeper.attach(CHAT, session);
  const { list } = session.cookies;
  let passes = 0;
  session.cookies.list = (filter) => {
    // A pass searches for session cookies once, so this counts the passes.
    if (filter?.isSession === true) passes++;
    return list(filter);
  };
  // The first call starts a pass; the other two arrive while it runs and together ask for one
  // more. All three promises answer with the totals of both passes, here `a` and `b`, thus 2.
  const rounds = [keeper.round(CHAT, true), keeper.round(CHAT), keeper.round(CHAT)];
  await site('b');
  assert.deepEqual(await Promise.all(rounds), Array(3).fill({ persisted: 2, reverted: 0 }));
  assert.equal(passes, 2);
});

test('writes nothing while the service’s data is being cleared', async () => {
  const { keeper, session, timers, site, lasting } = setup();
  keeper.attach(CHAT, session);
  keeper.suspend(CHAT, true);
  await site('sid');
  // Long enough for two of the five-minute checks, which must both leave the cookie alone.
  await timers.advanceAsync(10 * 60_000);
  assert.deepEqual(await lasting(), { sid: null });
  keeper.suspend(CHAT, false);
  // No cookie changes after the suspension ends, so a regular check has to pick up `sid`, at most
  // five minutes later.
  await timers.advanceAsync(5 * 60_000);
  assert.deepEqual(await lasting(), { sid: 14 });
});

test('before the exit it keeps the newest cookies too', async () => {
  const { keeper, session, site, lasting, events } = setup();
  keeper.attach(CHAT, session);
  await site('sid');
  // No time is advanced here, so the cookie has had no chance to settle and only the exit itself
  // can have kept it.
  await keeper.beforeExit();
  assert.deepEqual(await lasting(), { sid: 14 });
  assert.deepEqual(events, [{ kind: 'cookies_persisted', svc: CHAT, n: 1 }]);
});

test('before the exit it notes once which sign-ins will be lost, and waits only so long', async () => {
  const { keeper, session, site, events, state, timers } = setup();
  state.verdict = { secure: false, reason: 'linux_unknown_backend' };
  keeper.attach(CHAT, session);
  await site('sid');
  await site('theme');
  await Promise.all([keeper.beforeExit(), keeper.beforeExit()]); // when the quit begins, and again in its course
  // A list that never answers leaves the time limit as the only way out.
  session.cookies.list = () => new Promise(() => {});
  let isOver = false;
  // Not awaited, because the promise settles only once the clock is advanced below.
  void keeper.beforeExit().then(() => {
    isOver = true;
  });
  // One millisecond short of the default budget of 1500.
  await timers.advanceAsync(1_499);
  assert.equal(isOver, false);
  await timers.advanceAsync(1);
  assert.equal(isOver, true);
  const reason = 'linux_unknown_backend';
  // Two session cookies are lost, but `n` is 1: not every one counts as a sign-in. Three calls of
  // `beforeExit` leave a single event.
  assert.deepEqual(events, [{ kind: 'session_cookies_dropped', svc: CHAT, n: 1, reason }]);
});

test('a cookie store that fails or hangs does not end the keeping', async () => {
  const { keeper, session, site, timers, lasting } = setup();
  await site('sid');
  const { list } = session.cookies;
  // The first search is refused, the second never answers, and later ones reach the real store.
  const answers = [() => Promise.reject(new Error('busy')), () => new Promise<never>(() => {})];
  session.cookies.list = (filter) => (answers.shift() ?? (() => list(filter)))();
  keeper.attach(CHAT, session);
  await timers.advanceAsync(5 * 60_000 + 30_000); // fails, then hangs
  // If the hanging search still blocked the rounds, no check in this stretch could keep `sid`.
  await timers.advanceAsync(5 * 60_000);
  assert.deepEqual(await lasting(), { sid: 14 });
});
