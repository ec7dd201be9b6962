// An upload of 100 MB of zeros, which as a message of the browser is longer than any text can be.
import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import { startRealDesk } from '../../testing/host-contract/real-desk';

const BYTES = 100_000_000;

test('a large upload arrives, also when the core is asked about it', async () => {
  const desk = await startRealDesk((request, response) => {
    if (request.method !== 'POST') return false;
    request.resume().on('end', () => response.end(request.headers['content-length']));
    return true;
  });
  const { host, end } = await desk.start();
  onTestFinished(() => end().then(desk.stop));
  const { page } = host.createView({ partition: 'uploads' });
  page.session.setUserAgent('Mozilla/5.0 Gecko/20100101 Firefox/140.0');
  page.session.setLanguages(['id']);
  await page.load(desk.sites.first);

  for (const how of ['unasked', 'asked']) {
    const startedAt = performance.now();
    const upload = `fetch('/', { method: 'POST', body: new Uint8Array(${BYTES}) }).then((answer) => answer.text())`;
    assert.equal(await page.mainFrame?.run(upload), String(BYTES));
    const peakMb = Math.round(process.resourceUsage().maxRSS / 1024);
    console.log(`${how}: ${Math.round(performance.now() - startedAt)} ms, the core's peak ${peakMb} MB`);
    page.session.beforeRequest(() => ({}));
  }
  assert.deepEqual(desk.errors, []);
});
