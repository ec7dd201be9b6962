import { expect, test } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { type AutomationWaitFacts, decideAutomationWait, pollPause } from './automation-wait';
import { createHoldTable } from './hold-table';
import { createLeaseTable, LEASE_TTL_MS } from './lease-table';

test('a lease counts until it is given back or lapses', () => {
  const leases = createLeaseTable();
  leases.acquire('a', 0);
  leases.acquire('a', 10_000);
  expect(leases.release('a')).toBe(true);
  expect(leases.isHeld('a', 10_000 + LEASE_TTL_MS - 1)).toBe(true);
  expect(leases.isHeld('a', 10_000 + LEASE_TTL_MS)).toBe(false);
  expect(leases.release('a')).toBe(false);
});

test('pruning names the services that lost a lease', () => {
  const leases = createLeaseTable();
  leases.acquire('short', 0, 1_000);
  leases.acquire('long', 0);
  expect(leases.prune(1_000)).toEqual(['short']);
});

test('a hold ends once, and not the newer one of a service that was cleared', () => {
  const holds = createHoldTable();
  const endFirst = holds.acquire('a', 'inbox');
  holds.acquire('a', 'call');
  endFirst();
  endFirst();
  expect(holds.reasons('a')).toEqual({ call: 1 });
  const endOld = holds.acquire('a', 'call');
  holds.clear('a');
  holds.acquire('a', 'inbox');
  endOld();
  expect(holds.reasons('a')).toEqual({ inbox: 1 });
});

const typing: AutomationWaitFacts = {
  now: 5_000,
  startedAt: 0,
  deadline: 90_000,
  isShown: true,
  isWindowFocused: true,
  lastGestureAt: 4_900,
  lastRemoteInputAt: null,
};
const cases: Array<[string, Partial<AutomationWaitFacts>, 'take' | 'wait']> = [
  ['the person is typing', {}, 'wait'],
  ['the person paused', { lastGestureAt: 2_000 }, 'take'],
  ['typing in a page that is not shown', { isShown: false }, 'take'],
  ['typing in a window without the focus', { isWindowFocused: false }, 'take'],
  ['a remote viewer is typing', { isShown: false, lastRemoteInputAt: 4_900 }, 'wait'],
  ['still in the middle of a word after 15 s', { now: 15_000, lastGestureAt: 14_800 }, 'wait'],
  ['a short pause, after 5 s', { lastGestureAt: 4_000 }, 'wait'],
  ['the same, after 15 s', { now: 15_000, lastGestureAt: 14_000 }, 'take'],
  ['still typing when the command can wait no longer', { now: 80_000, lastGestureAt: 80_000 }, 'take'],
  ['deadline in 12 s, before 2 s have passed', { now: 1_999, lastGestureAt: 1_999, deadline: 12_000 }, 'wait'],
  ['deadline in 12 s, after 2 s', { now: 2_000, lastGestureAt: 2_000, deadline: 12_000 }, 'take'],
  ['deadline too near to wait at all', { now: 0, lastGestureAt: 0, deadline: 8_000 }, 'take'],
];
for (const [name, facts, action] of cases) {
  test(`automation: ${name}`, () => expect(decideAutomationWait({ ...typing, ...facts }).action).toBe(action));
}

test('a pause ends at the abort and leaves no timer behind', async () => {
  const timers = createManualTimers();
  const controller = new AbortController();
  const pause = pollPause(timers, 250, controller.signal);
  controller.abort();
  await pause;
  expect(timers.pending()).toBe(0);
});
