// Over the host's real sessions: their own requests need no browser.
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, test } from 'vitest';
import { createHost } from '../../../../host/host';
import { PROXY_LOGIN, type Squid, startSquid } from '../../../../testing/fixtures/network/real-proxies';
import { makeCertificate } from '../../../../testing/fixtures/network/test-certificate';
import { nullLogger } from '../../../base/logging/logger';
import { proxyConfigFor } from '../profiles/proxy-config';
import { createNetworkPlatform } from './network-platform';
import { emulatedLanguages } from './network-view';
import type { FetchViaOptions } from './platform-contract';

/**
 * Holds the certificate and the host's user data; afterAll removes both.
 */
const folder = mkdtempSync(join(tmpdir(), 'hv-platform-'));
const certificate = makeCertificate(folder);
const host = createHost({
  appFolder: resolve(import.meta.dirname, '../../../../..'),
  userDataFolder: folder,
  environment: { PATH: process.env.PATH },
  endProcess() {},
});

/** Also a resolver, which knows every name at "/known" and none at "/unknown". */
const site = createServer(certificate, async (request, response) => {
  // The branches don't return, so "/ip", "/large" and "/moved" answer and then leave at the
  // "known" check. "/silent" leaves there without any answer, which is what the timeout case
  // needs.
  const { url, socket } = request;
  const question = await buffer(request);
  if (url === '/ip') response.setHeader('X-Twice', ['a', 'b']).end(socket.remoteAddress);
  if (url === '/large') response.end('x'.repeat(5_000));
  if (url === '/moved') response.writeHead(302, { Location: '/ip' }).end();
  if (!url?.endsWith('known')) return;
  const record =
    url === '/known' && question.at(-3) === 1 ? [0xc0, 12, 0, 1, 0, 1, 0, 0, 0, 9, 0, 4, 127, 0, 0, 1] : [];
  // isDohCheckAnswer reads this head: the low half of the fourth byte must be 0, which only
  // "/known" gives, and the eighth byte counts the records, 1 or 0.
  const head = [0, 0, 0x81, url === '/known' ? 0 : 3, 0, 1, 0, record.length && 1, 0, 0, 0, 0];
  response.end(Buffer.from([...head, ...question.subarray(12), ...record]));
});
/**
 * A function, because the port exists only once the site listens.
 */
const address = (path: string, name = '127.0.0.1') => `https://${name}:${(site.address() as AddressInfo).port}${path}`;
let squid: Squid;

beforeAll(async () => {
  // Port 0 lets the system choose a free one.
  await once(site.listen(0, '127.0.0.1'), 'listening');
  squid = await startSquid({ certificate });
  host.session('').trustAuthority(certificate.cert);
});
afterAll(async () => {
  // Requests to "/silent" are never answered; their connections are cut so that the site can
  // close.
  site.closeAllConnections();
  site.close();
  // Undefined when beforeAll failed before the proxy had started.
  await squid?.stop();
  rmSync(folder, { recursive: true, force: true });
});

test.each(['http', 'https'] as const)(
  'a test session reaches nothing until it is given a real %s proxy',
  async (scheme) => {
    const platform = createNetworkPlatform({ host, log: nullLogger });
    const session = platform.testSession(scheme);
    const port = scheme === 'http' ? squid.port : squid.tlsPort;
    const fetch = (path: string, change: Partial<FetchViaOptions> = {}) =>
      platform.fetchVia(session, address(path), {
        timeoutMs: 15_000,
        maxBytes: 4_096,
        // The login goes only to the proxy under test, known by its port.
        proxyAuth: (asker) => (asker.port === port ? PROXY_LOGIN : null),
        ...change,
      });
    // No proxy has been set yet, so the closed route of a fresh test session must fail here.
    await assert.rejects(fetch('/ip'), /ERR_PROXY_CONNECTION_FAILED/);

    await session.setProxy(proxyConfigFor({ scheme, host: '127.0.0.1', port }, []));
    const { status, body, headers } = await fetch('/ip');
    // The body is the address that the site saw. Finding the proxy's there proves that the request
    // did not go directly.
    assert.deepEqual([status, body, headers['x-twice']], [200, squid.seenAs, 'a, b']);
    await assert.rejects(fetch('/ip', { proxyAuth: () => ({ ...PROXY_LOGIN, password: 'wrong' }) }), /ERR_PROXY_AUTH/);
    // 5,000 characters against a limit of 4,096.
    await assert.rejects(fetch('/large'), /terlalu besar/);
    await assert.rejects(fetch('/moved'), /REDIRECT/);
    await assert.rejects(fetch('/silent', { timeoutMs: 50 }), /ERR_TIMED_OUT/);
  },
);

test('the resolver is checked, and then asked for the names of direct connections', async () => {
  const withResolver = (path: string) => createNetworkPlatform({ host, log: nullLogger, dohUrl: address(path) });
  // The site answers this with status 200 too, so the refusal comes from the content of the
  // answer.
  assert.equal(await withResolver('/unknown').checkSecureDns(), false);
  const platform = withResolver('/known');
  assert.equal(await platform.checkSecureDns(), true);
  // The order matters: setStrict does nothing while secure DNS is off.
  platform.setSecureDns(true);
  platform.setSecureDnsStrict(true);
  // The name has led to our site, whose certificate is for another.
  await assert.rejects(
    host.session('hv-doh-check').fetch(address('/ip', 'chat.example'), { credentials: 'omit' }),
    /ERR_CERT_COMMON_NAME_INVALID/,
  );
});

// The star goes, "EN-us" repeats "en-US" in another case, and "fr" with weight 0 is not wanted.
// "id" comes last for its weight of 0.5, though it was named first.
test.each([
  ['id;q=0.5,en-US,*,fr;q=0,EN-us;q=0.9', ['en-US', 'id']],
  ['*', []],
  [null, []],
])('the languages of %s', (value, languages) => assert.deepEqual(emulatedLanguages(value), languages));
