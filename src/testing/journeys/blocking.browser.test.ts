// A mail page carries ads and trackers from a second site, whose log tells what got through.
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { prepareApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { writeTestBundle } from '../fixtures/test-bundle';

const MAIL = 'gmail-00000a';
/**
 * These eight kinds are in alphabetical order, because they are compared with a sorted list of
 * arrivals. For the same reason ads come before the harmless paths and the tracker comes last.
 */
const ADS = ['fetch', 'frame', 'image', 'script', 'service-worker', 'socket', 'upload', 'worker'].map(
  (kind) => `/ads/${kind}`,
);
const TRACKER = '/track/pixel';
const HARMLESS = ['/plain/image', '/plain/upload'];

async function listen(host: string, serve: RequestListener) {
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  const server = createServer(serve).listen(0, host);
  await once(server, 'listening');
  // Closing alone would wait for connections that the browser keeps open, so they are cut as well.
  onTestFinished(() => void server.close().closeAllConnections());
  return { server, url: `http://${host}:${(server.address() as AddressInfo).port}` };
}

/** The page asks for everything, and then tells its own site that it is done. */
const scriptsFor = (other: string): Record<string, string> => ({
  '/worker.js': `fetch('${other}/ads/worker').catch(() => {}).then(() => postMessage(0))`,
  '/service-worker.js': `onmessage = (event) =>
    event.waitUntil(fetch('${other}/ads/service-worker').catch(() => {}).then(() => event.source.postMessage(0)))`,
  '/page.js': `
    const add = (name, path) => new Promise((done) => {
      document.body.append(Object.assign(document.createElement(name), { src: '${other}' + path, onload: done, onerror: done }));
    });
    const upload = (path) => fetch('${other}' + path, { method: 'POST', body: 'hello' });
    const { serviceWorker } = navigator;
    Promise.allSettled([
      add('script', '/ads/script'), add('img', '/ads/image'), new Promise((done) => addEventListener('load', done)),
      add('img', '${TRACKER}'), add('img', '/plain/image'),
      fetch('${other}/ads/fetch'), upload('/ads/upload'), upload('/plain/upload'),
      new Promise((done) => { new WebSocket('${other.replace('http', 'ws')}/ads/socket').onerror = done }),
      new Promise((done) => { new Worker('/worker.js').onmessage = done }),
      new Promise((done) => {
        serviceWorker.onmessage = done;
        serviceWorker.register('/service-worker.js').then(() => serviceWorker.ready).then(({ active }) => active.postMessage(0));
      }),
    ]).then(() => fetch('/done'));`,
});

test('ads and trackers never arrive, follow their switches, and are counted', async () => {
  const arrived = new Set<string>();
  // A different host makes this a second site to the page. It notes each path that arrives, allows
  // reading from any origin, and forbids caching so that every visit asks again.
  const other = await listen('127.0.0.2', ({ url = '' }, response) => {
    arrived.add(url);
    response.writeHead(200, { 'Access-Control-Allow-Origin': '*', 'Cache-Control': 'no-store' }).end();
  });
  // A WebSocket arrives as an upgrade and not as an ordinary request. Destroying the connection
  // fires the error that the page waits for.
  other.server.on('upgrade', ({ url = '' }, socket) => arrived.add(url) && socket.destroy());
  const scripts = scriptsFor(other.url);
  const visits: string[][] = [];
  const own = await listen('127.0.0.1', ({ url = '' }, response) => {
    if (url === '/done') {
      // Closes the account of one visit: the sorted arrivals are stored and the set is emptied, so
      // nothing counts towards the next. The page waits for its load event before it says it is
      // done, which includes the frame.
      visits.push([...arrived].sort());
      arrived.clear();
    }
    // The page's own policy forbids all styles, so the banner disappears only if hiding it does
    // not depend on what the page permits.
    response.writeHead(200, {
      'Content-Type': url in scripts ? 'text/javascript' : 'text/html',
      'Content-Security-Policy': "style-src 'none'",
    });
    // Any path that is not a script gets the page itself, including the answer to “/done”, which
    // nobody reads.
    response.end(
      scripts[url] ??
        `<p class="banner">Buy</p><iframe src="${other.url}/ads/frame"></iframe><script src="/page.js"></script>`,
    );
  });
  // Takes the oldest visit not yet looked at. Each call uses up one, so every load of the page
  // needs its own check.
  const nextVisit = () => until(() => visits.shift(), 'a load of the page', 60_000);

  const app = await prepareApplication({
    services: [{ id: MAIL, type: 'gmail' }],
    serviceUrls: { gmail: own.url },
    settings: { privacy: { adblock: true } },
  });
  onTestFinished(app.stop);
  // The filter lists have to lie in the application's folder before it starts.
  await writeTestBundle(join(app.appFolder, 'resources/adblock'));
  await app.start();

  assert.deepEqual(await nextVisit(), HARMLESS);
  const page = await app.pageOf(MAIL);
  // The page cannot be asked in the middle of a reload. Null then stands for no answer, and the
  // poll goes on.
  const isBannerShown = () => page.evaluate(`document.querySelector('.banner')?.checkVisibility()`).catch(() => null);
  await expect.poll(isBannerShown).toBe(false);

  const { ui } = app;
  // The eight ads and the tracker make 9, and the chip, its panel and the settings all have to
  // show that number.
  const blocked = ADS.length + 1;
  const chip = ui.getByTestId('adblock-chip');
  await expect.poll(() => chip.getAttribute('aria-label')).toContain(`${blocked} requests blocked`);
  await chip.click();
  await ui.getByText(`${blocked} requests blocked in this service`).waitFor();
  await ui.getByRole('button', { name: 'General blocker settings' }).click();
  await ui.getByText(`${blocked} blocked`, { exact: true }).waitFor();
  await ui.getByText('Filter lists: Test ads, Test trackers').waitFor();

  // Nothing here reloads the page, so the wait for the next visit also proves that the switch does
  // so. With trackers allowed, one more path arrives.
  await ui.getByRole('switch', { name: 'Also block trackers' }).click();
  assert.deepEqual(await nextVisit(), [...HARMLESS, TRACKER]);
  // With blocking off, all eleven paths arrive and the banner is back.
  await ui.getByRole('switch', { name: 'Block ads and trackers' }).click();
  assert.deepEqual(await nextVisit(), [...ADS, ...HARMLESS, TRACKER]);
  await expect.poll(isBannerShown).toBe(true);
  // Switching back on blocks the ads again, while the tracker still gets through: its own switch
  // kept its setting.
  await ui.getByRole('switch', { name: 'Block ads and trackers' }).click();
  assert.deepEqual(await nextVisit(), [...HARMLESS, TRACKER]);
});
