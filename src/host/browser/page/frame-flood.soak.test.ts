// It wants a quiet computer: on a busy one the page is no faster than the browser, and is rightly left alone.
import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import { openView, until } from '../../../testing/host-contract/desk';
import { createContractDesk, startRealDesk } from '../../../testing/host-contract/real-desk';

test('a page that adds frames without end is ended, and the others go on', async () => {
  const desk = await startRealDesk();
  const run = await desk.start();
  // The run ends before the desk it was started from is stopped.
  onTestFinished(() => run.end().then(desk.stop));
  const contract = createContractDesk(desk, run.host);
  // The witness: a page in another partition, loaded before the flood begins, which has to outlive
  // it.
  const { page: other } = openView(contract, 'persist:other');
  await other.load(`${desk.sites.first}/next`);
  const { page } = openView(contract, 'persist:tests');
  await page.load(`${desk.sites.first}/other`);
  let isGone = false;
  // Listens before the flood starts, so that an early end is not missed.
  page.onProcessGone(() => {
    isGone = true;
  });
  // Ten frames every 20 ms are up to 500 a second, so the 250 that count as a flood are there
  // after about half a second. What remains is for the browser to fall a full second behind. The
  // frames come from the second site, not the page's own.
  await page.mainFrame!.run(`setInterval(() => {
    for (let made = 0; made < 10; made++) {
      const frame = document.createElement('iframe');
      frame.src = '${desk.sites.second}/next';
      document.body.append(frame);
    }
  }, 20)`);
  await until(() => isGone, 'the end of its process', 40_000);
  // The title comes from a script run in the other page, so that page must still answer, not
  // merely exist.
  assert.equal(await other.mainFrame!.run('document.title'), 'next');
});
