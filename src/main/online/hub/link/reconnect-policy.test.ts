import { expect, test } from 'vitest';
import { nullLogger } from '../../../base/logging/logger';
import { DEFAULT_TIMING } from '../timing';
import { HubClock } from './hub-clock';
import { decide } from './reconnect-policy';
import type { SocketEnd } from './socket-end';
import { createSuppressions } from './suppressions';

const NOW = Date.parse('2026-05-01T10:00:00Z');
const close = (code: number, reason = ''): SocketEnd => ({ kind: 'close', code, reason });
const http = (status: number, more: object = {}): SocketEnd => ({
  kind: 'http',
  status,
  retryAfter: null,
  errorCode: null,
  ...more,
});
const judge = (end: SocketEnd, state: object, chance = 0) =>
  decide(end, { attempt: 5, connectedForMs: 0, unclearAuth: 0, ...state }, DEFAULT_TIMING, () => chance, NOW);

test.each<[string, SocketEnd, object, number, number, number]>([
  ['a long link that broke', close(1_006), { connectedForMs: 45_000 }, 250, 1_000, 1],
  ['a link of a few seconds', { kind: 'watchdog' }, { connectedForMs: 10_000 }, 250, 1_000, 1],
  ['a hub that greets and hangs up', close(1_000), { connectedForMs: 100 }, 8_000, 32_000, 6],
  ['the thousandth failure', { kind: 'failed', message: '' }, { attempt: 1_000 }, 15_000, 60_000, 1_001],
  ['a restart', close(1_001), {}, 1_000, 8_000, 0],
  ['429, at once', http(429, { retryAfter: '0' }), {}, 1_000, 1_100, 6],
  ['429, for a day', http(429, { retryAfter: '99999' }), {}, 900_000, 905_000, 6],
  ['429 with a date', http(429, { retryAfter: 'Fri, 01 May 2026 10:00:30 GMT' }), {}, 30_000, 33_000, 6],
  ['429 with what only looks like a date', http(429, { retryAfter: '1.5' }), {}, 60_000, 65_000, 6],
])('the wait after %s', (_, end, state, minMs, maxMs, attempt) => {
  expect([judge(end, state, 0), judge(end, state, 1)]).toMatchObject([{ delayMs: minMs, attempt }, { delayMs: maxMs }]);
});

test.each<[string, SocketEnd, number, object]>([
  ['the second unclear 401', http(401), 1, { action: 'retry', unclearAuth: 2 }],
  ['the third', http(401), 2, { action: 'revoked' }],
  ['a token that never arrived', http(401, { errorCode: 'missing_token' }), 9, { action: 'retry' }],
  ['something else in between', http(503), 2, { unclearAuth: 0 }],
  ['4003 with free text', close(4_003, 'Go away'), 0, { action: 'revoked', closeReason: null }],
])('whether %s costs the pairing', (_, end, unclearAuth, verdict) => {
  expect(judge(end, { unclearAuth })).toMatchObject(verdict);
});

test.each([
  ['', ['event', 'call']],
  ['Protocol Error: inbox', ['inbox']],
  ['protocol error: unknown', ['call']],
  ['protocol error: result', []],
])('a 1008 that says "%s" blames %j, once', (reason, blamed) => {
  let nowMs = 0;
  const suppressions = createSuppressions({ now: () => nowMs, log: nullLogger });
  suppressions.admit('inventory');
  nowMs = 10_001;
  for (const type of ['event', 'ack', 'call']) suppressions.admit(type);
  expect([suppressions.blame(reason), suppressions.blame(reason)]).toEqual([blamed, []]);
  expect(blamed.some(suppressions.admit)).toBe(false);
});

test("the hub's time ignores a corrected clock, but counts a sleep", () => {
  const at = { wall: NOW, mono: 5 };
  const clock = new HubClock(
    () => at.wall,
    () => at.mono,
  );
  expect([clock.update('1.5'), clock.hubNow()]).toEqual([null, NOW]);
  clock.update('2026-05-01T12:00:00+01:00');
  at.wall -= 60_000;
  at.mono += 1_000;
  clock.onResume();
  expect(clock.hubNow()).toBe(NOW + 3_601_000);
  expect(clock.toLocal(clock.hubNow() + 5_000)).toBe(at.wall + 5_000);
  at.wall += 7_200_000;
  clock.onResume();
  expect(clock.hubNow()).toBe(NOW + 10_801_000);
});
