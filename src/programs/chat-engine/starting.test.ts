// The engine's start: its database, its addon, and its way to the relay.
import { createHash, X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { appendFileSync, cpSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer } from 'node:net';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { signUpForChat } from '../../testing/chat/chat-account';
import { chatPerTest, soon } from '../../testing/chat/chat-per-test';
import { ENGINE_FILE, spawnEngine } from '../../testing/chat/engine-process';
import type { TestChat } from '../../testing/chat/test-chat';
import { makeCertificate, startTestProxy, startTlsFront } from '../../testing/fixtures/test-gateways';

let chat: TestChat;
chatPerTest((fresh) => (chat = fresh));

const newDevice = async () => chat.newDevice(await signUpForChat(chat.rig, 'Ayu'));

test('the database opens without a network, and only with its key and for its account', async () => {
  const device = await newDevice();
  mkdirSync(device.folder);
  writeFileSync(`${device.opening.db_path}-wal`, 'of another database');
  await chat.rig.restart(async () => {
    expect(await device.start()).toMatchObject({ value: { protocol: 1, identity: null } });
    expect(await device.call('status.read', {})).toMatchObject({
      connected: false,
      storage_warning: 'wal_quarantined',
    });
    await soon(() => device.events('event.connection')).toContainEqual({
      state: 'offline',
      retry_in_ms: expect.any(Number),
    });
    await device.call('shutdown', {});
    expect(await device.engine.exited).toBe(0);
  });
  expect(readdirSync(device.folder).filter((name) => name.includes('quarantined'))).toHaveLength(1);

  expect(await device.start({ db_key_hex: 'a'.repeat(64) })).toEqual({ ok: false, error: 'db_key_rejected' });
  expect(await device.attempt('status.read', {})).toEqual({ ok: false, error: 'not_ready' });
  expect(await device.attempt('init', { ...device.opening, account_id: crypto.randomUUID() })).toEqual({
    ok: false,
    error: 'identity_mismatch',
  });
  expect(await device.attempt('init', { ...device.opening, db_key_hex: '"; --' })).toEqual({
    ok: false,
    error: 'invalid_argument',
    detail: 'db_key_hex',
  });
  await device.call('init', device.opening);
  expect(await device.call('status.read', {})).toMatchObject({ storage_warning: null });
});

test('an addon that was changed is not loaded', async () => {
  const { folder, opening } = await newDevice();
  cpSync(dirname(ENGINE_FILE), folder, { recursive: true, filter: (file) => !/\.\d+$/.test(file) });
  appendFileSync(join(folder, 'hvchat-sqlite.node'), 'x');
  const events: unknown[] = [];
  const handlers = {
    onEvent: (...event: unknown[]) => events.push(event),
    onTokenGet: () => Promise.reject(),
    onFault() {},
  };
  const engine = spawnEngine(handlers, join(folder, 'hvchat-engine'));
  expect(await engine.call('init', opening)).toMatchObject({ ok: false });
  expect(await engine.exited).toBe(1);
  expect(events).toEqual([['event.fatal', { class: 'addon_integrity' }]]);
});

/** Answers the least of SOCKS5, for a name, and tunnels to the loopback. */
async function startSocksProxy() {
  const names: string[] = [];
  const server = createServer((socket) => {
    socket
      .on('error', () => {})
      .once('data', () => {
        socket.write(Buffer.from([5, 0]));
        socket.once('data', (wish) => {
          names.push(wish.toString('utf8', 5, wish.length - 2));
          socket.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]));
          socket.pipe(connect(wish.readUInt16BE(wish.length - 2), '127.0.0.1').on('error', () => {})).pipe(socket);
        });
      });
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  return { names, port: (server.address() as AddressInfo).port };
}

test('the relay is reached through the proxy, and no token is even fetched before its key has met a pin', async () => {
  const certificate = makeCertificate();
  const pin = createHash('sha256')
    .update(new X509Certificate(certificate.cert).publicKey.export({ type: 'spki', format: 'der' }))
    .digest('hex');
  const [front, proxy, socks] = await Promise.all([
    startTlsFront(chat.rig.server.port, certificate),
    startTestProxy(),
    startSocksProxy(),
  ]);
  for (const { stop } of [front, proxy]) onTestFinished(stop);
  chat.rig.server.allowHost(`localhost:${front.port}`);
  const url = `wss://localhost:${front.port}/v1/ws`;
  const viaHttp = `http://127.0.0.1:${proxy.port}`;
  const device = await newDevice();

  const refused = [
    { url, pins: ['0'.repeat(64)], proxy: viaHttp },
    { url, pins: [] },
    { url: chat.rig.server.chat.url, pins: [pin] },
  ];
  for (const endpoint of refused) {
    await device.start({ endpoint });
    expect(await device.attempt('link.startNew', { label: 'PC' })).toEqual({ ok: false, error: 'not_connected' });
    await device.stop();
  }
  expect(device.account.asked).toEqual([]);

  await device.start({ endpoint: { url, pins: ['0'.repeat(64), pin], proxy: viaHttp } });
  await device.call('enroll.first', { label: 'PC' });
  expect(proxy.requests.length).toBeGreaterThan(1);
  await device.call('network.setProxy', { proxy: `socks5://127.0.0.1:${socks.port}` });
  proxy.stop();
  await soon(() => socks.names).toContain('localhost');
  await device.catchUp();
});
