import assert from 'node:assert/strict';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { onTestFinished, test } from 'vitest';
import type { ProxyScheme } from '../../../../shared/privacy/network-profile';
import {
  findFreePort,
  PROXY_LOGIN,
  startMicrosocks,
  startSquid,
} from '../../../../testing/fixtures/network/real-proxies';
import { type ProbeTarget, probeProxy } from './proxy-probe';

type Login = Pick<ProbeTarget, 'username' | 'password'>;
const WRONG = { ...PROXY_LOGIN, password: 'wrong' };
const NONE = { username: null, password: null };

async function probe(scheme: ProxyScheme, port: number, login: Login, limitMs = 15_000) {
  const result = await probeProxy({ scheme, host: '127.0.0.1', port, ...login }, limitMs);
  return result.ok ? 'works' : result.error.key;
}

test('tells what real proxies think of a login, and when one is of another kind', async () => {
  const [squid, socks] = await Promise.all([startSquid(), startMicrosocks()]);
  onTestFinished(async () => void (await Promise.all([squid.stop(), socks.stop()])));
  const cases: Array<[ProxyScheme, number, Login, string]> = [
    ['http', squid.port, PROXY_LOGIN, 'works'],
    ['http', squid.port, WRONG, 'net.auth'],
    ['http', squid.port, NONE, 'net.auth'],
    ['https', squid.tlsPort, PROXY_LOGIN, 'works'],
    ['socks5', socks.port, PROXY_LOGIN, 'works'],
    ['socks5', socks.port, WRONG, 'net.auth'],
    ['socks5', socks.port, NONE, 'net.socksNeedsAuth'],
    ['http', socks.port, NONE, 'net.notHttp'],
    ['https', await findFreePort(), NONE, 'net.unreachable'],
  ];
  for (const [scheme, port, login, verdict] of cases) {
    assert.equal(await probe(scheme, port, login), verdict, `${scheme} ${login.password}`);
  }
}, 60_000);

/** Says one thing to whoever speaks, and hangs up; null says nothing and stays. */
async function startOddServer(words: string | null) {
  const server = createServer((socket) =>
    socket.on('error', () => {}).once('data', () => words === null || socket.end(words, 'latin1')),
  );
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
}

test.each<[string, ProxyScheme, string, string]>([
  ['hangs up at once', 'http', '', 'works'],
  ['breaks off in its status line', 'http', 'HTT', 'works'],
  ['refuses without ending the line', 'http', 'HTTP/1.0 407', 'net.auth'],
  ['refuses with a long page', 'http', `HTTP/1.1 407 No\r\n\r\n${'x'.repeat(9_000)}`, 'net.auth'],
  ['speaks another protocol', 'http', 'SSH-2.0-OpenSSH\r\n', 'net.notHttp'],
  ['floods', 'http', 'x'.repeat(9_000), 'net.notHttp'],
  ['hangs up after the greeting', 'socks5', '', 'net.notSocks'],
  ['hangs up after the login', 'socks5', '\x05\x02', 'net.auth'],
  ['answers in HTTP', 'socks5', 'HTTP/1.1 400', 'net.notSocks'],
  ['takes no method', 'socks5', '\x05\xff', 'net.auth'],
])('a server that %s', async (_, scheme, words, verdict) => {
  assert.equal(await probe(scheme, await startOddServer(words), PROXY_LOGIN), verdict);
});

test('gives up on silence', async () => {
  assert.equal(await probe('http', await startOddServer(null), NONE, 50), 'net.timeout');
});
