import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { expect, onTestFinished, test } from 'vitest';
import { type HubCommand, resultFrame } from '../../../shared/assistant/hub-command';
import { createEvent } from '../../../shared/base/event';
import { INBOX_LIMITS } from '../../../shared/online/hub-frames';
import type { InventoryFrame } from '../../../shared/online/inventory';
import { startTestHubClient, type TestHubSetup } from '../../../testing/fixtures/test-hub-client';

const ID = '0a1b2c3d-0000-4000-8000-000000000000';
const HOUR_MS = 3_600_000;
const poll = <T>(read: () => T) => expect.poll(read, { timeout: 15_000 });
const event = () => createEvent<void>(() => {});

async function setup(given?: TestHubSetup) {
  const t = await startTestHubClient(given);
  onTestFinished(t.stop);
  const { id } = t.registry.add({ type: 'whatsapp' });
  t.registry.update(id, { ai: { read: true }, web: { read: true } });
  t.settings.update({ ai: { enabled: true, forwardIncoming: true } });
  return Object.assign(t, {
    id,
    inventory: () => t.rig.frames('inventory').at(-1) as InventoryFrame | undefined,
    notify: (title: string) =>
      t.system.notification.emit({ serviceId: id, serviceType: 'whatsapp', title, body: '', at: t.now() }),
  });
}

function createLock() {
  const changed = event();
  const state = { locked: false, configured: true, services: [] as string[] };
  function set(next: Partial<typeof state>) {
    Object.assign(state, next);
    changed.emit();
  }
  const isServiceLocked = (id: string) => state.services.includes(id);
  return {
    set,
    isServiceLocked,
    isLocked: () => state.locked,
    status: () => state,
    aiHeld: () => false,
    lockAppNow: () => set({ locked: true }),
    onChange: changed.on,
    onAiHoldChange: changed.on,
  };
}

test('the lock pauses the assistant at once, without touching its saved switch', async () => {
  const lock = createLock();
  const t = await setup({ neighbours: { lock } });
  t.settings.update({ lock: { allowAiWhileLocked: false } });
  await t.connect();
  const web = t.ports().web()!;
  lock.set({ services: [t.id] });
  await poll(t.inventory).toMatchObject({ services: [{ ai: { read: false }, capabilities: [] }] });

  expect(web.lockApp()).toBe(true);
  await t.reaches('paused');
  await poll(t.inventory).toMatchObject({ ai_paused: true, services: [] });
  expect(web.setAiPaused(false)).toBe(false);
  expect(t.ports().settings.get().ai.enabled).toBe(false);
  expect(web.appStatus()).toMatchObject({
    locked: true,
    ai_paused: false,
    live_view: null,
    services: [{ status: 'idle', network: 'direct' }],
  });

  t.settings.update({ lock: { allowAiWhileLocked: true } });
  await poll(t.inventory).toMatchObject({ ai_paused: false, services: [{ ai: { read: true } }] });
  lock.set({ configured: false, locked: false });
  expect([web.lockApp(), lock.isLocked()]).toEqual([false, false]);
});

test.each([
  ['', { knownAddress: 'http://127.0.0.1:1' }],
  [' since an earlier version', {}],
])('where the server has moved%s, its new address is told until an assistant has come there', async (_, former) => {
  const told: Array<[string, string | undefined]> = [];
  const handleCommand = ({ origin }: HubCommand) => void told.push([origin, t.hub.status().movedTo]);
  const t = await setup({ dispatcher: () => ({ handleCommand }) });
  await t.connect();
  expect(t.hub.status().movedTo).toBeUndefined();

  const file = join(t.userData, 'hub/device.json');
  const { origin } = t.rig;
  await t.restart(() => {
    const { knownAddress, ...device } = JSON.parse(readFileSync(file, 'utf8'));
    expect(knownAddress).toBe(origin);
    writeFileSync(file, JSON.stringify({ ...device, ...former }));
  });
  await t.reaches('connected');
  const { device } = await t.rig.link();
  for (const from of ['web', 'ai'] as const)
    t.rig.server.hub.commands.give({ deviceId: device.id, origin: from, type: 'unread.list' });
  await poll(() => told).toEqual([
    ['web', `${origin}/mcp`],
    ['ai', undefined],
  ]);
});

test('the hub hears when messages are no longer forwarded', async () => {
  const t = await setup();
  await t.connect();
  await poll(t.inventory).toMatchObject({ forwards_messages: true });
  t.settings.update({ ai: { forwardIncoming: false } });
  await poll(t.inventory).toMatchObject({ forwards_messages: false });
});

test('the privacy screen closes the dashboard and its inbox at once', async () => {
  const screen = { active: false, changed: event() };
  const t = await setup({
    neighbours: { privacyScreen: { isActive: () => screen.active, onChange: screen.changed.on } },
  });
  t.settings.update({ webControl: { enabled: true }, privacyScreen: { keepAiRunning: false } });
  const link = await t.connect();
  await poll(t.inventory).toMatchObject({ web_control: true });
  link.send({
    type: 'inbox_watch',
    watch: [{ account: t.id, snapshot: true }],
    until: new Date(Date.now() + 60_000).toISOString(),
  });
  await new Promise((resolve) => {
    t.hub.onAccountChanged(resolve);
    link.send({ type: 'account_changed' });
  });
  screen.active = true;
  screen.changed.emit();
  await poll(t.inventory).toMatchObject({ web_control: false });
  t.timers.advance(INBOX_LIMITS.coalesceMs);
  await poll(() => t.rig.frames('inbox').at(-1)).toMatchObject({ state: 'unavailable', reason: 'permission' });
});

test("events wait for the link, are stamped by the hub's clock, and go when the permission goes", async () => {
  const t = await setup();
  t.rig.server.clock.shift(HOUR_MS);
  (await t.connect()).cut();
  await t.reaches('disconnected');
  t.notify('dropped');
  t.registry.update(t.id, { ai: { read: false } });
  t.registry.update(t.id, { ai: { read: true } });
  t.notify('kept');
  t.waitForRetry();
  await poll(() => t.rig.frames('event')).toMatchObject([{ data: { chat: 'kept' } }]);
  const occurredAt = Date.parse(t.rig.frames('event')[0]!['occurred_at'] as string);
  expect(Math.round((occurredAt - Date.now()) / 60_000)).toBe(60);
  expect(Math.round((t.ports().clock.hubNow() - Date.now()) / 60_000)).toBe(60);
});

test.each([HOUR_MS, -HOUR_MS])("a lease runs by the hub's clock, which is off by %i ms", async (shiftMs) => {
  const heard: string[] = [];
  function start() {
    heard.push('start');
    return { requestSnapshot() {}, recheck() {}, stop: () => void heard.push('stop') };
  }
  const t = await setup({ neighbours: { inboxObserver: { supports: () => true, start } } });
  t.settings.update({ webControl: { enabled: true } });
  t.rig.server.clock.shift(shiftMs);
  const link = await t.connect();
  const until = new Date(Date.now() + shiftMs + 60_000).toISOString();
  link.send({ type: 'inbox_watch', watch: [{ account: t.id, snapshot: true }], until });
  await poll(() => heard).toEqual(['start']);
  t.timers.advance(45_000);
  expect(heard).toEqual(['start']);
  // A sign of life, or the watchdog would end the lease together with the link.
  await new Promise((resolve) => {
    t.hub.onAccountChanged(resolve);
    link.send({ type: 'account_changed' });
  });
  t.timers.advance(40_000);
  expect([heard, t.hub.status().connection]).toEqual([['start', 'stop'], 'connected']);
});

test('at a quit the interrupted results go out before the close', async () => {
  const interrupted = resultFrame(ID, { ok: false, error: { code: 'interrupted', message: 'closed' } }, false);
  const t = await setup({
    dispatcher: ({ send }) => ({
      pending: () => 1,
      idle: async () => false,
      interruptRunning: () => Number(send(interrupted)),
    }),
  });
  const link = await t.connect();
  await t.hub.stop();
  expect(await link.closed).toEqual({ code: 1_000, reason: 'app quit' });
  expect(t.rig.frames('result')).toEqual([interrupted]);
});

test('configuration is offered only while somebody follows it, and reported from the newest source', async () => {
  const t = await setup();
  expect([t.hub.configSupported(), t.hub.teamSupported()]).toEqual([null, null]);
  const heard: unknown[] = [];
  const stop = t.hub.onConfigChanged((hint) => heard.push(hint));
  t.hub.onConfigHello(({ live }) => heard.push(live));
  const source = (features: number) => ({ applied: () => ({ features }), onAppliedChange: event().on });
  const detachFormer = t.hub.attachConfigReport(source(1));
  t.hub.attachConfigReport(source(2));
  detachFormer();
  const link = await t.connect();
  await poll(t.inventory).toMatchObject({
    app: { config: { features: 2 }, features: expect.arrayContaining(['config_changed']) },
  });
  for (const topics of [{ other: 3 }, { features: 3 }])
    link.send({ type: 'config_changed', scope: 'global', topics, spread_ms: 5 });
  await poll(() => heard).toEqual([true, { scope: 'global', topics: { features: 3 }, spreadMs: 5 }]);
  stop();
  t.timers.advance(2_000);
  await poll(() => JSON.stringify(t.inventory()?.app)).not.toContain('config');
});

test('a viewer whom nobody serves is refused, and only whole frames of live view go out', async () => {
  const t = await setup();
  t.rig.server.hub.links.announce('live_view');
  t.rig.server.hub.links.serve({ type: 'live_view', rule: v.any(), take() {} });
  const link = await t.connect();
  const envelope = { v: 1, type: 'live_view', sid: ID };
  expect(t.hub.sendLiveViewFrame({ ...envelope, op: 'state', state: 'ended' })).toBe(false);
  expect(t.hub.sendLiveViewFrame({ ...envelope, op: 'answer', sdp: `v=0\r\n${'€'.repeat(30_000)}` })).toBe(false);
  const until = '2030-01-01T00:00:00Z';
  link.send({
    ...{
      ...envelope,
      op: 'start',
      account: t.id,
      service: 'whatsapp',
      mode: 'view',
      expires_at: until,
      lease_until: until,
    },
    ...{ idle_s: 300, ice_servers: [{ urls: ['stun:hub.example:3478'] }], redeliver: false, resume: false },
    viewer: { ua_family: null, os: null, country: 'ID', new_browser: false },
  });
  await poll(() => t.rig.frames('live_view')).toEqual([
    { ...envelope, op: 'state', state: 'rejected', reason: 'live_view_disabled' },
  ]);
});

test('the switch against screen sharing only ever switches off; team support is told when it changes', async () => {
  const heard: unknown[] = [];
  const t = await setup({ neighbours: { screenShare: { setServerOff: () => heard.push('off') } } });
  t.hub.onTeamSupportedChange((isSupported) => heard.push(isSupported));
  const { links } = t.rig.server.hub;
  const list = (...features: string[]) => links.changeHello((hello) => ({ ...hello, features }));
  list('screen_share_off', 'team');
  await t.connect();
  for (const prepare of [() => {}, () => list()]) {
    prepare();
    t.hub.reconnect();
    await t.reaches('connected');
  }
  t.hub.onScreenShareOff(() => heard.push('late'));
  await poll(() => heard).toEqual(['off', true, false, 'late']);
  expect(t.hub.screenShareOff()).toBe(true);
});
