// Measures a large download in a page through a SOCKS5 proxy and through the tunnel, beside an HTTP proxy.
// The tunnel's figure includes its peer, which runs on this computer too.
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { nullLogger as log } from '../../main/base/logging/logger';
import { type ActiveEndpoint, localEndpoint } from '../../main/privacy/network/endpoints/endpoint-spec';
import { startSidecar } from '../../main/privacy/network/endpoints/sidecar';
import { proxyConfigFor } from '../../main/privacy/network/profiles/proxy-config';
import { PROXY_LOGIN, startMicrosocks, startSquid } from '../fixtures/network/real-proxies';
import { buildTunnelCommand, startWireguardPeer } from '../fixtures/network/wireguard-peer';
import { startRealDesk } from '../host-contract/real-desk';
import { type Figure, median } from './figure';

/**
 * In the site's script, `<< 20` turns this into 67,108,864 bytes. They are random, so compression
 * on the way cannot make the download smaller.
 */
const MEBIBYTES = 64;
const ROUNDS = 5;

/** On a thread of its own: the router runs on this one. */
const SITE = `
  const { parentPort, workerData } = require('node:worker_threads');
  const large = require('node:crypto').randomBytes(${MEBIBYTES} << 20);
  const server = require('node:https').createServer(workerData, ({ url }, response) => {
    response.writeHead(200, { 'Cache-Control': 'no-store', 'Content-Type': 'text/html' }).end(url === '/large' ? large : '.');
  });
  server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port));`;

/**
 * Reads the body to its end and throws it away, so the time covers the whole download and not just
 * the arrival of the headers. The address is relative: the page must already be loaded from the
 * site.
 */
const DOWNLOAD = `(async () => {
  const startedAt = performance.now();
  await (await fetch('/large')).body.pipeTo(new WritableStream());
  return performance.now() - startedAt;
})()`;

export async function measure(): Promise<Figure[]> {
  const [desk, squid, socks, peer] = await Promise.all([
    startRealDesk(),
    startSquid(),
    startMicrosocks(),
    startWireguardPeer(),
  ]);
  const site = new Worker(SITE, { eval: true, workerData: squid.certificate });
  // The site reports its port once it listens. The system picks the port, so nothing that needs it
  // can be set up earlier.
  const [port] = await once(site, 'message');
  await peer.passOn(port);
  const tunnel = await startSidecar({ cmd: buildTunnelCommand(), config: peer.config, log });
  // The order counts: the first is the yardstick, and the other two are matched by position with
  // the names in the result.
  const endpoints: Array<Pick<ActiveEndpoint, 'proxy' | 'auth'>> = [
    { proxy: { scheme: 'http', host: '127.0.0.1', port: squid.port }, auth: PROXY_LOGIN },
    { proxy: { scheme: 'socks5', host: '127.0.0.1', port: socks.port }, auth: PROXY_LOGIN },
    localEndpoint(tunnel),
  ];
  // The switch makes the browser accept the site's certificate, which the site's server takes from
  // `squid`.
  const { host, end } = await desk.start(undefined, { 'ignore-certificate-errors': undefined });
  try {
    host.createWindow({ kind: 'main', page: { partition: '' } }); // views load only in a window
    host.app.loginAsked((question) => {
      // The port alone tells which proxy is asking for a login, which works because all of them
      // listen on the same computer, each on its own port.
      const { username, password } = endpoints.find(({ proxy }) => proxy.port === question.port)!.auth!;
      return { user: username, password };
    });
    const ways = await Promise.all(
      endpoints.map(async ({ proxy }) => {
        // A partition for each way gives it its own session; in a shared one, the last proxy set
        // would serve all the pages.
        const { page } = host.createView({ partition: `persist:through-${proxy.port}` });
        // Has to be done before the page loads, so that its first connection already goes through
        // the proxy.
        await page.session.setProxy(proxyConfigFor(proxy, []));
        await page.load(`https://localhost:${port}/`);
        return { page, times: [] as number[] };
      }),
    );
    // One download at a time, and the ways in turns: side by side they would take the processor
    // from each other, and a busy spell would hit only one of them.
    for (let round = 0; round < ROUNDS; round++) {
      for (const { page, times } of ways) times.push((await page.mainFrame!.run(DOWNLOAD)) as number);
    }
    // `Promise.all` keeps the order of `endpoints`, so the first median belongs to the HTTP proxy
    // and `others` holds SOCKS5 and then the tunnel.
    const [plain, ...others] = ways.map(({ times }) => median(times));
    return ['a SOCKS5 proxy', 'the tunnel'].map((way, at) => ({
      name: `${MEBIBYTES} MiB through ${way}`,
      unit: 'ms',
      ours: others[at]!,
      browsers: plain,
      besideName: 'HTTP proxy',
    }));
  } finally {
    // The browser goes first, while the proxies and the site that its pages use are still there.
    await end();
    await Promise.all([tunnel.stop(), site.terminate(), peer.stop(), socks.stop(), squid.stop(), desk.stop()]);
  }
}
