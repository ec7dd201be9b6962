import assert from 'node:assert/strict';
import { afterAll, beforeAll, test } from 'vitest';
import { openView } from '../../../testing/host-contract/desk';
import { createContractDesk, type RealDesk, startRealDesk } from '../../../testing/host-contract/real-desk';

const AGENT = 'Own/1.0';
const SCRIPTS: Record<string, string> = {
  '/worker.js': 'postMessage(navigator.userAgent)',
  '/outer.js': `new Worker('/worker.js').onmessage = ({ data }) => postMessage(data)`,
  '/worklet.js': `registerProcessor('quiet', class extends AudioWorkletProcessor { process() {} })`,
  '/service.js': `onfetch = (event) => event.respondWith(fetch('/agent'))`,
};
let desk: RealDesk;

beforeAll(async () => {
  desk = await startRealDesk(({ url = '', headers }, response) => {
    if (url === '/agent') response.writeHead(200, { 'Content-Type': 'text/html' }).end(headers['user-agent']);
    else if (SCRIPTS[url]) response.writeHead(200, { 'Content-Type': 'text/javascript' }).end(SCRIPTS[url]);
    return response.headersSent;
  });
});
afterAll(() => desk?.stop());

async function start() {
  const run = await desk.start();
  run.host.session('persist:workers').setUserAgent(AGENT);
  const { page } = openView(createContractDesk(desk, run.host), 'persist:workers');
  await page.load(desk.sites.first);
  return { ...run, page, ask: (code: string) => page.mainFrame!.run(code) };
}

test('workers of every kind run, and a service worker may make the first request after a restart', async () => {
  const first = await start();
  const hear = (file: string) =>
    `new Promise((done) => { new Worker('${file}').onmessage = ({ data }) => done(data) })`;
  assert.equal(await first.ask(hear('/worker.js')), AGENT);
  assert.equal(await first.ask(hear('/outer.js')), AGENT);
  await first.ask(`new AudioContext().audioWorklet.addModule('/worklet.js')`);
  await first.ask(
    `navigator.serviceWorker.register('/service.js').then(() => navigator.serviceWorker.ready).then(() => 0)`,
  );
  await first.page.load(desk.sites.first);
  assert.equal(await first.ask('document.body.textContent'), AGENT);
  await first.end();

  const second = await start();
  assert.equal(await second.ask('document.body.textContent'), AGENT);
  await second.end();
  assert.deepEqual(desk.errors, []);
});
