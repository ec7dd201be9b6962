import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { describe, expect, onTestFinished, test } from 'vitest';
import { hasProgram, startPrivateDesktop, until } from '../../../testing/desk/private-desktop';
import { request, X11Link } from '../../x11-link';
import { createKeyHold } from './key-hold';
import { X11Input } from './x11-input';
import { X11Keys } from './x11-keys';

/** A window that says what it gets, and keys that wait for what a command in it does. */
async function setup() {
  const desktop = await startPrivateDesktop();
  onTestFinished(() => desktop.stop());
  await desktop.startScreen();
  const { environment } = desktop;
  const xdotool = async (...words: Array<string | number>) =>
    (await promisify(execFile)('xdotool', words.map(String), { env: environment })).stdout.trim();
  let told = '';
  const window = desktop.start('xev', ['-event', 'keyboard', '-event', 'button']);
  window.stdout?.on('data', (chunk) => (told += chunk));
  const seen = () =>
    [...told.matchAll(/ButtonPress event.*\n.*, (\(\d+,\d+\)), root|KeyPress event.*\n.*\n.*keysym 0x\w+, (\w+)/g)].map(
      ([, place, key]) => key ?? place,
    );
  const id = Number(await until(() => xdotool('search', '--name', 'Event Tester').catch(() => ''), 'the window'));
  const keyHold = createKeyHold({
    keys: new X11Keys({ environment }),
    input: new X11Input({ environment }),
    onHidingKey() {},
    report: console.error,
  });
  await xdotool('windowfocus', '--sync', id, 'mousemove', '--window', id, 50, 50);
  await keyHold.watch(id);
  await xdotool('key', 'Return');
  await until(() => seen().length > 0, 'the command, after which keys wait');
  const { letGo } = keyHold.hold();
  const letKeysGo = () => {
    keyHold.keyTold({ key: 'Enter', hasControl: false });
    keyHold.clickTold();
    letGo();
  };
  return { id, xdotool, seen, keyHold, letKeysGo };
}

describe.skipIf(!['Xvfb', 'xdotool', 'xev'].every(hasProgram))('on a real display', () => {
  test('a click arrives at once and where it was made, also while keys wait', async () => {
    const { id, xdotool, seen, letKeysGo } = await setup();
    await xdotool('key', 'a', 'click', 1, 'mousemove', '--window', id, 90, 90);
    await until(() => seen().length > 1, 'the click');
    expect(seen()).toEqual(['Return', '(50,50)']);
    letKeysGo();
    await until(() => seen().length > 2, 'the key that waited');
    expect(seen()).toEqual(['Return', '(50,50)', 'a']);
  });

  test('what was typed before a click that leads elsewhere arrives nowhere, and what follows it does', async () => {
    const { xdotool, seen, keyHold, letKeysGo } = await setup();
    await xdotool('type', 'ab');
    await xdotool('click', 1, 'key', 'c', 'key', 'd');
    await until(() => seen().length > 1, 'the click');
    keyHold.dropEarlierKeys();
    letKeysGo();
    await until(() => seen().includes('d'), 'the last key');
    expect(seen()).toEqual(['Return', '(50,50)', 'c', 'd']);
    await xdotool('key', 'e');
    await until(() => seen().includes('e'), 'a later one');
  });

  test('the key that hides the window works right after such a click, and the keyboard goes on', async () => {
    const { xdotool, seen, keyHold, letKeysGo } = await setup();
    keyHold.setHidingKeys([{ key: 'l', modifiers: ['control'], isKept: true }]);
    await xdotool('type', 'ab');
    await xdotool('click', 1, 'key', 'ctrl+l');
    await until(() => seen().length > 1, 'the click');
    keyHold.dropEarlierKeys();
    letKeysGo();
    await xdotool('key', 'e');
    await until(() => seen().includes('e'), 'a later key');
    expect(seen()).not.toContain('l');
  });

  test("it tells when a list of the window's program opens and closes, and of no tooltip", async () => {
    const desktop = await startPrivateDesktop();
    onTestFinished(() => desktop.stop());
    await desktop.startScreen();
    const link = new X11Link(desktop);
    onTestFinished(() => link.close());
    const { root, firstId } = await link.open();
    const told: boolean[] = [];
    await new X11Keys(desktop).watchLists(firstId, (isOpen) => told.push(isOpen));
    const [createWindow, destroyWindow, mapWindow, changeProperty] = [1, 4, 8, 18];
    const [place, size, border, kind, visual, unmanaged] = [0, 1 | (1 << 16), 1 << 16, 0, 0x200, 1];
    async function show(window: number, type: string) {
      const [name, value] = [await link.readAtom('_NET_WM_WINDOW_TYPE'), await link.readAtom(type)];
      await link.send(request(createWindow, 0, [window, root, place, size, border, kind, visual, unmanaged]));
      await link.send(request(changeProperty, 0, [window, name, 4, 32, 1, value]));
      await link.send(request(mapWindow, 0, [window]));
    }
    await show(firstId + 1, '_NET_WM_WINDOW_TYPE_TOOLTIP');
    await show(firstId + 2, '_NET_WM_WINDOW_TYPE_MENU');
    await until(() => told.includes(true), 'the list');
    await link.send(request(destroyWindow, 0, [firstId + 2]));
    await until(() => told.at(-1) === false, 'its end');
    expect(told).toEqual([true, false]);
  });
});
