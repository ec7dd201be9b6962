// A person's own clicks: a meeting asks for the screen, they pick what it gets, and end it again.
import { expect, onTestFinished, test } from 'vitest';
import type { Application } from '../desk/application';
import { BLUE, BOARD, GREEN, MEET, SOON, startMeeting } from '../desk/meeting-application';
import { until } from '../desk/private-desktop';
import { invoke } from '../desk/two-applications';
import { PROXY_LOGIN, startMicrosocks } from '../fixtures/network/real-proxies';

/** On the screen. */
const BROWSERS_STOP = [788, 867] as const;
const PIN = '204816';

test('a meeting sees what the person picks, and nothing else', async () => {
  const { app, page, seen, click, findPicker, openPicker, shareWhiteboard, picture } = await startMeeting();
  await page.evaluate('share()');
  expect([await seen(), findPicker()]).toEqual(['NotAllowedError', undefined]);

  await shareWhiteboard();
  const board = await app.pageOf(BOARD);
  await board.evaluate(() => document.body.style.setProperty('background', 'blue', 'important'));
  await expect.poll(() => seen(), SOON).toBe(BLUE);
  await click(app.ui, '[data-testid=share-banner] button');
  await expect.poll(() => seen(), SOON).toBe('ended');

  // From a frame inside the page; and the Stop of the browser's own bar ends it.
  const picker = await openPicker(page, page.frames()[1]);
  await click(picker, 'text=Choose a screen or window…');
  await picker.waitForSelector('[role=radio][data-state=checked]');
  await picture('chosen');
  await click(picker, 'footer button:has-text("Share")');
  await expect.poll(() => seen(1), SOON).toMatch(/^\d{3}$/);
  await picture('sharing');
  await until(async () => {
    await app.xdotool('mousemove', ...BROWSERS_STOP, 'sleep', 1, 'click', 1);
    return (await seen(1)) === 'ended';
  }, 'the end by the browser');
});

test('a service behind a proxy shares as well, and the title bar ends it', async () => {
  const socks = await startMicrosocks();
  onTestFinished(() => void socks.stop());
  const { app, click, shareWhiteboard } = await startMeeting();
  const { username, password } = PROXY_LOGIN;
  const proxy = { name: 'Office', type: 'socks5', host: '127.0.0.1', port: socks.port, username, password };
  const { id: networkProfileId } = await invoke<{ id: string }>(app, 'network:create', proxy);
  await invoke(app, 'services:update', MEET, { networkProfileId });
  const page = await until(async () => {
    const found = await app.pageOf(MEET);
    return (await found.evaluate('typeof share').catch(() => '')) === 'function' ? found : null;
  }, 'the page behind the proxy');
  await shareWhiteboard(page);
  expect(await page.evaluate('seen')).toBe(GREEN);
  await click(app.ui, '[aria-label^="Sharing screen (1)"]');
  await click(app.ui, '[role=menuitem]:has-text("Stop · Meetings")');
  await expect.poll(() => page.evaluate('seen'), SOON).toBe('ended');
});

/** The bar above all programs is a window of the browser's own. */
async function clickOnBar(app: Application) {
  const bar = await until(() => app.pages().find((page) => page.url() === 'about:blank'), 'the bar');
  const place = await bar.evaluate(() => {
    const { x, y, width, height } = document.querySelector('button')!.getBoundingClientRect();
    const edge = (outerWidth - innerWidth) / 2;
    return [screenX + edge + x + width / 2, screenY + outerHeight - innerHeight - edge + y + height / 2].map(
      Math.round,
    );
  });
  await app.xdotool('mousemove', ...place, 'sleep', 0.5, 'click', 1);
}

test('a share ends from wherever the person is, and with the lock', { timeout: 240_000 }, async () => {
  const { app, click, seen, shareWhiteboard, tray } = await startMeeting();
  const { ui } = app;
  const ends = () => expect.poll(() => seen(), SOON).toBe('ended');
  await invoke(app, 'lock:configure', { method: 'pin', secret: PIN });

  await shareWhiteboard();
  await tray.click('Stop screen sharing (Meetings)');
  await ends();

  await shareWhiteboard();
  await app.xdotool('sleep', 2, 'key', 'ctrl+shift+k'); // the bar has come meanwhile, and must leave the keyboard here
  await ui.getByRole('option', { name: 'Stop screen sharing' }).click();
  await ends();

  await shareWhiteboard();
  await clickOnBar(app);
  await ends();

  await shareWhiteboard();
  await invoke(app, 'lock:lockNow');
  await ends();
  await invoke(app, 'lock:unlock', PIN);

  await invoke(app, 'settings:update', { calls: { screenShare: { stopOnLock: false } } });
  await shareWhiteboard();
  await invoke(app, 'lock:lockNow');
  await ui.getByText('Your screen is being shared').waitFor();
  expect(await seen()).toBe(GREEN);
  await click(ui, '[data-testid=share-banner] button');
  await ends();
});

test("the lock key closes the browser's own chooser, and the PIN pad has the keyboard", async () => {
  const { app, page, click, openPicker, picture } = await startMeeting({ browserSwitches: [] });
  await invoke(app, 'lock:configure', { method: 'pin', secret: PIN });
  await click(await openPicker(page), 'text=Choose a screen or window…');
  await app.xdotool('sleep', 3); // the browser tells nobody when it is open
  await picture('open-chooser');
  await app.xdotool('key', 'ctrl+shift+l');
  await app.ui.locator('input').first().waitFor();
  await app.xdotool('type', '--delay', 100, PIN);
  await app.xdotool('key', 'Return');
  await expect.poll(() => invoke(app, 'lock:status'), SOON).toMatchObject({ locked: false });
});
