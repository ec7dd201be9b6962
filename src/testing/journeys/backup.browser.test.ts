// A person saves a backup under a password, changes things, and returns to it. backup.soak.test.ts has hostile files.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { type Application, type ApplicationSetup, prepareApplication } from '../desk/application';
import { CHAT, MAIL, PIN, startLockableApplication } from '../desk/lockable-application';
import { until } from '../desk/private-desktop';
import { answerFileDialog, restingService, syncPageOf } from '../desk/sync-page';
import { invoke } from '../desk/two-applications';
import { startSite } from '../fixtures/test-sites';

const PASSWORD = 'tea at the harbour';

/** The file dialogs of this computer answer with one file. */
function answerWith(file: string, { desktop, environment }: Application) {
  // A script named zenity, put first in PATH, prints the path instead of opening a dialog. Call
  // this before the application starts, so that it inherits the changed PATH, and once per
  // application, since mkdirSync throws if the folder exists. The path stands in single quotes in
  // the script, so it must not contain one.
  const folder = join(desktop.folder, 'picker');
  mkdirSync(folder);
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${file}'\n`, { mode: 0o755 });
  environment['PATH'] = `${folder}:${environment['PATH']}`;
}

test('an encrypted backup replaces what came after it', { timeout: 300_000 }, async () => {
  const services = ['Payroll', 'Intranet'].map(restingService);
  const app = await prepareApplication({ services, hasKeyring: false });
  onTestFinished(app.stop);
  const file = join(app.desktop.folder, 'setup.hvbackup');
  answerWith(file, app);
  await app.start();
  const { open, use, press, sees, fill, names, check } = syncPageOf(app);

  await open('Backup');
  await press('Create backup…');
  await fill('Backup password', PASSWORD);
  await fill('Repeat password', PASSWORD);
  await check('backup-export');
  // Remembers where the button lies while both passwords match. The mistake below adds a line that
  // moves the buttons, and correcting it moves them back.
  const save = (await app.ui.getByRole('button', { name: 'Save backup…' }).boundingBox())!;
  await fill('Repeat password', 'tea at the harbouR');
  await sees(/^Doesn.t match/);
  await pause(700); // the buttons lie still again
  await fill('Repeat password', PASSWORD);
  await pause(250); // the mistake's line has gone, and the buttons have just moved up
  // Clicks the remembered spot with the bare mouse. A locator would wait until the button lies
  // still and look up its place anew, and so would never show that a click right after the move is
  // lost.
  await app.ui.mouse.click(save.x + save.width / 2, save.y + save.height / 2);
  await expect.poll(() => app.log(), { timeout: 60_000 }).toContain('cadangan disimpan');
  // A service's name in readable form would mean that the file is not encrypted.
  expect(readFileSync(file, 'utf8')).not.toContain('Payroll');

  // Makes the present differ from the backup both ways: Payroll is gone and Holidays is new.
  // Replacing then has to bring one back and delete the other.
  await invoke(app, 'services:remove', services[0]!.id, { clearData: true });
  await invoke(app, 'services:add', { type: 'custom', name: 'Holidays', url: 'http://127.0.0.1:9/' });
  await press('Restore from backup…');
  await press(/^Choose file/);
  await fill('Backup password', 'not this one');
  await press('Open backup');
  await sees('Wrong password');
  // After the wrong password the focus has to return to the button. For a moment nothing may have
  // the focus, in which case the read fails, gives null and is tried again.
  const focused = app.ui.locator(':focus');
  await expect.poll(() => focused.textContent({ timeout: 1_000 }).catch(() => null)).toBe('Open backup');
  await fill('Backup password', PASSWORD);
  await press('Open backup');
  await use('radio', /^Replace everything/);
  // The one service is Holidays, which the backup does not hold.
  await use('checkbox', /^I understand 1 service will be deleted/);
  await check('backup-replace');

  // The lock is set while the dialog already stands at its last step, so the check has to happen
  // when Restore is pressed, not when the dialog opens.
  const { id } = services[1]!;
  await invoke(app, 'lock:configure', { method: 'pin', secret: PIN });
  await invoke(app, 'lock:setServiceLocked', id, true, PIN);
  await invoke(app, 'lock:lockService', id);
  await press('Restore');
  await sees('services that are locked (Intranet)');
  // Once Intranet is unlocked, the same button works without choosing the file or typing the
  // password again.
  await invoke(app, 'lock:unlockService', id, PIN);
  await press('Restore');
  await expect.poll(names, { timeout: 60_000 }).toEqual(['Payroll', 'Intranet']);
  // The log may tell of the backup, but neither its password nor its file name.
  expect(app.log()).not.toMatch(/tea at the harbour|setup\.hvbackup/);
});

test('a newcomer on a new computer has one account and all services, whatever comes first', {
  timeout: 300_000,
}, async () => {
  const site = await startSite('Mail');
  onTestFinished(site.stop);
  // Gives each computer its own application and server. Without a file, the dialog answers with a
  // path in the computer's own folder, which is where the old one saves its backup.
  async function startComputer(file: string | null, setup: ApplicationSetup) {
    const app = await prepareApplication({ server: 'own', ...setup });
    onTestFinished(app.stop);
    answerWith(file ?? join(app.desktop.folder, 'setup.hvbackup'), app);
    await app.start();
    return { app, ...syncPageOf(app) };
  }
  const signIn = async ({ app }: { app: Application }) => {
    // Signing in counts as done when the hub of this computer's server lists exactly one link.
    await app.ui.getByRole('button', { name: /browser/ }).click();
    await until(() => app.server.server.hub.links.list().length === 1, 'the link to the hub', 60_000);
  };

  const old = await startComputer(null, {
    services: [{ id: 'custom-00000a', type: 'custom', name: 'Mail', url: site.url }],
  });
  await old.open('Backup');
  await old.press('Create backup…');
  // The switch is on at first, so this turns the password off and the file can be restored without
  // one.
  await old.use('switch', 'Protect with a password');
  await old.press('Save backup…');
  const file = join(old.app.desktop.folder, 'setup.hvbackup');
  await until(() => existsSync(file), 'the backup');

  // Both orders of a newcomer: sign in and then restore, or restore first and sign in after a
  // restart.
  for (const signsInFirst of [true, false]) {
    const next = await startComputer(file, { environment: signsInFirst ? { HV_TEST_ACCOUNT_GATE: '1' } : {} });
    if (signsInFirst) await signIn(next);
    // Forgets earlier loads of the site, which would otherwise satisfy the wait for the restored
    // service below.
    site.loads.length = 0;
    await next.open('Backup');
    await next.press('Restore from backup…');
    await next.press(/^Choose file/);
    await next.press('Restore');
    await expect.poll(next.names, { timeout: 60_000 }).toEqual(['Mail']);
    if (!signsInFirst) {
      // The variable has to be set while the application is stopped, since it takes effect at the
      // start. The restored service must survive this restart.
      await next.app.quit();
      next.app.environment['HV_TEST_ACCOUNT_GATE'] = '1';
      await next.app.start();
      await signIn(next);
    }
    const [mail] = await invoke<Array<{ id: string }>>(next.app, 'services:list');
    await invoke(next.app, 'services:activate', mail!.id);
    await until(() => site.loads.length > 0, 'the service', 60_000);
    // Neither order may leave a second account behind.
    expect(next.app.server.server.accounts.list()).toHaveLength(1);
  }
});

test('only what hides the whole application closes the dialog of a backup', { timeout: 180_000 }, async () => {
  // Only the chat starts locked; the application as a whole does not.
  const desk = await startLockableApplication({ hasPin: true, settings: { lock: { app: false, services: [CHAT] } } });
  onTestFinished(desk.stop);
  const { app } = desk;
  const { open, use, press } = syncPageOf(app);
  // Stops with the file dialog open and unanswered, so that the caller can change locks underneath
  // it.
  async function ask() {
    await press('Create backup…');
    await use('switch', 'Protect with a password');
    await press('Save backup…');
    await app.findWindow('Halvana backup');
  }
  await open('Backup');
  await ask(); // the service in front is locked
  // Locking another service while the dialog is open must not close it: the answer on the next
  // line still leads to a saved backup.
  await invoke(app, 'lock:setServiceLocked', MAIL, true, PIN);
  await answerFileDialog(app, join(app.desktop.folder, 'mine'));
  await expect.poll(() => app.log()).toContain('cadangan disimpan');

  // The same dialog again, but now the whole application gets locked, and that has to close it.
  await ask();
  await invoke(app, 'settings:update', { lock: { app: true } });
  await invoke(app, 'lock:lockNow');
  // The search of xdotool fails when no window matches, so here the failure is the success.
  await until(
    () =>
      app.xdotool('search', '--name', 'Halvana backup').then(
        () => false,
        () => true,
      ),
    'the end of the dialog',
  );
});
