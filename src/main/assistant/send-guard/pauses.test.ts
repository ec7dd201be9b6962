import { expect, test } from 'vitest';
import { prepareConsentedGuard, TG, WA } from '../../../testing/fixtures/test-send-guard';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

test("a restriction takes over the user's pause, is told once, and no user pause shortens it", async () => {
  const rig = await prepareConsentedGuard();
  rig.setPolicy({ restriction_pause_h: 48 });
  await rig.guard.pause(WA);
  const pausedUntil = new Date(rig.now() + 48 * HOUR).toISOString();
  rig.setPolicy({ restriction_pause_h: 1 });
  rig.guard.reportRestriction(WA, 'banner');
  rig.guard.reportRestriction(WA, 'banner');
  await rig.guard.pause(WA);
  await rig.restart();
  expect(rig.instance()).toMatchObject({ pausedUntil, pauseReason: 'restricted' });
  expect(rig.notices).toHaveLength(1);
});

test('the end of a pause is announced', async () => {
  const rig = await prepareConsentedGuard();
  rig.timers.advance(MINUTE);
  await rig.guard.pause(WA);
  rig.timers.advance(24 * HOUR - 1);
  const told: unknown[] = [];
  rig.guard.onChange(() => told.push(rig.instance().pausedUntil));
  rig.timers.advance(51);
  expect(told).toEqual([null]);
});

test.each([
  [10 * MINUTE, 'restricted'],
  [11 * MINUTE, null],
])('signed out %d ms after a send: %s', async (afterMs, reason) => {
  const rig = await prepareConsentedGuard();
  await rig.send();
  rig.timers.advance(afterMs);
  rig.signIn(false);
  expect(rig.instance().pauseReason).toBe(reason);
});

test('three numbers in a row without a chat are a sign of restriction', async () => {
  const rig = await prepareConsentedGuard();
  const ticket = await rig.ticket();
  const miss = ticket.exec.newContactMissing;
  miss();
  miss();
  ticket.commit({ chatRef: '628120001111', text: 'Hi', newContact: true });
  miss();
  miss();
  expect(rig.instance().pauseReason).toBeNull();
  miss();
  expect(rig.instance().pauseReason).toBe('restricted');
});

test('the user hears when a pause cannot be set or kept', async () => {
  const rig = await prepareConsentedGuard();
  await expect(rig.guard.pause(TG)).rejects.toMatchObject({ code: 'invalid_argument' });
  rig.world.isWritable = false;
  await expect(rig.guard.pause(WA)).rejects.toMatchObject({ code: 'storage_failed' });
  expect(await rig.send()).toBe('pause');
});
