// Sharing from a popup, by mouse and keyboard alone: with somebody attached to the browser, a page that opens a popup
// stands still.
import { expect, onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startSite } from '../fixtures/test-sites';

const PAGE = `<style>body { height: 100vh }</style><script>
const isPopup = location.pathname === '/popup';
const tell = (seen) => fetch('/told?' + seen);
onclick = async () => {
  if (!isPopup) return void open('/popup');
  try {
    const [track] = (await navigator.mediaDevices.getDisplayMedia({ video: true })).getVideoTracks();
    const dot = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
    const { value } = await new MediaStreamTrackProcessor({ track }).readable.getReader().read();
    dot.drawImage(value, 100, 100, 1, 1, 0, 0, 1, 1);
    tell([...dot.getImageData(0, 0, 1, 1).data].slice(0, 3).map((part) => part >> 7).join(''));
  } catch (error) { tell(error.name) }
};
if (isPopup) tell('opened');
</script>`;
const WAIT_MS = 20_000;

test('a popup gets what the person picks with the keyboard', async () => {
  const told: string[] = [];
  const [meeting, board] = await Promise.all([
    startSite('meeting', PAGE),
    startSite('board', '<style>body { background: rgb(0, 255, 0) !important; height: 100vh }</style>'),
  ]);
  meeting.answerWith(({ url = '' }, response) => {
    if (!url.startsWith('/told?')) return false;
    told.push(url.slice('/told?'.length));
    response.end();
    return true;
  });
  const app = await startApplication({
    isAttached: false,
    services: [
      { id: 'google-meet-000001', type: 'google-meet', name: 'Meetings' },
      { id: 'slack-000002', type: 'slack', name: 'Whiteboard' },
    ],
    serviceUrls: { 'google-meet': meeting.url, slack: board.url },
  });
  onTestFinished(async () => {
    await app.stop();
    await Promise.all([meeting.stop(), board.stop()]);
  });
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window', WAIT_MS);
  const click = () => app.xdotool('mousemove', '--window', window, 640, 450, 'sleep', 0.6, 'click', 1);
  await until(() => board.loads.length > 0, 'the other service', WAIT_MS);
  await until(() => click().then(() => told.includes('opened')), 'the popup', WAIT_MS);

  // Nobody tells when the picker takes keys: one that was too slow is closed, and asked for again.
  const pickers = () => app.log().split('pemilih berbagi layar dibuka').length - 1;
  let answered = 0;
  for (let waitS = 3; waitS <= 12 && !told.includes('010'); waitS += 3) {
    await until(() => pickers() > answered || click().then(() => false), 'the picker', WAIT_MS); // the popup may have had a click already
    answered = pickers();
    await app.xdotool('sleep', waitS);
    // The third tab, its only service, and past "Cancel" to "Share".
    for (const key of ['Right', 'Right', 'space', 'Tab', 'space', 'Tab', 'Tab', 'Return'])
      await app.xdotool('key', key, 'sleep', key === 'space' ? waitS : 0.7);
    await app.xdotool('sleep', 2, 'key', 'Escape');
  }
  expect(told).toContain('010');
});
