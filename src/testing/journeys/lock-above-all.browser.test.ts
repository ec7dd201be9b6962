// What the browser opens over a page, above everything that we draw, goes when a lock hides the page.
import { afterAll, beforeAll, test } from 'vitest';
import { COLORS, type LockableApplication, PIN, startLockableApplication } from '../desk/lockable-application';
import { until } from '../desk/private-desktop';

let pc: LockableApplication;
beforeAll(async () => {
  pc = await startLockableApplication({ hasPin: true, isAttached: false });
});
afterAll(() => pc?.stop());

const WHITE = 0xffffff;
const LOCK_ON_LOGO = 0x334155;

async function openPage() {
  await until(async () => (await pc.screen.count(LOCK_ON_LOGO)) > 100, 'the PIN pad');
  await pc.app.xdotool('type', '--delay', 80, PIN);
  await pc.shows('chat');
}
/** A click that comes before the page's first frame misses it, so the page may have to be asked again. */
const ask = (key: string, isThere: () => Promise<boolean>) =>
  until(async () => {
    await pc.app.xdotool('mousemove', 700, 500, 'click', 1, 'key', key, 'sleep', 3);
    return isThere();
  }, key);
const press = (key: string) => pc.app.xdotool('key', key);
const hasChooser = () => pc.app.xdotool('search', '--onlyvisible', '--name', '^Open File').then(Boolean, () => false);

test('a print preview goes, and its own keys can lock', async () => {
  await openPage();
  const isPreviewThere = () => pc.screen.count(WHITE).then((pixels) => pixels > 100_000);
  await ask('F9', isPreviewThere);
  await press('shift+Escape'); // the browser's own task manager would take the next keys
  await press('ctrl+shift+l');
  await pc.hides('chat');
  await until(async () => !(await isPreviewThere()), 'the end of the print preview');
});

const locks: Record<string, () => unknown> = {
  'the desktop locks': () => pc.lockScreen(true),
  'the lock key is pressed in it': () => press('ctrl+shift+l'),
};
for (const [when, lock] of Object.entries(locks)) {
  test(`a file chooser goes with the names of the person's files when ${when}`, async () => {
    await openPage();
    await ask('F2', hasChooser);
    await lock();
    await until(async () => !(await hasChooser()), 'the end of the file chooser');
    await pc.hides('chat');
  });
}

test('the lock key works in a popup, which has the keyboard as soon as it opens', async () => {
  await openPage();
  await ask('F8', () => pc.screen.count(COLORS.popup).then((pixels) => pixels > 10_000));
  await press('ctrl+shift+l');
  await pc.hides('popup');
});
