// What we ask of the desktop's windows, on a real one with other programs.
import { once } from 'node:events';
import { createServer } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { startPrivateDesktop, until } from '../../../testing/desk/private-desktop';
import { askInFrontOf } from '../../../testing/desk/question';
import { X11 } from './x11';

test('a file chooser waits until its own question has gone, and then gives the keyboard back', async () => {
  const desktop = await startPrivateDesktop();
  onTestFinished(desktop.stop);
  await desktop.startScreen();
  desktop.start('openbox', []);
  const x11 = new X11({ environment: desktop.environment });
  onTestFinished(() => x11.close());

  const hasKeyboard = async (window: number) => {
    let isActive = false;
    await x11.watchActive(window, (now) => {
      isActive = now;
    });
    return isActive;
  };
  const program = desktop.start('zenity', ['--question']);
  const window = await until(async () => (await x11.findWindows(program.pid!))[0], 'a window');
  await until(() => hasKeyboard(window), 'its keyboard');
  const ended: string[] = [];
  async function ask(name: string, owner: number, endMs: number) {
    const question = await askInFrontOf(owner, desktop.environment, { endMs });
    question.ended.then(() => ended.push(name));
    await until(() => hasKeyboard(question.window), `the keyboard of ${name}`);
    return question.window;
  }
  const chooser = await ask('chooser', window, 0);
  await ask('its question', chooser, 300);

  await x11.closeDialogsOf(window, () => true);
  await until(() => ended.length === 2, 'their ends');
  expect(ended).toEqual(['its question', 'chooser']);
  await until(() => hasKeyboard(window), 'the keyboard');
});

test('a display that has ended is not taken for the one that the next login is starting under its name', async () => {
  const desktop = await startPrivateDesktop();
  onTestFinished(desktop.stop);
  await desktop.startScreen();
  const x11 = new X11({ environment: desktop.environment });
  onTestFinished(() => x11.close());
  expect(await x11.hasDisplay()).toBe(true);
  await desktop.end('screen');
  const next = createServer().listen(`/tmp/.X11-unix/X${desktop.environment['DISPLAY']!.slice(1)}`);
  onTestFinished(() => void next.close());
  await once(next, 'listening');
  expect(await x11.hasDisplay()).toBe(false);
});
