// The screen that `npm start` makes on a machine without one.
import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { canBeSecondUser, runAsSecondUser } from '../fixtures/second-user';
import { hasProgram, until } from './private-desktop';

/**
 * Reading stdin keeps this process alive after the screen has started, until the test closes that
 * stream.
 */
const PROGRAM = `const { startVirtualDesktop } = await import(process.env.PROGRAM);
  await startVirtualDesktop();
  process.stdin.resume();`;
const ASK = ['getdisplaygeometry'];
const canTry = canBeSecondUser && ['Xvfb', 'xauth', 'xdotool', 'gnome-keyring-daemon'].every(hasProgram);

test.skipIf(!canTry)('the virtual screen opens to its owner, and to no other user of the computer', async () => {
  const home = mkdtempSync(join(tmpdir(), 'hv-screen-'));
  // Node leaves out variables that are `undefined`. Without `XAUTHORITY`, X programs look for
  // their key in `HOME`, which is the new folder here.
  const environment = {
    ...process.env,
    HOME: home,
    XAUTHORITY: undefined,
    HV_USER_DATA: join(home, 'data'),
    PROGRAM: resolve(import.meta.dirname, '../../../scripts/virtual-desktop.mjs'),
  };
  const child = spawn(process.execPath, ['--input-type=module', '--eval', PROGRAM], { env: environment });
  // Listens from the start, so that an early exit isn't missed and the cleanup can't wait forever.
  const ended = new Promise((done) => child.once('exit', done));
  // Closing stdin lets the child end; its home folder goes only after that, when the child no
  // longer uses it.
  onTestFinished(async () => {
    child.stdin.end();
    await ended;
    rmSync(home, { recursive: true, force: true });
  });
  let output = '';
  child.stdout.on('data', (part) => {
    output += part;
  });
  // Takes the display from what the child prints: `virtual screen :99` gives `:99`.
  const display = await until(() => /virtual screen (:\d+)/.exec(output)?.[1], 'the screen');

  const seen = execFileSync('xdotool', ASK, { env: { ...environment, DISPLAY: display }, encoding: 'utf8' });
  expect(seen.trim()).toBe('1440 900');
  // `spawnSync` doesn't throw when xdotool fails. Had xdotool not started at all, its output would
  // be `null` and print as that word, so an empty answer means that it ran and learned nothing.
  const look = `import { spawnSync } from 'node:child_process';
    console.log(String(spawnSync('xdotool', ${JSON.stringify(ASK)}).stdout));`;
  expect(await runAsSecondUser(look, { DISPLAY: display, HOME: '/' })).toBe('');
});
