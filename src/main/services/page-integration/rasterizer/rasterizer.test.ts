/*
 * Runs the rasterizer with a memory host whose pages answer the drawing script with prepared
 * pixels, so no picture is really drawn. What is tested is the handling around it: the queue, the
 * checks on the answer, the time limits and the life of the hidden window. The tests replace the
 * answer through the setup and watch the window ids to see whether a page was kept, closed or
 * opened anew.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { nullLogger } from '../../../base/logging/logger';
import { createRasterizer } from './rasterizer';

const SVG = '<svg/>';
/**
 * The value fills every byte, not just the alpha ones: 16 by 16 gives 1,024 bytes of 255, or of 0
 * for a picture with nothing to see.
 */
const drawing = (width: number, height = width, alpha = 255) => ({
  width,
  height,
  pixels: Buffer.alloc(width * height * 4, alpha).toString('base64'),
});
const inTwoScales = (side: number) => [drawing(side), drawing(2 * side)];

function setup() {
  const host = createMemoryHost();
  const timers = createManualTimers();
  // Looked up at each drawing, so a test can change the answer while the page stays open.
  let answer: (code: string) => unknown = () => inTwoScales(16);
  host.app.onAllWindowsClosed(() => {});
  host.app.onWindowCreated(({ page }) => {
    if (page) host.drive.page(page).answerCode((code) => answer(code));
  });
  return {
    timers,
    rasterizer: createRasterizer({ ...host, timers, log: nullLogger }),
    answerWith: (next: typeof answer) => void (answer = next),
    windows: () => host.app.windows().map(({ id }) => id),
    request: (url: string) => host.drive.session(host.session('hv-raster')).request({ url }),
  };
}

test('draws for two kinds of screens, in one page that goes when nothing comes any more', async () => {
  const { timers, rasterizer, windows, request } = setup();
  const image = await rasterizer.rasterize(SVG, 16);
  assert.deepEqual(image?.scales, [1, 2]);
  const [window] = windows();
  // One second short of the idle limit. The second drawing starts the 30 seconds again, so the
  // same window is there after 58 seconds and goes one second later.
  timers.advance(29_000);
  await rasterizer.rasterize(SVG, 16);
  timers.advance(29_000);
  assert.deepEqual(windows(), [window]);
  // The page's session lets only data addresses through.
  assert.equal((await request('https://site.example/track.png')).isCancelled, true);
  timers.advance(1_000);
  assert.deepEqual(windows(), []);
});

test('draws one picture after the other', async () => {
  const { timers, rasterizer, answerWith } = setup();
  const finish: Array<(answer: unknown) => void> = [];
  answerWith(() => new Promise((resolve) => finish.push(resolve)));
  const both = [rasterizer.rasterize(SVG, 16), rasterizer.rasterize(SVG, 8)];
  await timers.advanceAsync(0);
  // One resolver means one script was started: the second drawing waits for the first answer.
  assert.equal(finish.length, 1);
  finish[0]?.(inTwoScales(16));
  await timers.advanceAsync(0);
  finish[1]?.(inTwoScales(8));
  assert.deepEqual(
    (await Promise.all(both)).map((image) => image?.size().width),
    [16, 8],
  );
});

/**
 * The page is kept when the answer is well formed but shows nothing. A malformed or late answer
 * throws in the rasterizer, and that closes the window.
 */
const failures: Array<[string, answer: unknown, keepsPage: boolean]> = [
  ['cannot be read', null, true],
  ['is empty', [drawing(16, 16, 0), drawing(32, 32, 0)], true],
  ['comes in another size', inTwoScales(15), false],
  ['comes in one size only', [drawing(16)], false],
  ['has too few pixels', [drawing(16), { ...drawing(32), pixels: 'AAAA' }], false],
  ['is never finished', new Promise(() => {}), false],
];
for (const [name, answer, keepsPage] of failures) {
  test(`has no picture when it ${name}, and draws the next one`, async () => {
    const { timers, rasterizer, answerWith, windows } = setup();
    answerWith(() => answer);
    const nothing = rasterizer.rasterize(SVG, 16);
    // Exactly the drawing limit, which ends the case that never answers. It is far below the idle
    // limit, so a missing window was closed by the failure.
    await timers.advanceAsync(5_000);
    assert.equal(await nothing, null);
    assert.equal(windows().length, keepsPage ? 1 : 0);
    answerWith(() => inTwoScales(16));
    // Needs a new window in the cases that closed theirs.
    assert.ok(await rasterizer.rasterize(SVG, 16));
  });
}

test('opens no page for what is no picture, nor after its end', async () => {
  const { rasterizer, windows } = setup();
  // The address is refused by its type before a job is queued; the drawing after dispose is
  // refused inside its job.
  assert.equal(await rasterizer.rasterizeImage('data:text/html;base64,AAAA', 16), null);
  rasterizer.dispose();
  assert.equal(await rasterizer.rasterize(SVG, 16), null);
  assert.deepEqual(windows(), []);
});
