import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestHubClient, type TestHubSetup } from '../../../../testing/fixtures/test-hub-client';
import type { HubTestHook } from './test-hook';

const SCRIPTED = { HV_E2E: '1', HV_TEST_INBOX_OBSERVER: 'script' };
const ROW = { id: 'row-00001', chat: 'Ana', unread: 1, preview: 'hello', time: null, mine: false, muted: false };
const SEEN = { kind: 'snapshot', state: 'ok', reason: null, unread: 1, unreadUnit: 'chats', complete: true } as const;
const poll = <T>(read: () => T) => expect.poll(read, { timeout: 15_000 });

async function setup(given: TestHubSetup) {
  vi.stubGlobal('__hvHubTest', undefined);
  onTestFinished(() => void vi.unstubAllGlobals());
  const t = await startTestHubClient(given);
  onTestFinished(t.stop);
  return Object.assign(t, { hook: Reflect.get(globalThis, '__hvHubTest') as Required<HubTestHook> });
}

test.each([
  ['a packaged build', true, { ...SCRIPTED, HV_TEST_HUB_HOOK: '1' }],
  ['an ordinary start', false, { ...SCRIPTED, HV_TEST_HUB_HOOK: '1', HV_E2E: '0' }],
  ['a test that does not ask for it', false, { HV_E2E: '1' }],
])('there is no hook in %s', async (_, isPackaged, environment) => {
  const t = await setup({ environment, appInfo: { version: '1.2.3', platform: 'linux', arch: 'x64', isPackaged } });
  expect([t.hook, t.hub.testHooks === undefined]).toEqual([undefined, isPackaged]);
});

test('the hook counts news from the hub and plays a sleep', async () => {
  const { hook, ...t } = await setup({ environment: { HV_E2E: '1', HV_TEST_HUB_HOOK: '1' } });
  const link = await t.connect();
  expect([hook.appFeatures().includes('sync_changed'), hook.suspendWired()]).toEqual([true, true]);
  await poll(hook.syncChanged).toBe(1); // the hub greets each link with one
  t.hub.onConfigChanged(() => {});
  link.send({ type: 'config_changed', scope: 'global', topics: { features: 2 }, spread_ms: 0 });
  link.send({ type: 'config_changed', scope: 'team', topics: { features: 2 } });
  link.send({ type: 'sync_changed' });
  await poll(hook.syncChanged).toBe(2);
  expect(t.hub.testHooks?.configCounts()).toEqual({ delivered: 1, ignored: 1 });
  hook.suspend('shutdown');
  expect((await link.closed).reason).toBe('suspend');
});

test('a scripted chat list reaches the hub, and a flood ignores the pace', async () => {
  const { hook, ...t } = await setup({ environment: SCRIPTED });
  const { id } = t.registry.add({ type: 'whatsapp' });
  t.registry.update(id, { web: { read: true } });
  t.settings.update({ webControl: { enabled: true } });
  const link = await t.connect();
  const until = new Date(t.now() + 120_000).toISOString();
  link.send({ type: 'inbox_watch', watch: [{ account: id, snapshot: true }], until });
  await poll(hook.observing).toEqual([id]);
  expect(hook.flood(id, 3)).toBe(0);

  hook.emit(id, { ...SEEN, chats: [ROW], at: t.now() });
  t.timers.advance(1);
  expect(hook.flood(id, 3)).toBe(3);
  t.registry.update(id, { web: { read: false } });
  expect([hook.run(id), hook.flood(id, 3)]).toMatchObject([{ stopped: true, gate: 'permission' }, 0]);
  await poll(() => t.rig.frames('inbox')).toMatchObject([
    { seq: 1, chats: [ROW] },
    ...[2, 3, 4].map((seq) => ({ seq, kind: 'delta', chats: [] })),
  ]);
});
