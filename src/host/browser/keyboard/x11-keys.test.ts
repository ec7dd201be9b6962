import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { hasProgram, startPrivateDesktop, until } from '../../../testing/desk/private-desktop';
import { createKeyHold } from './key-hold';
import { X11Input } from './x11-input';
import { X11Keys } from './x11-keys';

test.skipIf(!['Xvfb', 'xdotool', 'xev'].every(hasProgram))(
  'on a real display clicks and keys come in their order, also when some of them had to wait',
  async () => {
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
      [...told.matchAll(/(ButtonPress)|KeyPress event.*\n.*\n.*keysym 0x\w+, (\w+)/g)].map(
        ([, click, key]) => key ?? click,
      );
    const id = Number(await until(() => xdotool('search', '--name', 'Event Tester').catch(() => ''), 'the window'));
    await xdotool('windowfocus', '--sync', id, 'mousemove', '--window', id, 50, 50);
    const hold = createKeyHold({
      keys: new X11Keys({ environment }),
      input: new X11Input({ environment }),
      onHidingKey() {},
      report: console.error,
    });
    await hold.watch(id);
    const { letGo } = hold.hold();
    await xdotool('key', 'a', 'key', 'b', 'click', 1, 'key', 'c');
    expect(seen()).toEqual([]);
    letGo();
    await until(() => seen().includes('ButtonPress'), 'the click');
    expect(seen()).toEqual(['a', 'b', 'ButtonPress']);
    hold.clickTold(); // by then the focus is on its way
    await until(() => seen().includes('c'), 'the key after it');
    expect(seen()).toEqual(['a', 'b', 'ButtonPress', 'c']);
  },
);
