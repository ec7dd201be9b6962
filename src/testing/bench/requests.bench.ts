// Measures what the router costs: a page asks for many small files, as a service and in the same browser by itself.
import { once } from 'node:events';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { Host } from '../../host/api';
import { findBrowser } from '../../host/browser/process/find-browser';
import { makeCertificate } from '../fixtures/network/test-certificate';
import { type Figure, median } from './figure';
import { type Desktop, withHost } from './with-host';

const REQUESTS = 300;
const ROUNDS = 15;
const WARM_ROUNDS = 2;

/** Nothing drives the page but its site, so that nothing has to be attached to the plain browser. */
const PAGE = `<script type="module">
  const who = location.search.slice(1);
  for (let ms = 0; ; ) {
    await fetch('/turn?' + who + '=' + ms);
    const startedAt = performance.now();
    await Promise.all(Array.from({ length: ${REQUESTS} }, (_, n) => fetch('/file/' + n).then((file) => file.text())));
    ms = performance.now() - startedAt;
  }
</script>`;

/** On a thread of its own: the router runs on this one. It tells when a page waits, and lets it go when told. */
const SITE = `
  const { parentPort, workerData: { page, tls } } = require('node:worker_threads');
  const waiting = new Map();
  function serve({ url }, response) {
    const [, who, ms] = url.match(/^\\/turn\\?(\\w+)=(.*)/) ?? [];
    response.setHeader('Cache-Control', 'no-store');
    response.setHeader('Content-Type', 'text/html');
    if (!who) return response.end(url.startsWith('/?') ? page : 'x'.repeat(2000));
    waiting.set(who, response);
    parentPort.postMessage(Number(ms));
  }
  parentPort.on('message', (who) => waiting.get(who).end());
  const server = tls ? require('node:http2').createSecureServer(tls, serve) : require('node:http').createServer(serve);
  server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port));`;

export const measure = () => withHost(measureRouter, ['ignore-certificate-errors']);

async function measureRouter(host: Host, desktop: Desktop): Promise<Figure[]> {
  const { folder, environment } = desktop;

  async function measure(scheme: 'http' | 'https') {
    const workerData = { page: PAGE, tls: scheme === 'https' && makeCertificate(folder) };
    const site = new Worker(SITE, { eval: true, workerData });
    const hear = async () => (await once(site, 'message'))[0] as number;
    const address = `${scheme}://127.0.0.1:${await hear()}/`;
    const { page } = host.createView({ partition: `persist:${scheme}` });
    page.session.setHome(address);
    await Promise.all([hear(), page.load(`${address}?ours`)]);
    const browser = desktop.start(findBrowser({ platform: process.platform, environment }).file, [
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ...['--no-first-run', '--password-store=basic', '--ignore-certificate-errors', '--disable-background-networking'],
      ...[`--user-data-dir=${join(folder, scheme)}`, `${address}?browsers`],
    ]);
    await hear();
    const times = { ours: [] as number[], browsers: [] as number[] };
    for (let round = -WARM_ROUNDS; round < ROUNDS; round++) {
      for (const who of ['ours', 'browsers'] as const) {
        site.postMessage(who);
        const ms = await hear();
        if (round >= 0) times[who].push(ms);
      }
    }
    page.close();
    browser.kill();
    await Promise.all([once(browser, 'exit'), site.terminate()]);
    return { unit: 'ms', ours: median(times.ours), browsers: median(times.browsers) };
  }

  host.createWindow({ kind: 'main', page: { partition: '' } }); // views load only in a window
  return [
    // Without an aim: each byte takes one more way through a socket, and a bare relay in C costs 1.5 to 1.8 times already.
    { name: `${REQUESTS} small requests, TLS`, ...(await measure('https')) },
    { name: `${REQUESTS} small requests, plain`, ...(await measure('http')) },
  ];
}
