// A person's own clicks: a meeting asks for the screen, they pick what it gets, and end it again.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { type Application, type ApplicationSetup, startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { invoke } from '../desk/two-applications';
import { PROXY_LOGIN, startMicrosocks } from '../fixtures/network/real-proxies';
import { startSite } from '../fixtures/test-sites';

const [MEET, BOARD] = ['google-meet-000001', 'slack-000002'] as const;
const [GREEN, BLUE] = ['010', '001'] as const;
const SOON = { timeout: 15_000 };
/** On the screen. */
const BROWSERS_STOP = [788, 867] as const;

/** Keeps the colour at the left of the newest picture, as "rgb" with 0 or 1 for each part. */
const MEETING = `<button onclick="share()">Present</button>
<iframe src="/frame" allow="display-capture" style="width:100%;height:120px"></iframe><script>
if (location.pathname === '/frame') document.querySelector('iframe').remove();
async function share() {
  try {
    const [track] = (await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true })).getTracks();
    track.onended = () => { seen = 'ended' };
    const dot = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
    new MediaStreamTrackProcessor({ track }).readable.pipeTo(new WritableStream({ write(frame) {
      dot.drawImage(frame, frame.displayWidth >> 3, frame.displayHeight >> 1, 1, 1, 0, 0, 1, 1);
      seen = [...dot.getImageData(0, 0, 1, 1).data].slice(0, 3).map((part) => part >> 7).join('');
      frame.close();
    } }));
  } catch (error) { seen = error.name }
}
var seen = '';
</script>`;
const WHITEBOARD = `<style>body { background: rgb(0, 255, 0) !important }</style>`;

async function setup(more: ApplicationSetup = {}) {
  const [meeting, board] = await Promise.all([
    startSite('meeting', MEETING, '127.0.0.1'),
    startSite('board', WHITEBOARD),
  ]);
  const app = await startApplication({
    services: [
      { id: MEET, type: 'google-meet', name: 'Meetings' },
      { id: BOARD, type: 'slack', name: 'Whiteboard' },
    ],
    serviceUrls: { 'google-meet': meeting.url, slack: board.url },
    environment: { HV_TEST_DOH_URL: 'https://127.0.0.1:1/dns-query' },
    browserSwitches: ["--auto-select-desktop-capture-source='Entire screen'"],
    ...more,
  });
  onTestFinished(async () => {
    await app.stop();
    await Promise.all([meeting.stop(), board.stop()]);
  });
  const [page] = [await app.pageOf(MEET), await app.pageOf(BOARD)];
  const seen = (frame = 0) => page.frames()[frame]!.evaluate('seen');
  return { app, page, seen, ...(await startMouse(app)) };
}

/** Clicks with the desktop's own mouse, wherever a page shows that element. */
async function startMouse(app: Application) {
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window');
  const shell = app.pages().find((page) => page.url().startsWith('isolated-app:'))!;

  async function click(page: Page, selector: string, frame = page.mainFrame()) {
    const box = (await (await frame.waitForSelector(selector)).boundingBox())!;
    const [width, height] = await page.evaluate(() => [innerWidth, innerHeight]);
    const view = await shell.evaluate(
      ([wide, high]) =>
        [...document.querySelectorAll<HTMLElement>('controlledframe')]
          .filter(({ style }) => style.visibility !== 'hidden' && style.opacity === '')
          .map((element) => element.getBoundingClientRect().toJSON() as DOMRect)
          .findLast((place) => Math.round(place.width) === wide && Math.round(place.height) === high),
      [width, height],
    );
    if (!view) throw new Error(`no view shows ${page.url()}`);
    const [x, y] = [view.x + box.x + box.width / 2, view.y + box.y + box.height / 2].map(Math.round);
    await app.xdotool('mousemove', '--window', window, x!, y!);
    await new Promise((resolve) => setTimeout(resolve, 700)); // a person reads first
    await app.xdotool('click', 1);
  }

  const findPicker = () => app.pages().find((page) => page.url().includes('picker.html'));
  return {
    click,
    findPicker,
    async openPicker(page: Page, frame = page.mainFrame()) {
      await click(page, 'button', frame);
      const picker = await until(findPicker, 'the picker');
      await picker.waitForSelector('footer button');
      return picker;
    },
  };
}

/** For those who want to look. */
async function picture(app: Application, name: string) {
  const folder = process.env['HV_PICTURES'];
  if (folder) writeFileSync(join(folder, `${name}.png`), await app.picture());
}

test('a meeting sees what the person picks, and nothing else', async () => {
  const { app, page, seen, click, findPicker, openPicker } = await setup();
  await page.evaluate('share()');
  expect([await seen(), findPicker()]).toEqual(['NotAllowedError', undefined]);

  const picker = await openPicker(page);
  await picture(app, 'picker');
  await click(picker, 'text=Halvana service');
  await click(picker, '[role=radio]:has-text("Whiteboard")');
  await click(picker, 'footer button:has-text("Share")');
  await expect.poll(() => seen(), SOON).toBe(GREEN);
  const board = await app.pageOf(BOARD);
  await board.evaluate(() => document.body.style.setProperty('background', 'blue', 'important'));
  await expect.poll(() => seen(), SOON).toBe(BLUE);
  await click(app.ui, '[data-testid=share-banner] button');
  await expect.poll(() => seen(), SOON).toBe('ended');

  // From a frame inside the page; and the Stop of the browser's own bar ends it.
  const again = await openPicker(page, page.frames()[1]);
  await click(again, 'text=Choose a screen or window…');
  await again.waitForSelector('[role=radio][data-state=checked]');
  await picture(app, 'chosen');
  await click(again, 'footer button:has-text("Share")');
  await expect.poll(() => seen(1), SOON).toMatch(/^\d{3}$/);
  await picture(app, 'sharing');
  await until(async () => {
    await app.xdotool('mousemove', ...BROWSERS_STOP, 'sleep', 1, 'click', 1);
    return (await seen(1)) === 'ended';
  }, 'the end by the browser');
});

test('a service behind a proxy shares as well, and the title bar ends it', async () => {
  const socks = await startMicrosocks();
  onTestFinished(() => void socks.stop());
  const { app, click, openPicker } = await setup();
  const { username, password } = PROXY_LOGIN;
  const proxy = { name: 'Office', type: 'socks5', host: '127.0.0.1', port: socks.port, username, password };
  const { id: networkProfileId } = await invoke<{ id: string }>(app, 'network:create', proxy);
  await invoke(app, 'services:update', MEET, { networkProfileId });
  const page = await until(async () => {
    const found = await app.pageOf(MEET);
    return (await found.evaluate('typeof share').catch(() => '')) === 'function' ? found : null;
  }, 'the page behind the proxy');
  const picker = await openPicker(page);
  await click(picker, 'text=Halvana service');
  await click(picker, '[role=radio]:has-text("Whiteboard")');
  await click(picker, 'footer button:has-text("Share")');
  await expect.poll(() => page.evaluate('seen'), SOON).toBe(GREEN);
  await click(app.ui, '[aria-label^="Sharing screen (1)"]');
  await click(app.ui, '[role=menuitem]:has-text("Stop · Meetings")');
  await expect.poll(() => page.evaluate('seen'), SOON).toBe('ended');
});
