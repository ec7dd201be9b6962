import { expect, test } from 'vitest';
import { type CallFrame, type CallWire, callFrameProblems } from '../../../../shared/sharing/call-frame';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../../base/logging/logger';
import { CallsHubSync } from './calls-hub-sync';
import { fitFrame } from './fit-call-frame';

const START = Date.parse('2026-03-01T10:00:00Z');
const timeOf = (ms: number) => new Date(START + ms).toISOString();
const call = (state: CallWire['state'], more: Partial<CallWire> = {}): CallWire => ({
  id: 'call-0001',
  account: 'shop',
  service: 'whatsapp',
  state,
  kind: 'voice',
  direction: 'incoming',
  since: timeOf(0),
  ended_reason: state === 'ended' ? 'ended' : null,
  caller: 'Ratna',
  ...more,
});

function setup() {
  const timers = createManualTimers();
  const world = { calls: [] as CallWire[], isOpen: true, webRead: true };
  const frames: CallFrame[] = [];
  const sync = new CallsHubSync({
    send: (frame) => frames.push(frame) > 0,
    enabled: () => true,
    gate: () => world.isOpen,
    snapshot: () => world.calls,
    account: (account) => (account === 'shop' ? { webRead: world.webRead } : null),
    now: () => START + timers.monotonicMs(),
    timers,
    log: nullLogger,
  });
  function change(changes: Partial<typeof world>, thenMs = 1_000) {
    Object.assign(world, changes);
    sync.changed();
    timers.advance(thenMs);
  }
  sync.connected();
  return { sync, timers, frames, change };
}

test('follows a call from its ringing to its end, and repeats it only while it goes on', () => {
  const { frames, timers, change } = setup();
  change({ calls: [call('ringing')] }, 100);
  change({ calls: [call('active')] }, 900);
  change({ calls: [call('active', { since: timeOf(500) })] }, 39_000);
  change({ calls: [call('ended')] }, 40_000);
  change({ calls: [] });
  change({ calls: [] });
  expect(frames.map(({ seq, at, calls }) => [seq, Date.parse(at) - START, calls[0]?.state])).toEqual([
    [1, 0, 'ringing'],
    [2, 250, 'active'],
    [3, 30_250, 'active'],
    [4, 40_000, 'ended'],
    [5, 80_000, undefined],
  ]);
  expect(timers.pending()).toBe(0);
});

test('keeps back what the hub may not know', () => {
  const { sync, frames, change } = setup();
  change({ calls: [call('active', { since: timeOf(9e6) }), call('ringing', { id: 'call-0002', account: 'gone' })] });
  change({ webRead: false });
  change({ isOpen: false }, 60_000);
  change({ isOpen: true, webRead: true, calls: [call('ringing', { caller: '+62 812 3456' })] });
  sync.connected();
  const callers = frames.map(({ seq, calls }) => [seq, ...calls.map(({ caller }) => caller ?? 'nameless')]);
  expect(callers).toEqual([[1, 'Ratna'], [2, 'nameless'], [3], [4, 'nameless'], [1, 'nameless']]);
  expect(frames.flatMap(callFrameProblems)).toEqual([]);
});

test('gives up ended calls first, then names, then calls that need no answer', () => {
  const fit = (calls: CallWire[]) =>
    fitFrame({ v: 1, type: 'call', seq: 1, at: timeOf(99), calls })?.calls.map(
      ({ id, caller }) => id.at(-1) + (caller ? '+' : ''),
    );
  const long = (state: CallWire['state'], index: number) =>
    call(state, {
      id: `call-000${index}`,
      account: `${index}`.repeat(128),
      service: 's'.repeat(128),
      since: timeOf(9 - index),
      caller: '😀'.repeat(64),
    });
  const many = (...states: CallWire['state'][]) => states.map(long);

  expect(fit(many('ended', 'ended', 'active', 'active', 'active', 'active', 'active'))).toEqual([
    '0',
    ...['2+', '3+', '4+', '5+', '6+'],
  ]);
  expect(fit(many(...Array(7).fill('active')))).toEqual([...'0123456']);
  expect(fit([call('active'), call('active', { id: 'call-0002' }), call('ringing', { id: 'call-0003' })])).toEqual([
    '3',
    '1',
  ]);
});
