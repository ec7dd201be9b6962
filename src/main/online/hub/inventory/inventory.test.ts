import { expect, test } from 'vitest';
import { jsonBytes } from '../../../../shared/base/schema-rules';
import type { ServiceRuntimeState } from '../../../../shared/services/runtime-state';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { testService } from '../../../../testing/fixtures/test-views';
import { nullLogger } from '../../../base/logging/logger';
import { buildInventoryFrame } from './inventory-frame';
import type { InventoryParts } from './inventory-parts';
import type { InventorySources } from './inventory-services';
import { InventorySync } from './inventory-sync';

const both = { read: true, send: true };
const shop = testService('whatsapp-000001', { type: 'whatsapp', name: 'Shop\u202E', ai: both, web: both });
const [NO_WEB, WEB_OFF, WEB_ON] = [
  { supported: false, webControl: false },
  { supported: true, webControl: false },
  { supported: true, webControl: true },
];
const fail = () => {
  throw new Error('broken');
};

function build({ services = [shop], max = 100, paused = false, web = NO_WEB, parts = {}, more = {} } = {}) {
  const sources: InventorySources = {
    registry: { list: () => services },
    runtime: { get: () => ({ loggedIn: true, unread: 3 }) as ServiceRuntimeState },
    executor: { capabilities: () => ['unread.list', 'app.lock', 'unread.list'] },
    appInfo: { version: '1.2.3', platform: 'linux', arch: 'x64' },
    log: nullLogger,
    aiBlockedFor: () => false,
    ...more,
  };
  return buildInventoryFrame(sources, max, paused, web, { features: ['inbox'], ...parts });
}

test('tells of a service only what its state and its locks allow', () => {
  const open = { name: 'Shop', logged_in: true, unread: 3, capabilities: ['unread.list'], ai: both };
  const bare = { name: 'Shop', logged_in: null, unread: 0, capabilities: [] };
  const closed = { read: false, send: false };
  const withWeb = { ...open, capabilities: ['unread.list', 'service.reload'], web: both };
  const locked = { aiBlockedFor: () => true };
  const cases: Array<[string, Parameters<typeof build>[0], object[]]> = [
    ['as it is', {}, [open]],
    ['paused', { paused: true, web: WEB_OFF }, []],
    ['paused, for the dashboard', { paused: true, web: WEB_ON }, [withWeb]],
    ['disabled', { services: [{ ...shop, enabled: false }] }, [bare]],
    ['locked', { more: locked, web: WEB_OFF }, [{ ...bare, ai: closed }]],
    ['locked, for the dashboard', { more: locked, web: WEB_ON }, [{ ...withWeb, ai: closed }]],
    ['with an unreadable lock', { more: { aiBlockedFor: fail } }, [{ ...bare, ai: closed }]],
    ['behind one that cannot be named', { services: [{ ...shop, id: 'a b' }, shop, shop], max: 1 }, [open]],
  ];
  for (const [name, facts, expected] of cases) expect(build(facts).frame.services, name).toMatchObject(expected);
});

test('a broken part costs only its own fields', () => {
  const automation = { selectors: '2026-10-23', maturity: 'stable', health: 'ok' } as const;
  const guard = { consent: true, approve: true, new_contacts: true, pause_reason: null };
  const parts: Partial<InventoryParts> = {
    unreadUnit: fail,
    liveView: { record: { enabled: true }, permission: fail },
    sendGuard: () => ({ automation, guard: { ...guard, paused_until: '2026-01-01T00:00:00Z' } }),
  };
  const { frame } = build({ parts });
  expect(frame.live_view?.enabled).toBe(false);
  expect(frame.services).toEqual([{ ...build().frame.services[0], live_view: 'off', automation }]);
});

test('leaves out as few services as it must to fit the frame', () => {
  const services = Array(400).fill({ ...shop, name: '😀'.repeat(60) });
  const { frame, dropped } = build({ services, max: 400 });
  expect(frame.services.length + dropped).toBe(400);
  expect(jsonBytes(frame)).toBeLessThanOrEqual(65_536);
  expect(jsonBytes(frame) + jsonBytes(frame.services[0])).toBeGreaterThanOrEqual(65_536);
});

function setupSync() {
  const timers = createManualTimers();
  const sent: string[] = [];
  let name = 'a';
  const sync = new InventorySync({
    build: () => build({ services: [{ ...shop, name }] }),
    send: ({ services }) => sent.push(`${services[0]!.name} at ${timers.monotonicMs()}`) > 0,
    log: nullLogger,
    timers,
    debounceMs: 2_000,
  });
  function rename(afterMs: number, to: string) {
    timers.advance(afterMs);
    name = to;
    sync.changed();
  }
  return { sync, timers, sent, rename };
}

test('sends a first change at once, merges those behind it, and repeats itself only on a new link', () => {
  const { sync, timers, sent, rename } = setupSync();
  sync.connected(true);
  rename(5_000, 'a');
  rename(0, 'b');
  rename(500, 'c');
  rename(500, 'd');
  timers.advance(3_000);
  sync.connected(true);
  sync.connected(false);
  rename(9_000, 'e');
  expect(sent).toEqual(['a at 0', 'b at 5000', 'd at 7000', 'd at 9000']);
});

test("keeps to the hub's pause, but for what must not wait", () => {
  const { sync, timers, sent, rename } = setupSync();
  sync.connected(true);
  rename(100, 'b');
  sync.ack(null, [], 'rate_limited', 30);
  rename(9_900, 'c');
  sync.flushNow();
  sync.ack(null, [], 'rate_limited', 0.2);
  timers.advance(60_000);
  expect(sent).toEqual(['a at 0', 'c at 10000', 'c at 11000']);
});
