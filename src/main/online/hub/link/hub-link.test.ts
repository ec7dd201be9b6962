import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Link } from '../../../../local-server/hub/link';
import { createEvent } from '../../../../shared/base/event';
import type { HubConnection } from '../../../../shared/online/hub-status';
import {
  startTestHubClient,
  type TestHubClient,
  type TestHubSetup,
} from '../../../../testing/fixtures/test-hub-client';

const SOCKET = '/v1/device/ws';
const poll = <T>(read: () => T) => expect.poll(read, { timeout: 15_000 });

async function setup(given?: TestHubSetup) {
  const t = await startTestHubClient(given);
  onTestFinished(t.stop);
  return Object.assign(t, { link: await t.connect() });
}
const waitMs = (t: TestHubClient) => Date.parse(t.hub.status().nextRetryAt!) - t.now();
const refuseNext = (refusal: { status: number; code?: string; retryAfterS?: number }) => (t: TestHubClient) => {
  t.rig.server.mischief.answer(SOCKET, refusal, 1);
  t.hub.reconnect();
};

const passingEnds: Array<[string, (t: TestHubClient, link: Link) => unknown, RegExp | null, number]> = [
  ['a restart', (t) => t.rig.restart(), /is restarting/, 4_500],
  ['a cut cable', (_, link) => link.cut(), null, 625],
  ['a message of more than a mebibyte', (_, link) => link.sendRaw('x'.repeat(1_048_577)), null, 625],
  [
    'a complaint about a frame that cannot be left out',
    (_, link) => link.close(1_008, 'protocol error: ack'),
    /protocol violation/,
    315_000,
  ],
  ['an unclear 401', refuseNext({ status: 401 }), /rejected this device's credentials/, 625],
  ['429', refuseNext({ status: 429, retryAfterS: 120 }), /in 123 seconds/, 122_500],
  ['503', refuseNext({ status: 503 }), /HTTP 503/, 625],
];
test.each(passingEnds)('after %s it says why, waits, and comes back', async (_, end, text, delayMs) => {
  const t = await setup();
  await end(t, t.link);
  const { lastError, disconnectedAt } = await t.reaches('disconnected');
  expect([lastError, waitMs(t)]).toEqual([text && expect.stringMatching(text), delayMs]);
  expect(disconnectedAt).not.toBeNull();
  t.waitForRetry();
  expect(await t.reaches('connected')).toMatchObject({ lastError: null, nextRetryAt: null, disconnectedAt: null });
});

test('silence ends the link after two pings, and any frame puts that off', async () => {
  const t = await setup();
  t.timers.advance(49_000);
  t.link.sendRaw(Buffer.from('binary'));
  await poll(() => t.lines.join()).toContain('frame biner');
  t.timers.advance(49_999);
  expect(t.hub.status().connection).toBe('connected');
  t.timers.advance(1);
  expect(t.hub.status()).toMatchObject({
    connection: 'disconnected',
    lastError: expect.stringContaining('stopped responding'),
  });
});

test('a link without a hello is given up', async () => {
  const t = await setup();
  t.rig.server.hub.links.changeHello(() => ({ type: 'hello' }));
  t.hub.reconnect();
  await poll(() => t.lines.join()).toContain('frame rusak');
  t.timers.advance(15_000);
  expect(t.hub.status().lastError).toContain("didn't complete");
});

test('after a take-over only the user brings the link back', async () => {
  const t = await setup();
  t.link.close(4_001);
  await t.reaches('replaced');
  t.system.suspend.emit('suspend');
  t.system.resume.emit('resume');
  t.timers.advance(3_600_000);
  expect(t.hub.status()).toMatchObject({
    connection: 'replaced',
    lastError: expect.stringContaining('Take over here'),
  });
  t.hub.reconnect();
  await t.reaches('connected');
});

test.each<[string, (t: TestHubClient) => unknown, string | null, HubConnection]>([
  ['its account is deleted', (t) => t.rig.server.accounts.remove(t.rig.account().id), 'account_deleted', 'unpaired'],
  ['its token is refused', refuseNext({ status: 401, code: 'invalid_token' }), null, 'revoked'],
])('the device is forgotten with its permissions when %s', async (_, revoke, reason, connection) => {
  const t = await setup();
  const { id } = t.registry.add({ type: 'whatsapp' });
  t.registry.update(id, { ai: { read: true, send: true }, web: { read: true } });
  t.settings.update({ ai: { forwardIncoming: true } });
  const heard: unknown[] = [];
  t.hub.onRevoked((news) => heard.push(news, t.hub.status().connection));
  t.hub.onChange((status) => status.connection === connection && heard.push('status'));
  revoke(t);
  expect(await t.reaches(connection)).toMatchObject({ device: null, nextRetryAt: null });
  expect(heard).toEqual([{ reason }, connection, 'status']);
  expect(t.registry.get(id)).toMatchObject({ ai: { read: false, send: false }, web: { read: true } });
  expect(t.settings.get().ai.forwardIncoming).toBe(false);
  expect(existsSync(join(t.userData, 'hub/credentials.bin'))).toBe(false);
});

test('a suspended account holds the link until the account says otherwise', async () => {
  const t = await setup();
  t.link.close(4_010);
  await t.reaches('disconnected');
  t.hub.reconnect();
  t.system.online.emit();
  t.system.suspend.emit('suspend');
  t.timers.advance(3_600_000);
  expect(t.hub.status()).toMatchObject({ connection: 'disconnected', accountInactive: true, nextRetryAt: null });
  expect(t.hub.status().lastError).toContain('suspended');
  t.hub.resumeAfterAccountActive();
  expect(await t.reaches('connected')).not.toHaveProperty('accountInactive');
});

test('says goodbye before sleep, and comes back on waking or when the sleep never came', async () => {
  const t = await setup();
  const gaps: number[] = [];
  t.hub.onReconnectedAfterGap((gapMs) => gaps.push(gapMs));
  t.system.suspend.emit('suspend');
  expect(await t.link.closed).toEqual({ code: 1_000, reason: 'suspend' });
  expect(t.hub.status().lastError).toContain('going to sleep');
  t.timers.advance(59_000);
  t.system.resume.emit('resume');
  await t.reaches('connected');
  t.system.suspend.emit('suspend');
  t.timers.advance(60_000);
  await t.reaches('connected');
  expect(gaps).toEqual([60_000]);
});

test('a link that died with the old network is found out within ten seconds', async () => {
  const t = await setup();
  t.link.goSilent();
  t.system.online.emit();
  t.timers.advance(10_000);
  expect(t.hub.status().lastError).toContain('stopped responding');
  t.system.online.emit(); // does not wait for the backoff
  await t.reaches('connected');
});

test('a frame that the hub complained of rests for half an hour, then flows on the same link', async () => {
  const t = await setup({ timing: { defaultWatchdogMs: 7_200_000 } });
  t.rig.server.hub.links.changeHello((hello) => ({ ...hello, limits: {} }));
  await poll(() => t.rig.frames('inventory').length).toBe(1);
  t.link.close(1_008);
  expect((await t.reaches('disconnected')).lastError).toBeNull();
  t.waitForRetry();
  await t.reaches('connected');
  t.timers.advance(29 * 60_000);
  expect(t.lines.filter((line) => line.includes('inventory dikirim'))).toHaveLength(1);
  t.timers.advance(2 * 60_000);
  await poll(() => t.rig.frames('inventory').length).toBe(2);
});

test('data of another owner, or an owner that cannot be read, holds the link and refuses pairing', async () => {
  const changed = createEvent<void>(() => {});
  let state = (): 'ok' => 'ok';
  const t = await setup({
    neighbours: { owner: { state: () => state(), awaitingEvaluation: () => false, onChange: changed.on } },
  });
  state = () => {
    throw new Error('unreadable');
  };
  changed.emit();
  expect((await t.link.closed).reason).toBe('owner mismatch');
  t.hub.reconnect();
  expect(t.hub.status()).toMatchObject({ connection: 'disconnected', nextRetryAt: null });
  expect(await t.hub.pairAccount(t.newCode())).toMatchObject({ message: expect.stringContaining('another account') });
  state = () => 'ok';
  changed.emit();
  await t.reaches('connected');
});

test('who was taken over still reads so after the owner of the data was looked up', async () => {
  const changed = createEvent<void>(() => {});
  let isAsking = false;
  const t = await setup({
    neighbours: { owner: { state: () => 'ok', awaitingEvaluation: () => isAsking, onChange: changed.on } },
  });
  t.link.close(4_001);
  const replaced = await t.reaches('replaced');
  for (isAsking of [true, false]) changed.emit();
  expect(t.hub.status()).toEqual(replaced);
});
