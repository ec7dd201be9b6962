// The app lock in one application, from the first PIN to its removal.
import { expect, onTestFinished, test } from 'vitest';
import { CHAT, type LockableApplication, MAIL, PIN, startLockableApplication } from '../desk/lockable-application';
import { until } from '../desk/private-desktop';
import { invoke } from '../desk/two-applications';

const PASSWORD = 'Tiga kucing 7 biru';

const padOf = ({ app }: LockableApplication) => app.ui.getByTestId('unlock-surface');
const button = ({ app }: LockableApplication, name: string) => app.ui.getByRole('button', { name, exact: true });

/**
 * Sends real key presses to the one input that can be edited. A PIN needs no Enter after it, while
 * the password further down ends with a newline to submit it.
 */
async function typeIntoPad(desk: LockableApplication, secret: string) {
  await padOf(desk).locator('input:not([readonly])').pressSequentially(secret);
}

/**
 * Runs a command as a person would: opens the search, types the words and takes the first option
 * whose name contains them.
 */
async function runCommand({ app }: LockableApplication, words: string) {
  await app.ui
    .getByRole('button', { name: /Search/ })
    .first()
    .click();
  await app.ui.getByRole('combobox').fill(words);
  await app.ui.getByRole('option', { name: words }).first().click();
}

test('a person sets a PIN, locks the application and a service, changes to a password and removes it', {
  timeout: 240_000,
}, async () => {
  const desk = await startLockableApplication({});
  onTestFinished(desk.stop);
  const { app } = desk;
  const field = (label: string) => app.ui.getByLabel(label, { exact: true });
  await desk.shows('chat');

  // Without a PIN, the lock command does not lock but offers to set one up.
  await runCommand(desk, 'Lock the app now');
  await button(desk, 'Set up lock').click();
  // 123456 is turned down as too easy while the dialog stays open, and filling the field again
  // replaces it.
  await field('New PIN').fill('123456');
  await app.ui.getByText('That PIN is too easy to guess').waitFor();
  await field('New PIN').fill(PIN);
  await field('Repeat PIN').fill(PIN);
  await button(desk, 'Turn on lock').click();
  await app.ui.getByTestId('app-lock-dialog').waitFor({ state: 'detached' });

  // Four ways to the same lock. The first uses the button of a dialog that is open once the lock
  // has been turned on, so it has to stay first.
  const ways = [
    () => app.ui.getByRole('dialog').getByRole('button', { name: 'Lock now' }).click(),
    () => app.ui.getByTestId('lock-button').click(),
    () => desk.clickInTray('Lock now'),
    () => desk.lockScreen(true),
  ];
  // Each round has to end unlocked with the chat in sight, for the next way starts from there.
  for (const lock of ways) {
    await lock();
    await app.ui.getByRole('heading', { name: 'Halvana is locked' }).waitFor();
    await desk.hides('chat');
    await expect(invoke(app, 'services:activate', MAIL)).rejects.toThrow('The app is locked');
    // The first round clicks the digits and the other three type them, so both kinds of entry are
    // covered.
    if (lock === ways[0]) for (const digit of PIN) await button(desk, digit).click();
    else await typeIntoPad(desk, PIN);
    await desk.shows('chat');
  }
  // The last way left the screen of the computer locked. This lifts it before the next part.
  desk.lockScreen(false);

  // One service by itself.
  await app.ui.locator(`[data-service-id="${CHAT}"]`).first().click({ button: 'right' });
  await app.ui.getByRole('menuitem', { name: 'Lock this service' }).click();
  await app.ui.getByRole('heading', { name: 'Chat is locked' }).waitFor();
  await desk.hides('chat');
  // While the service is locked, its state gives away neither address nor title.
  const states = await invoke<Record<string, object>>(app, 'services:states');
  expect(states[CHAT]).toMatchObject({ url: null, title: null });
  // Changing the settings of a locked service is refused as well, with the service named in the
  // error.
  await expect(invoke(app, 'services:update', CHAT, { openLinks: 'inside' })).rejects.toThrow('“Chat” is locked');
  // The locked page still runs and can notify, but sender and text are replaced: “Sari” and “See
  // you at eight” become “Chat” and “New message”. The search accepts both titles, so a leaked one
  // would be found and fail the comparison.
  await (await app.pageOf(CHAT)).evaluate(`void new Notification('Sari', { body: 'See you at eight' })`);
  expect(
    await until(() => desk.notifications.find(({ title }) => /Chat|Sari/.test(title)), 'the notification'),
  ).toEqual({ title: 'Chat', body: 'New message' });
  await typeIntoPad(desk, PIN);
  await desk.shows('chat');
  // After one unlock the service can be locked again by command, with no new setup.
  await runCommand(desk, 'Lock again');
  await app.ui.getByRole('heading', { name: 'Chat is locked' }).waitFor();
  // Five locks and as many unlocks later the chat has been loaded once, so locking hides the page
  // and does not load it again.
  expect(desk.loads.filter((page) => page === 'chat')).toHaveLength(1);

  await runCommand(desk, 'Privacy & security');
  await button(desk, 'Change PIN').click();
  // The current PIN is asked for before the method can change from PIN to password.
  await field('Current PIN').fill(PIN);
  await app.ui.getByRole('radio', { name: /^Password/ }).click();
  await field('New password').fill(PASSWORD);
  await field('Repeat password').fill(PASSWORD);
  await button(desk, 'Save').click();
  await app.ui.getByTestId('app-lock-dialog').waitFor({ state: 'detached' });

  // Last in this run: a browser that hears of sleep drops its debugger's connection.
  expect(app.readJson('lock.json').lockedAt).toBeNull();
  // The file held no lock time just before this, so the time that appears now can only come from
  // the sleep.
  desk.sleep(true);
  await until(() => app.readJson('lock.json').lockedAt, 'the lock before sleep');
  desk.sleep(false);

  // The lock outlives a restart. The password opens the application but not the chat, which keeps
  // its own lock and shows its own heading.
  await app.restart();
  await app.ui.getByRole('heading', { name: 'Halvana is locked' }).waitFor();
  await typeIntoPad(desk, `${PASSWORD}\n`);
  await app.ui.getByRole('heading', { name: 'Chat is locked' }).waitFor();
  await runCommand(desk, 'Privacy & security');
  await button(desk, 'Turn off lock').click();
  // Removal asks for the current secret too. Afterwards the offer to set up a lock is back, and
  // method and hash are null in the file.
  await field('Current password').fill(PASSWORD);
  await app.ui.getByTestId('app-lock-dialog').getByRole('button', { name: 'Turn off' }).click();
  await button(desk, 'Set up lock').waitFor();
  expect(app.readJson('lock.json')).toMatchObject({ method: null, hash: null });
  // Neither secret may remain in the log or in the storage of the window. The PIN is matched
  // between word boundaries, so the same digits inside a longer number do not count.
  const kept = app.log() + (await app.ui.evaluate('JSON.stringify([localStorage, sessionStorage])'));
  expect(kept).not.toMatch(new RegExp(`\\b${PIN}\\b|${PASSWORD}`));
});
