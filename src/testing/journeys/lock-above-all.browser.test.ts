// Whatever lies in front of a service: both keys hide the service, take that thing away, and give the keyboard to whoever
// wants to come back.
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bus } from '../../host/desktop/bus';
import { COLORS, type LockableApplication, PIN, startLockableApplication } from '../desk/lockable-application';
import { until } from '../desk/private-desktop';

let pc: LockableApplication;
let bus: Bus;
beforeAll(async () => {
  pc = await startLockableApplication({
    hasPin: true,
    isAttached: false,
    type: 'google-meet',
    environment: { HV_E2E: undefined }, // else downloads ask nobody
    settings: { downloads: { askWhereToSave: true }, privacyScreen: { enabled: true, exitRequiresAuth: true } },
  });
  await until(() => hasPixels(LOCK_ON_LOGO, 100), 'the PIN pad');
  await typePin();
  await pc.shows('chat');
  await until(async () => {
    await askPage('F7');
    return pc.loads.includes('song');
  }, 'the song');
  bus = await pc.app.desktop.connect();
});
afterAll(() => pc?.stop());

const WHITE = 0xffffff;
const LOCK_ON_LOGO = 0x334155;

const press = (...keys: string[]) => pc.app.xdotool('key', ...keys);
const typePin = () => pc.app.xdotool('type', '--delay', 80, PIN);
/** A click that comes before the page's first frame misses it, so the page may have to be asked again. */
const askPage = (key: string) => pc.app.xdotool('mousemove', 700, 500, 'click', 1, 'key', key, 'sleep', 3);
const hasWindow = (name: string) =>
  pc.app.xdotool('search', '--onlyvisible', '--name', name).then(Boolean, () => false);
const hasPixels = (color: number, atLeast: number) => pc.screen.count(color).then((pixels) => pixels > atLeast);

/** Of the desktop's media controls: a song is playing all the time. */
async function listPlayers() {
  const daemon = 'org.freedesktop.DBus';
  const [names] = await bus.call({ service: daemon, path: '/', interface: daemon, member: 'ListNames' });
  return (names as string[]).filter((name) => name.startsWith('org.mpris.'));
}

/** How each thing is opened in the page, and seen. */
const things: Record<string, { key: string; isThere: () => Promise<boolean> }> = {
  'the print preview': { key: 'F9', isThere: () => hasPixels(WHITE, 100_000) },
  "the browser's file chooser": { key: 'F2', isThere: () => hasWindow('^Open File') },
  "the desktop's Save dialog": { key: 'F4', isThere: () => hasWindow('^Save download') },
  "a page's list": { key: 'l', isThere: () => hasPixels(COLORS.list, 100) },
  'the picker of screens': {
    key: 's',
    isThere: async () => (await hasPixels(COLORS.chat, 10_000)) && !(await hasPixels(COLORS.chat, 600_000)),
  },
  'a page that fills the screen': { key: 'f', isThere: () => hasPixels(COLORS.chat, 1_000_000) },
  'a popup': { key: 'F8', isThere: () => hasPixels(COLORS.popup, 10_000) },
  "that popup's print preview": { key: 'F9', isThere: () => hasPixels(WHITE, 100_000) },
};
const roads: Record<string, { hide: () => unknown; comeBack: () => unknown }> = {
  'the lock key': { hide: () => press('ctrl+shift+l'), comeBack: typePin },
  'the lock of the computer': {
    hide: () => pc.lockScreen(true),
    async comeBack() {
      pc.lockScreen(false);
      await typePin();
    },
  },
  'the privacy key': {
    hide: () => press('ctrl+grave'),
    async comeBack() {
      await press('ctrl+grave');
      await typePin();
    },
  },
};

for (const [thing, { key, isThere }] of Object.entries(things)) {
  for (const [road, { hide, comeBack }] of Object.entries(roads)) {
    test(`${thing} goes at ${road}`, async () => {
      await until(async () => {
        await askPage(key);
        return isThere();
      }, thing);
      await hide();
      await pc.hides('chat');
      await until(async () => !(await isThere()), `the end of ${thing}`);
      expect(await listPlayers()).toEqual([]);
      await comeBack();
      await pc.shows('chat');
    });
  }
}
