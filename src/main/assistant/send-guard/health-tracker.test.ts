/*
 * Feeds runs into a fresh tracker, all at the same time, and checks the health that results and
 * when it lapses.
 */
import { expect, test } from 'vitest';
import { createHealthTracker } from './health-tracker';

const HOUR = 3_600_000;

test.each([
  [['timeout', 'failed'], 'ok'],
  [['timeout', 'chat_not_found', 'failed', 'failed'], 'failing'],
  [['failed', 'failed', 'failed', 'ok'], 'ok'],
  [['degraded', 'ok'], 'degraded'],
])('%j is %s, for an hour', (runs, health) => {
  const tracker = createHealthTracker();
  for (const code of runs) {
    const degraded = code === 'degraded';
    tracker.record('a', { serviceType: 'whatsapp', ok: degraded || code === 'ok', code, diag: { degraded } }, HOUR);
  }
  // The end itself no longer counts: a run at one hour still shows at two hours less 1 ms, but not
  // at two hours.
  expect([tracker.health('a', 2 * HOUR - 1), tracker.health('a', 2 * HOUR)]).toEqual([health, 'ok']);
  expect(tracker.nextExpiry(HOUR)).toBe(health === 'ok' ? null : 2 * HOUR);
});
