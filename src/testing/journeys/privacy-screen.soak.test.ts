// The privacy screen by the desktop's own keyboard and tray, with nothing attached to the browser.
import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import { COLORS, startLockableApplication } from '../desk/lockable-application';
import { until } from '../desk/private-desktop';

/**
 * Gives each test a desktop where the chat is visible and has been clicked, so that keys go to its
 * page. `press` waits a second before each key, which keeps neighbouring toggles apart.
 */
async function setup(privacyScreen: object) {
  const desk = await startLockableApplication({ isAttached: false, settings: { privacyScreen } });
  onTestFinished(desk.stop);
  await desk.shows('chat');
  const press = (key: string) => desk.app.xdotool('sleep', 1, 'key', key); // toggles in quick succession count as one
  await desk.app.xdotool('sleep', 1, 'mousemove', 720, 450, 'click', 1);
  return { desk, press };
}

test('the key works from a menu and a popup, and the tray leads in and out', { timeout: 180_000 }, async () => {
  const { desk, press } = await setup({ enabled: true });
  // Counts pixels of the chat's colour in a patch of 60 by 20 where the tile's menu opens. The
  // menu covering it gives 0, the bare page 1,200.
  const uncovered = () => desk.screen.count(COLORS.chat, { x: 190, y: 230, width: 60, height: 20 });
  await desk.app.xdotool('mousemove', 120, 221, 'click', 3); // on the tile
  await until(async () => (await uncovered()) === 0, 'the menu');
  await press('ctrl+grave');
  await desk.hides('chat');
  await press('ctrl+grave');
  // The full count shows two things at once: the chat is back, and no part of the menu came back
  // with it.
  await until(async () => (await uncovered()) === 1_200, 'the page without its menu');

  await desk.app.xdotool('mousemove', 720, 450, 'click', 1);
  await press('F8');
  await desk.shows('popup');
  await desk.app.xdotool('sleep', 1, 'click', 1);
  await press('ctrl+grave');
  await desk.hides('popup');
  await desk.hides('chat');
  await press('ctrl+grave');
  await desk.shows('popup');

  // The tray toggles the same screen, so it needs the same pause as a key.
  await desk.app.xdotool('sleep', 1);
  await desk.clickInTray('Privacy Screen');
  await desk.hides('popup');
  await desk.app.xdotool('sleep', 1);
  await desk.clickInTray('Leave Privacy Screen');
  await desk.shows('popup');
  // After three rounds in and out, each page has loaded once: covering them did not reload them.
  assert.deepEqual(
    desk.loads.filter((name) => name !== 'mail'),
    ['chat', 'popup'],
  );
});

test('a key that works everywhere also works while the window is away', { timeout: 120_000 }, async () => {
  const { desk, press } = await setup({ enabled: true, global: true });
  await desk.app.xdotool('getactivewindow', 'windowminimize');
  // The chat is already gone from view when the key is pressed, so the picture cannot tell whether
  // the screen came on. The log has to.
  await desk.hides('chat');
  await press('ctrl+grave');
  await until(() => desk.app.log().includes('Layar Privasi aktif'), 'the privacy screen');
});
