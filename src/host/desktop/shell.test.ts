/*
 * Checks what createShell() and createDockIcon() pass on to the desktop. setup() puts a script
 * called xdg-open first on the PATH; it writes its argument to a file, which readOpened() returns,
 * and ends with the status that the test chose. The file manager and the dock are played by
 * services that a test owns on the private bus, so a test can also try what happens before they
 * exist.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startPrivateDesktop, until } from '../../testing/desk/private-desktop';
import { canBeSecondUser, runAsSecondUser } from '../../testing/fixtures/second-user';
import { createDockIcon } from './dock-icon';
import { createShell } from './shell';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

/** An opener that writes down what it gets and ends with a given status, perhaps only once it may. */
async function setup(status = 0, waitsFor = '/') {
  const programs = join(desktop.folder, 'programs');
  const opened = join(desktop.folder, 'opened');
  mkdirSync(programs);
  // The argument is written under another name and then moved, so a reader never sees half of it.
  // The loop ends at once for '/', which exists, and also when the script itself is gone, so that
  // no opener is left waiting.
  writeFileSync(
    join(programs, 'xdg-open'),
    `#!/bin/sh\nprintf '%s' "$1" > '${opened}.part'\nmv '${opened}.part' '${opened}'
      until [ -e '${waitsFor}' ] || [ ! -e "$0" ]; do sleep 0.01; done\nexit ${status}\n`,
  );
  chmodSync(join(programs, 'xdg-open'), 0o755);
  // The usual folders stay behind ours, because the script needs mv and sleep from them.
  const environment = { ...desktop.environment, PATH: `${programs}:${process.env['PATH']}` };
  const onError = (error: unknown) => desktop.errors.push(error);
  const readOpened = () => (existsSync(opened) ? readFileSync(opened, 'utf8') : '');
  return { shell: createShell({ bus: await desktop.connect(), environment, onError }), readOpened };
}

test('addresses open as they are, and only those of the web and of mail', async () => {
  const { shell, readOpened } = await setup();
  for (const address of ['file:///etc/passwd', 'javascript:alert(1)', 'ssh://host', '--help', '']) {
    await expect(shell.openExternal(address)).rejects.toThrow();
  }
  // Still empty, so none of the refused addresses got as far as the opener.
  expect(readOpened()).toBe('');
  await shell.openExternal('https://example.com/a?b=$(id)&c="d"');
  // The $(id) arrives as plain text, so no shell has read the address. The quotes are encoded as
  // URL parsing does it in a query.
  expect(readOpened()).toBe('https://example.com/a?b=$(id)&c=%22d%22');
});

test.skipIf(!canBeSecondUser)(
  'an address with a secret opens, and no other user of the computer learns it',
  async () => {
    const { shell, readOpened } = await setup();
    const address = 'https://example.com/sign-in#secret';
    await shell.openPrivately(address);
    // What stands in the command line is the address of a door on this computer, which redirects
    // to the real one.
    const inCommandLine = readOpened();
    expect(inCommandLine).not.toContain('secret');
    // Redirects are not followed, so that the door's own answer can be seen. The other user gets a
    // 403 without a location, and that visit does not close the door to the person's own request
    // after it.
    const ask = `const { status, headers } = await fetch('${inCommandLine}', { redirect: 'manual' });
    console.log(status, headers.get('location'))`;
    expect(await runAsSecondUser(ask)).toBe('403 null');
    const answer = await fetch(inCommandLine, { redirect: 'manual' });
    expect([answer.status, answer.headers.get('location')]).toEqual([302, address]);
  },
);

test('a failure is reported as one', async () => {
  const { shell } = await setup(3);
  await expect(shell.openExternal('mailto:a@example.com')).rejects.toThrow('No program');
  // openPath() does not reject as openExternal() does: it resolves to the message.
  expect(await shell.openPath(desktop.folder)).toContain('No program');
  expect(await shell.openPath(join(desktop.folder, 'missing'))).toContain('not exist');
});

test('a desktop that gives up late is heard by whoever is patient', async () => {
  const mayEnd = join(desktop.folder, 'may-end');
  const { shell } = await setup(4, mayEnd);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const [quick, patient] = [false, true].map((isPatient) => shell.openExternal('https://example.com', { isPatient }));
  // Attached before the opener may end, so that the rejection finds a handler.
  const failure = expect(patient).rejects.toThrow('could not open');
  // By now the quick call has stopped waiting and counts as opened, while the patient one still
  // waits for the opener's status.
  vi.advanceTimersByTime(25_000);
  vi.useRealTimers();
  await quick;
  // Lets both openers end with status 4, which just the patient call still hears.
  writeFileSync(mayEnd, '');
  await failure;
});

test('a file is shown by the file manager, else its folder opens', async () => {
  const { shell, readOpened } = await setup();
  shell.showInFolder('/tmp/some folder/file #1.txt');
  await until(readOpened, 'the folder');
  expect(readOpened()).toBe('/tmp/some folder');

  const shown: unknown[] = [];
  const manager = await desktop.own('org.freedesktop.FileManager1');
  // Takes the list of addresses and ignores the second argument, a plain string in the signature
  // 'ass'.
  const run = (files: string[]) => void shown.push(...files);
  manager.serve('/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1', {
    methods: { ShowItems: { takes: 'ass', gives: '', run } },
  });
  // Asked repeatedly, because the shell's connection may learn a little later that the service has
  // come.
  await until(() => {
    shell.showInFolder('/tmp/some folder/file #1.txt');
    return shown.length;
  }, 'the file manager');
  // The # has to be encoded, or it would begin a fragment and the file name would be cut to 'file
  // '.
  expect(shown[0]).toBe('file:///tmp/some%20folder/file%20%231.txt');
});

test('number and progress reach a dock, also one that starts later', async () => {
  const icon = createDockIcon({ bus: await desktop.connect(), desktopEntry: 'halvana' });
  const watcher = await desktop.connect();
  const heard: unknown[] = [];
  watcher.follow({ interface: 'com.canonical.Unity.LauncherEntry', member: 'Update' }, ({ args: [entry, shown] }) =>
    heard.push(entry, Object.fromEntries(shown as Array<[string, unknown]>)),
  );
  icon.setProgress(0.25);
  // False while no dock is there to show the number; the value is kept all the same.
  expect(icon.setCount(12)).toBe(false);

  await desktop.own('com.canonical.Unity');
  await until(() => heard.length, 'what was set before');
  const shown = { count: 12, 'count-visible': true, progress: 0.25, 'progress-visible': true };
  // Emptied while it is read, so that the count below starts from zero.
  expect(heard.splice(0)).toEqual(['application://halvana.desktop', shown]);

  icon.setProgress(null);
  expect(icon.setCount(0)).toBe(true);
  // Two updates with two entries each, the address and the values; index 3 holds the values of the
  // later one.
  await until(() => heard.length === 4, 'the end of both');
  expect(heard[3]).toMatchObject({ 'count-visible': false, 'progress-visible': false });
});
