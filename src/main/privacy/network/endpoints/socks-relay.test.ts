import assert from 'node:assert/strict';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import {
  findFreePort,
  type Microsocks,
  PROXY_LOGIN,
  startMicrosocks,
} from '../../../../testing/fixtures/network/real-proxies';
import { askInside, askThrough } from '../../../../testing/fixtures/network/through-proxy';
import { nullLogger } from '../../../base/logging/logger';
import type { Upstream } from './endpoint-spec';
import { startSocksRelay } from './socks-relay';

const LARGE = randomBytes(8 << 20);
const site = createServer(async (request, response) => {
  const { url, socket, headers } = request;
  if (url === '/large') return void response.setHeader('Connection', 'close').end(LARGE);
  if (url === '/endless') return void response.write('.');
  const body = String(await buffer(request));
  response.setHeader('Connection', 'X-Hop').setHeader('X-Hop', '1').setHeader('Set-Cookie', ['a=1', 'b=2']);
  response.end(JSON.stringify({ from: socket.remoteAddress, url, headers: Object.keys(headers).sort(), body }));
});
let socks: Microsocks;
let target: string;

beforeAll(async () => {
  socks = await startMicrosocks();
  await once(site.listen(0, '127.0.0.1'), 'listening');
  target = `127.0.0.1:${(site.address() as AddressInfo).port}`;
});
afterAll(async () => {
  site.close();
  await socks?.stop();
});

async function setup(change: Partial<Upstream> = {}, maxConnections?: number) {
  const reports: string[] = [];
  const clock = { now: 0 };
  const relay = await startSocksRelay({
    upstream: { host: '127.0.0.1', port: socks.port, ...PROXY_LOGIN, ...change },
    log: nullLogger,
    onUpstreamResult: (result) => reports.push(result.ok ? 'well' : result.error.key),
    maxConnections,
    now: () => clock.now,
  });
  onTestFinished(relay.close);
  return { relay, reports, clock };
}

test('carries both kinds of request through the proxy, without the headers of a single hop', async () => {
  const { relay, reports } = await setup();
  assert.equal(JSON.parse((await askInside(relay, target)).text).from, socks.seenAs);
  assert.ok((await askInside(relay, target, '/large')).bytes.equals(LARGE));

  const headers = { Connection: 'X-Private', 'X-Private': '1', 'X-Kept': '1', 'Transfer-Encoding': 'chunked' };
  const answer = await askThrough(relay, `http://${target}/a?b`, { method: 'DELETE', headers }, Buffer.from('all'));
  assert.deepEqual(JSON.parse(answer.text), {
    from: socks.seenAs,
    url: '/a?b',
    headers: ['connection', 'host', 'transfer-encoding', 'x-kept'],
    body: 'all',
  });
  assert.equal(answer.headers['x-hop'], undefined);
  assert.deepEqual(answer.headers['set-cookie'], ['a=1', 'b=2']);
  assert.deepEqual(reports, ['well']);
});

test('refuses strangers and bad requests without asking the proxy', async () => {
  const { relay, reports } = await setup();
  const stranger = { ...relay, password: 'guess' };
  const refused = await askInside(stranger, target);
  assert.deepEqual([refused.status, refused.headers['proxy-authenticate']], [407, 'Basic realm="Halvana"']);
  assert.equal((await askThrough(stranger, `http://${target}/`)).status, 407);
  for (const bad of ['site.test', 'site.test:0', 'site.test:70000']) {
    assert.equal((await askInside(relay, bad)).status, 400, bad);
  }
  for (const bad of [`https://${target}/`, '/path']) assert.equal((await askThrough(relay, bad)).status, 400, bad);
  const upgrade = { headers: { Connection: 'Upgrade', Upgrade: 'websocket' } };
  assert.equal((await askThrough(relay, `http://${target}/`, upgrade)).status, 501);
  assert.deepEqual(reports, []);
});

test('a target that is gone is not the fault of the proxy', async () => {
  const { relay, reports } = await setup();
  const nowhere = `127.0.0.1:${await findFreePort()}`;
  assert.equal((await askInside(relay, nowhere)).status, 502);
  await assert.rejects(askThrough(relay, `http://${nowhere}/`), { code: 'ECONNRESET' });
  assert.deepEqual(reports, ['well']);
});

test('tells of a wrong password or a dead proxy, at most every five seconds', async () => {
  const { relay, reports, clock } = await setup({ password: 'wrong' });
  for (clock.now of [0, 4_999, 5_000]) assert.equal((await askInside(relay, target)).status, 502);
  assert.deepEqual(reports, ['net.auth', 'net.auth']);

  const dead = await setup({ port: await findFreePort() });
  await askInside(dead.relay, target);
  assert.deepEqual(dead.reports, ['net.unreachable']);
});

test('holds only so many connections, and ends them all when it closes', async () => {
  const { relay, reports } = await setup({}, 1);
  const cutOff = assert.rejects(askInside(relay, target, '/endless'));
  await expect.poll(() => reports, { timeout: 15_000 }).toEqual(['well']);
  assert.equal((await askInside(relay, target)).status, 503);
  await relay.close();
  await cutOff;
  await assert.rejects(once(connect(relay.port, relay.host), 'connect'), { code: 'ECONNREFUSED' });
});
