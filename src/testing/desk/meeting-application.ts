// The whole application with a meeting that shares the screen, and a whiteboard to share. The person uses the desktop's
// own mouse: no other click counts here.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { startSite } from '../fixtures/test-sites';
import { type ApplicationSetup, prepareApplication } from './application';
import { startMouse } from './mouse';
import { until } from './private-desktop';
import { playTray } from './tray';

export const [MEET, BOARD] = ['google-meet-000001', 'slack-000002'] as const;
/** What a meeting sees, as "rgb" with 0 or 1 for each part. */
export const [GREEN, BLUE] = ['010', '001'] as const;
export const SOON = { timeout: 15_000 };

/** Keeps the colour at the left of the newest picture. */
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

/** It ends with the test. */
export async function startMeeting(more: ApplicationSetup = {}) {
  const [meeting, board] = await Promise.all([
    startSite('meeting', MEETING, '127.0.0.1'),
    startSite('board', WHITEBOARD),
  ]);
  onTestFinished(() => Promise.all([meeting.stop(), board.stop()]).then(() => {}));
  const app = await prepareApplication({
    services: [
      { id: MEET, type: 'google-meet', name: 'Meetings' },
      { id: BOARD, type: 'slack', name: 'Whiteboard' },
    ],
    serviceUrls: { 'google-meet': meeting.url, slack: board.url },
    environment: { HV_TEST_DOH_URL: 'https://127.0.0.1:1/dns-query' },
    browserSwitches: ["--auto-select-desktop-capture-source='Entire screen'"],
    ...more,
  });
  onTestFinished(app.stop);
  const tray = await playTray(app.desktop);
  await app.start();
  const page = await app.pageOf(MEET);
  await app.pageOf(BOARD);
  const mouse = await startMouse(app);

  const findPicker = () => app.pages().find((one) => one.url().includes('picker.html'));
  async function openPicker(asking = page, frame = asking.mainFrame()) {
    await mouse.click(asking, 'button', frame);
    const picker = await until(findPicker, 'the picker');
    await picker.waitForSelector('footer button');
    return picker;
  }

  return {
    app,
    page,
    tray,
    ...mouse,
    /** The newest picture in a frame of the meeting, or how it went. */
    seen: (frame = 0) => page.frames()[frame]!.evaluate('seen'),
    findPicker,
    openPicker,
    /** From the first click to the picture. */
    async shareWhiteboard(asking = page) {
      const picker = await openPicker(asking);
      await mouse.click(picker, 'text=Halvana service');
      await mouse.click(picker, '[role=radio]:has-text("Whiteboard")');
      await mouse.click(picker, 'footer button:has-text("Share")');
      await expect.poll(() => asking.evaluate('seen'), SOON).toBe(GREEN);
    },
    /** For those who want to look. */
    async picture(name: string) {
      const folder = process.env['HV_PICTURES'];
      if (folder) writeFileSync(join(folder, `${name}.png`), await app.picture());
    },
  };
}
