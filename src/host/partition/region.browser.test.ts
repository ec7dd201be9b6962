import assert from 'node:assert/strict';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openView } from '../../testing/host-contract/desk';
import { createContractDesk, type RealDesk, startRealDesk } from '../../testing/host-contract/real-desk';
import type { Host, Page } from '../api';

const HEADER = 'de-DE,de;q=0.9,en;q=0.8';
const IN_BERLIN = ['Europe/Berlin', -60, 'de-DE', 'de-DE,de,en', HEADER];

/** What a script finds in its very first line, and what its site hears. */
const FACTS = `(async () => {
  const { timeZone, locale } = Intl.DateTimeFormat().resolvedOptions();
  const found = [timeZone, new Date('2025-01-01').getTimezoneOffset(), locale, navigator.languages.join()];
  return [...found, await (await fetch('/language')).text()];
})()`;
const FILES: Record<string, string> = {
  '/page': `<script>window.facts = ${FACTS}; facts.then((found) => parent.postMessage(found, '*'))</script>`,
  '/eager': `<script>fetch('/language').then(async (answer) => opener.postMessage(await answer.text(), '*'))</script>`,
  '/worker.js': `${FACTS}.then((found) => postMessage(found))`,
  '/shared.js': `const facts = ${FACTS}; onconnect = async ({ source }) => source.postMessage(await facts)`,
  '/service.js': `const facts = ${FACTS}; onmessage = async ({ source }) => source.postMessage(await facts)`,
};
/** The languages in which it was asked for. */
let serviceScript: string | undefined;
let desk: RealDesk;
let host: Host;
let end: () => Promise<unknown>;

beforeAll(async () => {
  desk = await startRealDesk(({ url = '', headers }, response) => {
    if (url === '/service.js') serviceScript = headers['accept-language'];
    const type = url.endsWith('.js') ? 'text/javascript' : 'text/html';
    const body = url === '/language' ? headers['accept-language'] : FILES[url];
    if (body) response.writeHead(200, { 'Content-Type': type }).end(body);
    return response.headersSent;
  });
  ({ host, end } = await desk.start());
});
afterAll(async () => {
  await end?.();
  await desk?.stop();
});

test('pages, frames and workers of every kind are in the region from their first line on, and popups too', async () => {
  const { first, second } = desk.sites;
  const { page } = openView(createContractDesk(desk, host), 'persist:region');
  const { session } = page;
  const ask = (code: string) => page.mainFrame!.run(code);
  const hear = (source: string, begin = '') =>
    ask(`new Promise((done) => { ${source}.onmessage = ({ data }) => done(data); ${begin} })`);
  page.mayOpenWindow(() => ({ isAllowed: true, window: {} }));
  /** The host reaches a popup only once its first document is there. */
  async function askPopup(site: string) {
    const ready = new Promise<Page>((resolve) => {
      page.onWindowOpened(({ window }) => window.page!.onDocumentReady(() => resolve(window.page!)));
    });
    await ask(`void open('${site}')`);
    const popup = await ready;
    return popup.mainFrame!.run(FACTS).finally(() => popup.close());
  }
  await page.load(`${first}/page`);
  const own = await ask('facts');

  session.setRegion({ timeZone: 'Europe/Berlin', languages: ['de-DE', 'de', 'en'] });
  session.setLanguages([]);
  for (const address of [`${first}/page`, `${second}/page`, `${first}/page`, `${first}/page`]) {
    await page.load(address);
    assert.deepEqual(await ask('facts'), IN_BERLIN, address);
  }
  await page.load(first); // one that tells itself nothing
  const frame = `document.body.append(Object.assign(document.createElement('iframe'), { src: '${second}/page' }))`;
  const register = `navigator.serviceWorker.register('/service.js');
    navigator.serviceWorker.ready.then(({ active }) => active.postMessage(0))`;
  const found = {
    frame: await hear('window', frame),
    popup: await askPopup(first),
    foreignPopup: await askPopup(second),
    worker: await hear(`new Worker('/worker.js')`),
    sharedWorker: await hear(`new SharedWorker('/shared.js').port`),
    serviceWorker: await hear('navigator.serviceWorker', register),
  };
  assert.deepEqual(found, Object.fromEntries(Object.keys(found).map((name) => [name, IN_BERLIN])));
  assert.equal(serviceScript, HEADER);
  for (const site of [first, second]) assert.equal(await hear('window', `open('${site}/eager')`), HEADER, site);
  assert.deepEqual(
    await ask(`open('').eval(${JSON.stringify(FACTS)})`),
    IN_BERLIN,
    'a popup that the page fills itself',
  );
  assert.equal(await (await session.fetch(`${first}/language`)).text(), HEADER);

  session.setRegion({ timeZone: null, languages: [] });
  const loadAgain = () => page.load(`${first}/page`).then(() => ask('facts'));
  await expect.poll(loadAgain).toEqual(own);
  assert.deepEqual(desk.errors, []);
});
