/*
 * Runs the device alerts against a manual clock, a real account core and a fake engine host that
 * records when it was told and of how many devices. setup() returns a changeable world that
 * decides whether the page can show, whether the window has focus and what the engine answers. The
 * tests let devices join, move the clock and compare what was told to the user with what was
 * acknowledged to the engine.
 */
import { expect, test } from 'vitest';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createAccountCore } from './account-core';
import { createDeviceAlerts } from './device-alerts';

const device = (index: number) => ({
  device_id: String(index).padStart(32, '0'),
  label: `Device ${index}`,
  is_self: false,
  added_at_ms: 0,
});

function setup() {
  const timers = createManualTimers();
  const core = createAccountCore({ accountId: 'me', folder: '', isGated: () => false, phase: () => 'ready' });
  const world = { canShow: true, isFocused: true, answer: null as HvChatFailure | null };
  const told: number[] = [];
  const acknowledged: Array<[atMs: number, count: number]> = [];
  const call = async (_method: string, { ids }: { ids: string[] }) => {
    acknowledged.push([timers.monotonicMs(), ids.length]);
    return world.answer ?? { ok: true, value: {} };
  };
  // Set directly, since no engine run takes part: the alerts reach the engine through core.host.
  core.host = { call: call as never, kill() {}, stop: async () => {} };
  const silent = { debug() {}, info() {}, warn() {}, error() {}, child: () => silent };
  const alerts = createDeviceAlerts({
    core,
    deliver: (event) => event.type === 'devices' && event.added && told.push(Number(event.added.device_id)),
    canShow: () => world.canShow,
    windowFocused: () => world.isFocused,
    timers,
    log: silent,
  });
  const join = (from: number, to = from) => {
    for (let index = from; index <= to; index++) alerts.take([device(index)], device(index));
  };
  return { alerts, timers, world, told, acknowledged, join };
}

test('the engine is told once the user had a second to look, many at a time, and again when it fails', async () => {
  const { alerts, timers, world, told, acknowledged, join } = setup();
  world.isFocused = false;
  join(1, 100);
  await timers.advanceAsync(5_000);
  expect([told.length, acknowledged]).toEqual([100, []]);
  world.isFocused = true;
  alerts.arm();
  await timers.advanceAsync(1_000);
  // Focus comes at 5000 ms and the second to look ends at 6000. The 100 ids go in two calls, 64
  // and 36, without a wait between them.
  expect(acknowledged).toEqual([
    [6_000, 64],
    [6_000, 36],
  ]);

  world.answer = { ok: false, error: 'busy' };
  join(101);
  await timers.advanceAsync(8_000);
  // Device 101 joins at 6000. The call at 7000 fails, then the waits are 2000 and 4000 ms. The
  // next one, 8000 ms, ends after the clock has stopped at 14 000.
  expect(acknowledged.slice(2).map(([at]) => at)).toEqual([7_000, 9_000, 13_000]);
});

test('what nobody may see waits, the oldest and the newest of it', () => {
  const { alerts, world, told, join } = setup();
  world.canShow = false;
  join(1, 40);
  world.canShow = true;
  alerts.deliverHeld();
  // With 32 places, devices 1 to 31 stay and each later one replaces the last, so 40 follows 31.
  expect([told.length, told.at(-2), told.at(-1)]).toEqual([32, 31, 40]);
  join(40);
  expect(told).toHaveLength(32);
});
