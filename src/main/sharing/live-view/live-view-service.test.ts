/*
 * Drives live view through its public methods, from switching it on to wiping its local data. Each
 * test starts its own fixture, changes the surroundings with `change` and `settings`, and reads
 * back answers, status, notices or the files written. Time stands under the test's control through
 * `timers` and `pass`, so locks of minutes and delayed answers need no real waiting. Within a test
 * the order of steps matters, since later expectations build on the PINs, failures and permissions
 * left by earlier ones.
 */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { liveViewPinProblem } from '../../../shared/sharing/live-view-pin-rule';
import {
  BANK,
  CHAT,
  LOCK_SECRET,
  MAIL,
  PIN,
  startTestLiveView,
  WRONG_PIN,
} from '../../../testing/fixtures/test-live-view';
import { testService } from '../../../testing/fixtures/test-views';
import { NO_GATES } from '../../services/views/gates/gate-sources';
import { durationText } from './notices/notice-texts';

const NEW_PIN = '731905';
const OK = { ok: true };
/**
 * Compares these two fields only; a refusal may carry more.
 */
const refused = (reason: string) => expect.objectContaining({ ok: false, reason });

// A run is weak also where it wraps around: 789012 rises past 9 to 0, and 210987 falls past 0 to
// 9. Repeated pairs as in 112233 pass.
test.each([
  ['777777', 'weak'],
  ['789012', 'weak'],
  ['210987', 'weak'],
  ['20481', 'format'],
  ['112233', null],
])('the PIN %s has the problem %s', (pin, problem) => expect(liveViewPinProblem(pin)).toBe(problem));

test('the first switching on takes a PIN, and allows all services that have no lock', async () => {
  const { liveView, settings, change, world, userData } = startTestLiveView({ hasPin: false });
  settings.update({ webControl: { enabled: false }, lock: { services: [BANK] } });
  change({ phase: 'signed_out' });
  // Web control is off as well at this point, so this also shows that signing in is asked about
  // first. The following lines remove one obstacle after the other.
  expect(await liveView.setEnabled(true, { pin: PIN })).toEqual(refused('not_signed_in'));
  change({ phase: 'signed_in', hasAppLock: true });
  expect(await liveView.setEnabled(true, { pin: PIN })).toEqual(refused('web_control_disabled'));
  settings.update({ webControl: { enabled: true } });
  expect(await liveView.setEnabled(true)).toEqual(refused('pin_required'));
  expect(await liveView.setEnabled(true, { pin: '123456' })).toEqual(refused('pin_weak'));
  // An app lock is set, yet the first switching on needs no lock secret; the test with ten wrong
  // guesses shows when it does.
  expect(await liveView.setEnabled(true, { pin: PIN })).toEqual(OK);
  expect(readFileSync(join(userData, 'liveview.json'), 'utf8')).not.toContain(PIN);

  change({ services: [...world.services, testService('new-000004')] });
  await liveView.setEnabled(true, { pin: NEW_PIN });
  // Switching on again with another PIN does not replace the one already set.
  expect(await liveView.teamOwnerPin.matches(PIN)).toBe(true);
  expect(liveView.inventory().permissions).toEqual({ [CHAT]: 'control', [MAIL]: 'control', 'new-000004': 'control' });
  await liveView.setServicePermission(MAIL, 'view');
  // Of the three allowed services MAIL is at "view" already, so two change. BANK has a lock and is
  // not among them.
  expect(await liveView.setAllPermissions('view')).toEqual({ changed: 2 });
  change({ gates: { ...NO_GATES, serviceLocked: () => true } });
  await expect(liveView.setServicePermission(BANK, 'view')).rejects.toMatchObject({ code: 'locked' });
});

test('guesses sent side by side lock after five; after ten it takes a new PIN and the lock secret', async () => {
  const { liveView, timers, change, userData } = startTestLiveView();
  const locks: unknown[] = [];
  liveView.onChange(({ pinLockedUntil }) => locks.push(pinLockedUntil !== null));
  // All guesses start before the first has been answered, so none may slip past the count.
  const guess = (pins: string[]) => Promise.all(pins.map((pin) => liveView.changePin(pin, NEW_PIN)));
  // Four are wrong, the fifth sets the lock, and the sixth is refused although its PIN is right.
  expect(await guess([...Array(5).fill(WRONG_PIN), PIN])).toEqual([
    ...Array(4).fill(refused('pin_wrong')),
    refused('pin_locked'),
    refused('pin_locked'),
  ]);
  // The sixth, refused by the lock, was not written down as a failure.
  expect(JSON.parse(readFileSync(join(userData, 'liveview.json'), 'utf8')).failures).toHaveLength(5);
  timers.advance(15 * 60_000 + 50);
  // The listener saw one change to locked and one back; the second came from the timer alone, with
  // no call in between.
  expect(locks).toEqual([true, false]);

  // Failures outlast the first lock: 5 and 5 make ten, which switches live view off.
  await guess(Array(5).fill(WRONG_PIN));
  expect(liveView.status()).toMatchObject({ enabled: false, disabledReason: 'pin_abuse' });
  change({ hasAppLock: true });
  expect(await liveView.setEnabled(true)).toEqual(refused('pin_required'));
  // The new PIN alone is not enough once an app lock exists. With the secret, the same PIN is
  // accepted and the lock on guessing is gone too.
  expect(await liveView.setEnabled(true, { pin: NEW_PIN })).toEqual(refused('lock_secret_required'));
  expect(await liveView.setEnabled(true, { pin: NEW_PIN, lockSecret: LOCK_SECRET })).toEqual(OK);
  expect(liveView.status()).toMatchObject({ enabled: true, disabledReason: null, pinLockedUntil: null });
});

test("with an app lock, its secret is the way to a forgotten PIN and to watching while it's locked", async () => {
  const { liveView, change } = startTestLiveView();
  change({ hasAppLock: true });
  expect(await liveView.resetPin(NEW_PIN, 'guess')).toEqual(refused('lock_secret_wrong'));
  // The two options stand or fall together: `compat` is not applied either, as the next line
  // shows.
  expect(await liveView.setOptions({ allowWhileLocked: true, compat: true })).toEqual(refused('lock_secret_required'));
  expect(liveView.status()).toMatchObject({ allowWhileLocked: false, compat: false });
  expect(await liveView.setOptions({ allowWhileLocked: true }, LOCK_SECRET)).toEqual(OK);
  expect(await liveView.resetPin(NEW_PIN, LOCK_SECRET)).toEqual(OK);
  expect(await liveView.teamOwnerPin.prove(NEW_PIN)).toEqual(OK);
});

test('a wrong proof for team access is answered after its delay, and the next has to wait', async () => {
  const { liveView, timers } = startTestLiveView();
  const answers: unknown[] = [];
  const waiting = timers.pending();
  const proofs = [WRONG_PIN, PIN].map((pin) => liveView.teamOwnerPin.prove(pin).then((answer) => answers.push(answer)));
  // Polls in real time until the delay of the wrong proof is set. Advancing the test's clock
  // earlier would miss that timer.
  await vi.waitUntil(() => timers.pending() > waiting, { timeout: 10_000 });
  // The right PIN, sent second, has no answer yet either: it waits behind the wrong one.
  expect(answers).toEqual([]);
  timers.advance(1_000);
  await Promise.all(proofs);
  expect(answers).toEqual([refused('owner_pin_wrong'), OK]);
});

test('a session leaves two notices and an entry; behind the privacy screen the notice says nothing', async () => {
  const { watch, seen, liveView, change } = startTestLiveView({ platform: 'win32' });
  const { fromEncoder, pass } = await watch();
  const stats = {
    codec: 'vp9',
    path: 'relay',
    relayProto: 'udp',
    rttMs: 1,
    limitation: 'none',
    frameWidth: 1_280,
    frameHeight: 720,
  };
  fromEncoder('stats', { ...stats, fps: 10, kbps: 100 });
  // The averages are (10 + 15) / 2 = 12.5 frames and (100 + 300) / 2 = 200 kbps. The largest width
  // stays 1,280 although the picture has shrunk.
  fromEncoder('stats', { ...stats, fps: 15, kbps: 300, frameWidth: 640 });
  await pass(59_600);
  await liveView.stopSession();
  expect(liveView.history()).toMatchObject([
    { account: CHAT, avgFps: 12.5, avgKbps: 200, maxCapture: { w: 1_280 }, pair: 'relay' },
  ]);
  // Set before the second session begins, so its notice is the neutral one, with no name, no place
  // and no button.
  change({ gates: { ...NO_GATES, privacyActive: () => true } });
  await watch();
  expect(seen.notices.map(({ body, actions }) => [body, actions])).toEqual([
    [`${CHAT} is being viewed from Firefox · Linux · Germany. Not you? End it.`, ['End']],
    ['1 min · ended on this PC', undefined],
    ['You have a new notification.', undefined],
  ]);
  // Minutes are cut off, not rounded: 3,599 s are still 59 min. 7,500 s are 125 min, so 2 h 5 min.
  expect([59_400, 3_599_000, 7_500_000].map((ms) => durationText('en', ms))).toEqual(['59s', '59 min', '2 h 5 min']);
});

test('a damaged history keeps its sound entries, the newest hundred; a wipe takes them and leaves the PIN', async () => {
  const at = new Date().toISOString();
  // A function, so that each entry gets an id of its own and the order can be checked by ids.
  const entry = () => ({
    sid: randomUUID(),
    account: CHAT,
    serviceType: 'slack',
    mode: 'view',
    viewer: { uaFamily: null, os: null, country: null },
    startedAt: at,
    endedAt: at,
    reason: 'idle',
    path: null,
    relayProto: null,
    codec: null,
  });
  const entries = Array.from({ length: 100 }, entry);
  const { liveView, announce } = startTestLiveView({
    files: { 'liveview-history.json': { v: 1, entries: [{ sid: 1 }, ...entries] } },
  });
  const { sid } = await announce();
  await liveView.stopSession();
  // The new session stands first and pushes out the last of the hundred, so 99 old ones remain.
  expect(liveView.history().map((one) => one.sid)).toEqual([sid, ...entries.slice(0, 99).map((one) => one.sid)]);
  await liveView.clearLocalData();
  expect([liveView.history(), liveView.status().pinSet]).toEqual([[], true]);
});
