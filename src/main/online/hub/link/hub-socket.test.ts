/*
 * Pairs a hub client with a local test hub and puts a TLS front, a proxy or both between them.
 * `setup` builds that way and pairs; each test then waits for a state and judges it by
 * `lastError`, by the frames or paths the hub saw, or by what the proxy was asked. Some tests move
 * the client's clock by hand while polls wait in real time. The last table tests the reading of
 * proxy rules alone.
 */
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { PROXY_LOGIN, startMicrosocks } from '../../../../testing/fixtures/network/real-proxies';
import {
  type Certificate,
  makeCertificate,
  startTestProxy,
  startTlsFront,
} from '../../../../testing/fixtures/test-gateways';
import { startTestHubClient } from '../../../../testing/fixtures/test-hub-client';
import { parseProxyResult } from './proxy-rule';

/**
 * The client trusts the first and the third, so `unknown` fails for its issuer and `ofAnother`
 * only for the name in it.
 */
const [good, unknown, ofAnother] = [makeCertificate(), makeCertificate(), makeCertificate('DNS:other.example')];
type Way = { tls?: Certificate; proxy?: Parameters<typeof startTestProxy>[0] };

async function setup(way: Way) {
  const proxy = way.proxy && (await startTestProxy(way.proxy));
  // The port is known only inside the callback, which fills this in before the await below ends.
  let host = '';
  const t = await startTestHubClient(async (port) => {
    const front = way.tls && (await startTlsFront(port, way.tls));
    onTestFinished(() => front?.stop());
    host = `127.0.0.1:${front?.port ?? port}`;
    const hubUrl = `${front ? 'https' : 'http'}://${host}`;
    return { hubUrl, tlsCa: () => [good.cert, ofAnother.cert], resolveProxy: async () => proxy?.rule ?? 'DIRECT' };
  });
  // The client stops first, so that its connections are closed before the proxy goes.
  onTestFinished(() => t.stop().then(proxy?.stop));
  // Behind a TLS front the client names the front's port, not the hub's own. The hub must accept
  // that host before the pairing, which is the first request.
  t.rig.server.allowHost(host);
  await t.hub.pair(t.newCode());
  return { t, proxy, host };
}

test.each<[string, Way]>([
  ['TLS', { tls: good }],
  ['an HTTP proxy', { proxy: {} }],
  ['TLS through an HTTP proxy', { tls: good, proxy: {} }],
  ['TLS through an HTTPS proxy', { tls: good, proxy: { certificate: good } }],
])('frames go both ways over %s', async (_, way) => {
  const { t, proxy, host } = await setup(way);
  await t.reaches('connected');
  // `connected` needs a hello from the hub, so this frame proves the other direction.
  await expect.poll(() => t.rig.frames('inventory').length, { timeout: 15_000 }).toBe(1);
  const headers = `Host: ${host}\r\nUser-Agent: Halvana/1.2.3 (linux; x64)\r\nProxy-Connection: keep-alive`;
  // The whole list is compared: one tunnel was asked for, and its head holds no Authorization, so
  // the proxy never sees the token.
  if (proxy) expect(proxy.requests).toEqual([`CONNECT ${host} HTTP/1.1\r\n${headers}\r\n\r\n`]);
});

test('frames go through a SOCKS5 proxy with the login that the system names, and without it that is told', async () => {
  const proxy = await startMicrosocks();
  onTestFinished(proxy.stop);
  const { username, password } = PROXY_LOGIN;
  // Each attempt asks `resolveProxy` anew, so a login set later counts from the next retry.
  let login = '';
  const t = await startTestHubClient({ resolveProxy: async () => `SOCKS5 ${login}127.0.0.1:${proxy.port}` });
  onTestFinished(() => t.stop());
  await t.hub.pair(t.newCode());
  expect((await t.reaches('disconnected')).lastError).toMatch(/requires a login/);
  login = `${username}:${password}@`;
  t.waitForRetry();
  await t.reaches('connected');
});

const answering = (status: string) => ({ tls: good, proxy: { refusal: `HTTP/1.1 ${status}\r\n\r\n` } });
// The 20,000 characters of the last row hold no line end, so the head of the answer never becomes
// complete.
test.each<[string, Way, RegExp]>([
  ['an unknown authority', { tls: unknown }, /certificate couldn't be verified/],
  ["another host's certificate", { tls: ofAnother }, /certificate couldn't be verified/],
  ["another host's certificate behind a proxy", { tls: ofAnother, proxy: {} }, /certificate couldn't be verified/],
  [
    'a proxy with a bad certificate',
    { tls: good, proxy: { certificate: unknown } },
    /certificate couldn't be verified/,
  ],
  ['a proxy that wants a login', answering('407 Login'), /requires a login.*127\.0\.0\.1:/],
  ['a proxy that refuses', answering('502 No'), /proxy refused/],
  ['a proxy that never stops talking', { proxy: { refusal: 'x'.repeat(20_000) } }, /proxy refused/],
])('%s is told, and the token goes nowhere', async (_, way, text) => {
  const { t } = await setup(way);
  expect((await t.reaches('disconnected')).lastError).toMatch(text);
  // The token travels in the upgrade request; had one got through, a second path would stand here.
  expect(t.rig.requests.map(({ path }) => path)).toEqual(['/v1/device/pair']);
});

test('a silent proxy is given up, and at a quit its connection does not linger', async () => {
  const { t, proxy } = await setup({ proxy: { refusal: '' } });
  const requests = expect.poll(() => proxy!.requests.length, { timeout: 15_000 });
  // The attempt must be under way before the clock is moved, or there would be nothing to time
  // out.
  await requests.toBe(1);
  t.timers.advance(15_000);
  expect((await t.reaches('disconnected')).lastError).toMatch(/proxy refused/);
  t.waitForRetry();
  await requests.toBe(2);
  // The second attempt is still waiting for the proxy here, so stopping has to end a tunnel that
  // is not yet built.
  await t.hub.stop();
  await expect.poll(proxy!.openSockets, { timeout: 15_000 }).toBe(0);
});

test('a hub that names no subprotocol is still a hub', async () => {
  // With `false` the server sends no subprotocol header, which `ws` on the client's side would
  // treat as a failed handshake.
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0, handleProtocols: () => false });
  await new Promise((resolve) => server.once('listening', resolve));
  let extensions: string | undefined;
  server.on('connection', (socket, { headers }) => {
    extensions = headers['sec-websocket-extensions'];
    socket.send('{"v":1,"type":"hello","device_id":"d"}');
  });
  const hubUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const t = await startTestHubClient({ hubUrl });
  onTestFinished(() => t.stop().then(() => server.close()));
  await t.hub.pair(t.newCode());
  await t.reaches('connected');
  expect(t.lines.join()).toContain('tidak menyetujui subprotokol');
  expect(extensions).toBeUndefined();
});

test.each<[string, () => Promise<string>]>([
  ['is not found out in time', () => new Promise(() => {})],
  ['cannot be used', async () => 'PROXY 127.0.0.1:0'],
])('while the way %s, nothing goes to the hub', async (_, resolveProxy) => {
  const t = await startTestHubClient({ resolveProxy });
  onTestFinished(() => t.stop());
  await t.hub.pair(t.newCode());
  // Exactly the time that a proxy lookup is given; the second row fails without it.
  t.timers.advance(5_000);
  expect((await t.reaches('disconnected')).lastError).toMatch(/proxy refused/);
  expect(t.rig.requests.map(({ path }) => path)).toEqual(['/v1/device/pair']);
});

// Only the first entry counts, whatever follows the semicolon. Without a port, `https` gives 443
// and `PROXY` 80. In `me:p%40ss@office` the login is decoded after the split, giving `p@ss`; 70000
// is above 65535, so that rule is unsupported.
test.each([
  ['PROXY office:8080; DIRECT', { kind: 'proxy', host: 'office', port: 8_080, secure: false }],
  ['https [::1]', { kind: 'proxy', host: '::1', port: 443, secure: true }],
  ['direct; PROXY office:1', { kind: 'direct' }],
  ['socks5 office:1080', { kind: 'socks', host: 'office', port: 1_080, secure: false }],
  [
    'PROXY me:p%40ss@office',
    { kind: 'proxy', host: 'office', port: 80, secure: false, login: { user: 'me', password: 'p@ss' } },
  ],
  ['SOCKS4 office:1080', { kind: 'unsupported', scheme: 'SOCKS4' }],
  ['PROXY office:70000', { kind: 'unsupported', scheme: 'PROXY' }],
])('the rule %s', (rule, read) => expect(parseProxyResult(rule)).toEqual(read));
