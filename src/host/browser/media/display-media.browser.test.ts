import assert from 'node:assert/strict';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { isDrawing, openView, until } from '../../../testing/host-contract/desk';
import { createContractDesk, type RealDesk, startRealDesk } from '../../../testing/host-contract/real-desk';
import type { CaptureChoice, Frame, Page } from '../../api';

let desk: RealDesk;
let run: Awaited<ReturnType<RealDesk['start']>>;
beforeAll(async () => {
  desk = await startRealDesk();
  run = await desk.start(undefined, { 'auto-select-desktop-capture-source': 'Entire screen' });
});
afterAll(async () => {
  await run?.end();
  await desk?.stop();
});
afterEach(() => {
  for (const window of run.host.app.windows()) window.destroy();
});

/** In the page: keeps one colour of the newest frame, beside the pointer, as "rgb" with 0 or 1 for each part. */
const CAPTURE = `(async () => {
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true });
  globalThis.track = stream.getTracks()[0];
  track.onended = () => { globalThis.hasEnded = true };
  const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  new MediaStreamTrackProcessor({ track }).readable.pipeTo(new WritableStream({ write(frame) {
    canvas.drawImage(frame, frame.displayWidth >> 2, frame.displayHeight >> 1, 1, 1, 0, 0, 1, 1);
    globalThis.seen = [...canvas.getImageData(0, 0, 1, 1).data].slice(0, 3).map((part) => part >> 7).join('');
    frame.close();
  } }));
  return stream.getTracks().map(({ kind, readyState }) => kind + ' ' + readyState).join();
})()`;
const paint = (page: Page, colour: string) => page.mainFrame!.run(`document.body.style.background = '${colour}'; 0`);
const sees = (frame: Frame, colour: string) =>
  expect.poll(() => frame.run('globalThis.seen'), { timeout: 8_000 }).toBe(colour);

/** A site that captures whatever `choice` says. */
async function open(choice: () => CaptureChoice | null) {
  const made = openView(createContractDesk(desk, run.host), 'persist:asking');
  made.page.session.permissionAsked(() => choice() !== null);
  made.page.session.captureAsked(choice);
  await made.page.load(desk.sites.first);
  return made;
}
async function openSource(colour: string) {
  const view = run.host.createView({ partition: 'persist:shown', firstScript: 'service-page' });
  await view.page.load(desk.sites.second);
  await paint(view.page, colour);
  return view.page;
}

test('a site sees another page, until either side ends it', async () => {
  const source = await openSource('lime');
  const ended: string[] = [];
  const control = new AbortController();
  const { page } = await open(() => ({
    video: source.mainFrame!,
    signal: control.signal,
    onEnded: () => void ended.push('by the page'),
  }));
  const frame = page.mainFrame!;
  assert.equal(await frame.run(CAPTURE), 'video live');
  await sees(frame, '010');
  assert.equal(await isDrawing(source), true);
  await paint(source, 'blue');
  await sees(frame, '001');

  // As with the browser's own: a copy keeps it going.
  await frame.run('globalThis.copy = track.clone(); track.stop(); 0');
  await new Promise((resolve) => setTimeout(resolve, 1_500));
  assert.deepEqual([ended, await isDrawing(source)], [[], true]);
  await frame.run('copy.stop(); 0');
  await until(() => ended.length > 0, 'the end by the page');
  await expect.poll(() => isDrawing(source)).toBe(false);

  assert.equal(await frame.run(CAPTURE), 'video live');
  control.abort();
  await until(() => frame.run('globalThis.hasEnded'), 'the end by the core');
  assert.deepEqual(ended, ['by the page']);
  await expect.poll(() => isDrawing(source)).toBe(false);
});

test('a frame of another site asks for itself, where the page around it lets it', async () => {
  const source = await openSource('red');
  const asked: string[] = [];
  let isAllowed = true;
  const { page } = await open(() => (isAllowed ? { video: source.mainFrame! } : null));
  page.session.permissionAsked(({ requestingUrl, isMainFrame }) => {
    asked.push(`${new URL(requestingUrl).hostname} ${isMainFrame ? 'top' : 'below'}`);
    return true;
  });
  const top = page.mainFrame!;
  await top.run(`document.body.innerHTML = '<iframe src="${desk.sites.second}" allow="display-capture"></iframe>'; 0`);
  await until(() => top.framesBelow[0]?.url.startsWith(desk.sites.second), 'the frame of another site');
  const below = top.framesBelow[0]!;
  assert.equal(await below.run(CAPTURE), 'video live');
  await sees(below, '100');

  isAllowed = false;
  await assert.rejects(below.run(CAPTURE), /NotAllowedError/);
  assert.deepEqual(asked, ['127.0.0.1 below', '127.0.0.1 below']);

  await top.run(`document.querySelector('iframe').allow = ''; document.querySelector('iframe').src += '/next'; 0`);
  await until(() => top.framesBelow[0]?.url.endsWith('/next'), 'the next page in the frame');
  await assert.rejects(top.framesBelow[0]!.run(CAPTURE), /NotAllowedError/);
  assert.equal(asked.length, 2);
});

test('a site sees the screen that the person has chosen, until the core ends it', async () => {
  const screen = await run.host.chooseScreen('screen');
  assert.deepEqual([screen?.kind, screen?.size], ['screen', run.host.displays.all()[0]!.size]);
  const picture = await screen!.picture({ maxWidth: 320, maxHeight: 180 });
  assert.deepEqual([...picture!.subarray(0, 2)], [0xff, 0xd8]);
  const { page, window } = await open(() => ({ video: screen! }));
  window.maximize();
  await paint(page, 'lime');
  assert.equal(await page.mainFrame!.run(CAPTURE), 'video live');
  await sees(page.mainFrame!, '010');
  await paint(page, 'blue');
  await sees(page.mainFrame!, '001');
  screen!.stop();
  await until(() => page.mainFrame!.run('globalThis.hasEnded'), 'the end of the picture');
});
