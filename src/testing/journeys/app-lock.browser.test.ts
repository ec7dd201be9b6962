// The app lock's main road. Setting it up and the slower roads are soaks.
import { expect, onTestFinished, test } from 'vitest';
import { CHAT, MAIL, PIN, startLockableApplication } from '../desk/lockable-application';
import { invoke } from '../desk/two-applications';

test('the application starts locked, opens with the PIN, and a lock leaves nothing of a service', {
  timeout: 180_000,
}, async () => {
  const desk = await startLockableApplication({ hasPin: true });
  onTestFinished(desk.stop);
  const { app } = desk;
  // Clicks one pad button per character. The names match exactly, so each character must have a
  // button of its own.
  async function enter(pin: string) {
    const pad = app.ui.getByTestId('app-lock-screen');
    for (const name of pin) await pad.getByRole('button', { name, exact: true }).click();
  }

  // One wrong entry costs one try: the screen then offers 4 more, and the right PIN still opens
  // the application afterwards.
  await enter('909090');
  await app.ui.getByText('Wrong PIN · 4 more tries').waitFor();
  // Asks for the service directly, past the screen, so a lock that merely covered the window would
  // fail here.
  await expect(invoke(app, 'services:activate', MAIL)).rejects.toThrow('The app is locked');
  await enter(PIN);
  await desk.shows('chat');

  const shell = app.pages().find((page) => page.url().startsWith('isolated-app:'))!;
  const chat = await app.pageOf(CHAT);
  // The field exists only in the live document. A reload would lose it, so the count of 1 at the
  // end proves that the lock kept the page.
  await chat.evaluate(`document.body.append(document.createElement('textarea'))`);
  const field = chat.locator('textarea');
  // A menu of the service is open when the lock falls. It has to vanish with the page, or it would
  // stay above the lock screen.
  await field.click({ button: 'right' });
  await shell.getByRole('menu').waitFor();
  await invoke(app, 'lock:lockNow');
  await desk.hides('chat');
  await shell.getByRole('menu').waitFor({ state: 'detached' });

  await enter(PIN);
  await desk.shows('chat');
  expect(await field.count(), 'a page that was loaded again has no field').toBe(1);
});
