/*
 * Starts an application with a meeting page and a plain green page, then shares the screen from
 * the meeting with real mouse clicks and prints what the page received. `place` turns an element
 * inside a service into a point in the window, and `click` presses there. The page leaves its
 * result in `window.seen`, which is read after the first click and again after the picker. Nothing
 * is asserted: the outcome is the console output and the pictures in `/tmp`. Fixed pauses give the
 * window time to settle between steps.
 */
import { writeFileSync } from 'node:fs';
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startSite } from '../fixtures/test-sites';

/**
 * `window.seen` ends up as a colour such as "0,200,0", as "ended", or as the text of an error. Of
 * each frame one pixel is read, a quarter across and halfway down: at 1280 by 720 that is 320,
 * 360. Frames are closed after use, since the stream stalls when they are held.
 */
const PAGE = `<button id=share onclick="go()">share</button><script>
async function go() { try { const stream = await navigator.mediaDevices.getDisplayMedia({ video: true });
  window.track = stream.getVideoTracks()[0]; const c = new OffscreenCanvas(1,1).getContext('2d', {willReadFrequently: true});
  track.onended = () => window.seen = 'ended';
  new MediaStreamTrackProcessor({ track }).readable.pipeTo(new WritableStream({ write(f) { c.drawImage(f, f.displayWidth>>2, f.displayHeight>>1,1,1,0,0,1,1); window.seen=[...c.getImageData(0,0,1,1).data].slice(0,3).join(); f.close(); } }));
  } catch (e) { window.seen = String(e) } }
</script>`;
test('probe', async () => {
  const [meet, docs] = await Promise.all([
    startSite('meet', PAGE),
    startSite('docs', '<body style="background:rgb(0,200,0)">'),
  ]);
  const app = await startApplication({
    services: [
      { id: 'google-meet-000001', type: 'google-meet', name: 'Meetings' },
      { id: 'google-docs-000002', type: 'google-docs', name: 'Documents' },
    ],
    serviceUrls: { 'google-meet': meet.url, 'google-docs': docs.url },
    browserSwitches: ["--auto-select-desktop-capture-source='Entire screen'"],
  });
  onTestFinished(app.stop);
  const page = await app.pageOf('google-meet-000001');
  // An empty answer means no active window yet, so the wait goes on. The id makes later mouse
  // positions relative to this window.
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window');
  const shot = async (name: string) => writeFileSync(`/tmp/share-${name}.png`, await app.picture());
  const click = async (x: number, y: number) => {
    await app.xdotool('mousemove', '--window', window, x, y);
    await app.xdotool('click', 1);
  };
  await new Promise((r) => setTimeout(r, 3000));
  await shot('1');
  // An element knows its position only within its own page, so the position of the frame that
  // holds the page is added. A frame at 200, 40 and a centre at 50, 30 give 250, 70.
  const place = async (selector: string, of = page) => {
    const shell = app.pages().find((p) => p.url().startsWith('isolated-app:'))!;
    const url = of.url();
    const rect = await of.evaluate((s) => {
      const r = document.querySelector(s)!.getBoundingClientRect();
      return { x: r.x + r.width / 2, y: r.y + r.height / 2, w: innerWidth, h: innerHeight };
    }, selector);
    const frames = await shell.evaluate(() =>
      [...document.querySelectorAll('controlledframe')].map((f) => {
        const r = f.getBoundingClientRect();
        return {
          x: r.x,
          y: r.y,
          w: r.width,
          h: r.height,
          z: (f as HTMLElement).style.zIndex,
          v: (f as HTMLElement).style.visibility,
        };
      }),
    );
    console.log(url, rect, frames);
    // The frame is recognised by its size, within two pixels, because the shell sees the frames
    // and not their contents. Among visible frames of equal size the last in document order is
    // taken.
    const frame = frames.findLast((f) => Math.abs(f.w - rect.w) < 2 && Math.abs(f.h - rect.h) < 2 && f.v !== 'hidden')!;
    return [frame.x + rect.x, frame.y + rect.y] as const;
  };
  await click(...(await place('#share')));
  await new Promise((r) => setTimeout(r, 3000));
  await shot('2');
  console.log(
    app.pages().map((p) => p.url()),
    await page.evaluate('window.seen'),
  );
  // The picker is a page of its own. If it did not open, the remaining clicks are left out and the
  // log is still printed.
  const picker = app.pages().find((p) => p.url().includes('picker'));
  if (picker) {
    await picker.waitForSelector('footer button');
    await new Promise((r) => setTimeout(r, 1500));
    await shot('2');
    await click(...(await place('button.bg-accent-fill', picker)));
    await new Promise((r) => setTimeout(r, 3000));
    await shot('3');
    await click(...(await place('footer button:last-of-type', picker)));
    await new Promise((r) => setTimeout(r, 3000));
    await shot('4');
    console.log(await page.evaluate('window.seen'));
  }
  console.log(app.log().split('\n').slice(-30).join('\n'));
});
