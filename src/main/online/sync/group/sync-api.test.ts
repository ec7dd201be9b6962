// The client against the hub's real endpoint.
import { randomBytes } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Misdeed } from '../../../../local-server/frame/mischief';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { bringDesktop, claimCode } from '../../../../testing/fixtures/scripted-desktop';
import { startTestServer, type TestServer } from '../../../../testing/fixtures/test-server';
import { watchFetch } from '../../../../testing/fixtures/watch-fetch';
import { createSyncApi, MAX_RESPONSE_CHARS, type SyncApiOptions } from './sync-api';
import { deriveSyncKeys } from './sync-keys';

let rig: TestServer;
let token: string;
beforeAll(async () => {
  rig = await startTestServer();
  token = (await bringDesktop(rig.server, rig.account().id)).device.token;
});
afterAll(() => rig.stop());

const payload = (bytes = 40) => ({ ciphertext: randomBytes(bytes), nonce: randomBytes(12) });
const as = (deviceToken: string | null) => ({ deviceToken: async () => deviceToken });

function newGroup() {
  const keys = deriveSyncKeys(randomBytes(20));
  const timers = createManualTimers();
  const { fetch } = watchFetch(() => true);
  const client = (changes: Partial<SyncApiOptions> = {}) =>
    createSyncApi({
      fetch,
      timers,
      now: Date.now,
      hubUrl: `${rig.origin}/path`,
      keys,
      ...as(token),
      deviceTokenOrigin: rig.origin,
      ...changes,
    });
  return { keys, timers, client, api: client(), path: `/v1/sync/${keys.groupId}` };
}

test('of writes on the same version one is stored, and it outlives a restart', async () => {
  const { api } = newGroup();
  expect(await api.get()).toEqual({ ok: false, status: 'not_found' });
  expect(await api.put(3, payload())).toEqual({ ok: false, status: 'conflict', version: 0 });
  expect(await api.put(0, payload(262_144))).toEqual({ ok: true, version: 1, created: true });
  expect(await api.put(1, payload(262_145))).toMatchObject({ code: 'too_large' });

  const rivals = [payload(), payload(), payload()];
  const answers = await Promise.all(rivals.map((rival) => api.put(1, rival)));
  expect(answers.filter(({ ok }) => ok)).toEqual([{ ok: true, version: 2, created: false }]);
  await rig.restart();
  const winner = rivals[answers.findIndex(({ ok }) => ok)];
  expect(await api.get()).toMatchObject({ blob: { version: 2, ...winner, serverDate: expect.any(Number) } });
  expect([await api.remove(), await api.remove()]).toEqual([{ ok: true }, { ok: false, status: 'not_found' }]);
});

test('a group answers only to its key, its account and a signed-in device', async () => {
  const { api, client, keys } = newGroup();
  await api.put(0, payload());
  const { accounts, hub } = rig.server;
  const [stranger, suspended] = ['a@example.org', 'b@example.org'].map(
    (email) => accounts.create({ email, name: 'X' }).id,
  );
  const tokenOf = async (accountId: string) => (await bringDesktop(rig.server, accountId)).device.token;
  const byTypedCode = (await claimCode(rig.origin, hub.pairing.makeCode(rig.account().id).code)).json.token;

  const cases: Array<[Partial<SyncApiOptions>, string]> = [
    [{ keys: { ...keys, authKey: randomBytes(32) } }, 'auth'],
    [as(await tokenOf(stranger!)), 'group_other_account'],
    [as(await tokenOf(suspended!)), 'account_inactive'],
    [as(`${token}x`), 'device_auth'],
    [as(byTypedCode), 'device_auth'],
    [as(null), 'account_required'],
    [{ deviceTokenOrigin: 'https://elsewhere.example' }, 'account_required'],
  ];
  accounts.change(suspended!, { status: 'suspended' });
  for (const [changes, code] of cases) {
    const other = client(changes);
    expect([await other.get(), await other.put(1, payload()), await other.remove()]).toMatchObject([
      { code },
      { code },
      { code },
    ]);
  }
  expect(await api.get()).toMatchObject({ blob: { version: 1 } });
});

test('a write is told to the other computers of the account only', async () => {
  const stranger = rig.server.accounts.create({ email: 'c@example.org', name: 'X' });
  const desktops = [];
  for (const { id } of [rig.account(), rig.account(), stranger]) {
    const desktop = await bringDesktop(rig.server, id);
    await desktop.link.sendInventory([], ['sync_changed']);
    await desktop.link.next('sync_changed'); // for what it has missed
    desktops.push(desktop);
  }
  await newGroup().client(as(desktops[0]!.device.token)).put(0, payload());
  for (const { link } of desktops) await link.sendInventory([], ['sync_changed']);
  expect(desktops.map(({ link }) => link.unread.filter(({ type }) => type === 'sync_changed').length)).toEqual([
    0, 1, 0,
  ]);
});

const answering =
  (status: number, body: string, headers = {}): Misdeed =>
  (_, response) =>
    void response.writeHead(status, headers).end(body);

test.each<[string, Misdeed, object]>([
  ['a redirect', answering(307, '', { Location: '/elsewhere' }), { code: 'network' }],
  ['too long an answer', answering(200, ' '.repeat(MAX_RESPONSE_CHARS + 1)), { code: 'network' }],
  ['version 0', answering(200, '{"version":0}'), { code: 'server' }],
  [
    '409 with a code and a version',
    answering(409, '{"version":7,"error":{"code":"account_inactive"}}'),
    { code: 'account_inactive' },
  ],
  ['409 with neither', { status: 409 }, { code: 'server', httpStatus: 409 }],
  ['404', { status: 404 }, { code: 'server' }],
  ['429 with a time', { status: 429, retryAfterS: 120 }, { code: 'rate_limited', retryAfterMs: 120_000 }],
  ['429 without one', { status: 429 }, { code: 'rate_limited', retryAfterMs: 60_000 }],
])('a write that is answered with %s', async (_, misdeed, expected) => {
  const { api, path } = newGroup();
  rig.server.mischief.answer(path, misdeed, 1);
  expect(await api.put(0, payload())).toMatchObject(expected);
});

test('the time limit covers the body', async () => {
  const { api, path, timers } = newGroup();
  const stall: Misdeed = (_, response) =>
    void response.writeHead(200).write('{', () => setImmediate(() => timers.advance(30_000)));
  rig.server.mischief.answer(path, stall, 1);
  expect(await api.get()).toMatchObject({ code: 'network' });
});
