import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../../base/logging/logger';
import type { UpdateMemoryRecord } from '../memory/update-memory';
import { createAnnouncements } from './announcements';
import { type CheckOutcome, createCheckScheduler } from './check-scheduler';

const MINUTE_MS = 60_000;

/** `random` is in the middle, so that nothing is spread. */
function setup(outcome: CheckOutcome = 'ok', isAutomatic = true) {
  const timers = createManualTimers(1_000_000);
  const world = { outcome, isAutomatic, random: 0.5, sleptMs: 0 };
  const checks: string[] = [];
  const skips: string[] = [];
  const startMs = timers.monotonicMs();
  const scheduler = createCheckScheduler({
    now: () => timers.monotonicMs() + world.sleptMs,
    timers,
    random: () => world.random,
    isAutomatic: () => world.isAutomatic,
    async check(reason) {
      checks.push(`${reason} ${(timers.monotonicMs() - startMs) / MINUTE_MS}`);
      return world.outcome;
    },
    onSkipped: (reason, cause) => skips.push(`${reason} ${cause}`),
  });
  scheduler.start();
  const pass = (minutes: number) => timers.advanceAsync(minutes * MINUTE_MS);
  return { scheduler, world, checks, skips, pass };
}

test('it asks half a minute after the start, then hourly, counted from the latest check', async () => {
  const { scheduler, checks, pass } = setup();
  await pass(20);
  await scheduler.runNow('manual');
  await pass(61);
  assert.deepEqual(checks, ['start 0.5', 'manual 20', 'interval 80']);
});

test('failures are tried again after 5, 15, 30 and 60 minutes, until one check works', async () => {
  const { world, checks, pass } = setup('failed');
  await pass(0.5 + 5 + 15 + 30 + 60 + 60);
  assert.deepEqual(checks.slice(1), ['retry 5.5', 'retry 20.5', 'retry 50.5', 'retry 110.5', 'retry 170.5']);
  world.outcome = 'ok';
  await pass(120);
  assert.deepEqual(checks.slice(6), ['retry 230.5', 'interval 290.5']);
});

test('a person’s return asks too, but neither before the first check, nor too soon, nor all day long', async () => {
  const { scheduler, checks, skips, pass } = setup();
  scheduler.noteReturn('focus');
  await pass(10);
  scheduler.noteReturn('focus');
  for (let times = 0; times < 15; times++) {
    await pass(31);
    scheduler.noteReturn('focus');
  }
  assert.equal(checks.filter((check) => check.startsWith('focus')).length, 14);
  assert.deepEqual(skips, ['focus before_first', 'focus min_gap', 'focus daily_budget']);
});

test('a computer that wakes from a long sleep asks at once', async () => {
  const { scheduler, world, pass } = setup();
  await pass(5);
  assert.equal(scheduler.noteReturn('wake'), false);
  world.sleptMs = 480 * MINUTE_MS;
  assert.equal(scheduler.noteReturn('wake'), true);
});

test('an announced check waits its part of the time, once, also with automatic updates off', async () => {
  const { scheduler, checks, skips, pass } = setup('ok', false);
  assert.ok(scheduler.noteAnnouncement(10 * MINUTE_MS));
  assert.ok(!scheduler.noteAnnouncement(0));
  await pass(5);
  assert.ok(!scheduler.noteAnnouncement(0));
  await pass(600);
  assert.deepEqual(checks, ['announce 5']);
  assert.deepEqual(skips, ['announce already_pending', 'announce min_gap']);
});

test('switching automatic updates on begins them', async () => {
  const { scheduler, world, checks, pass } = setup('ok', false);
  await pass(60);
  world.isAutomatic = true;
  scheduler.reschedule();
  await pass(1);
  assert.deepEqual(checks, ['start 60.5']);
});

test('each announcement of a newer release is followed once', () => {
  let seen: UpdateMemoryRecord['seenAnnouncements'] = [];
  const asked: number[] = [];
  const refreshed: number[] = [];
  const handle = createAnnouncements({
    currentVersion: '0.5.6',
    memory: {
      get: () => ({ seenAnnouncements: seen }) as UpdateMemoryRecord,
      save: ({ seenAnnouncements = [] }) => void (seen = seenAnnouncements),
    },
    askForCheck: (spreadMs) => asked.push(spreadMs) > 0,
    refreshAccount: (maxDelayMs) => refreshed.push(maxDelayMs),
    now: () => 0,
    log: nullLogger,
  });
  const frame = { v: 1, type: 'update_available', version: '0.6.0', jitter_s: 60, refresh_me: false } as const;
  const id = (last: number) => `0a0b0c0d-0000-4000-8000-00000000000${last}`;
  handle({ ...frame, announce_id: id(1) });
  handle({ ...frame, announce_id: id(1).toUpperCase() });
  handle({ ...frame, announce_id: id(2), version: '0.5.6', refresh_me: true });
  assert.deepEqual([asked, refreshed], [[60_000], [60_000]]);
});
