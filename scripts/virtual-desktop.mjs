// What a machine without a screen lacks: the screen, a session bus, and a keyring to keep the sign-in in.
import { spawn, spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';
import { keyringFolder } from './user-data.mjs';

const KEYRING = 'org.freedesktop.secrets';
const KEYRING_WAIT_MS = 10_000;

export async function startVirtualDesktop() {
  const folder = mkdtempSync(join(tmpdir(), 'halvana-'));
  const children = [];
  process.once('exit', () => {
    for (const child of children.reverse()) child.kill();
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
  });

  function start(program, words, environment) {
    const env = { ...process.env, ...environment };
    // Ctrl+C must not take them from the application.
    const child = spawn(program, words, { env, stdio: ['pipe', 'pipe', 'ignore'], detached: true });
    for (const handle of [child, child.stdin, child.stdout]) handle.unref();
    children.push(child);
    return child;
  }

  const password = takeKeyringPassword();
  const authority = join(folder, 'screen-authority');
  const cookie = randomBytes(16).toString('hex');
  allowScreen(':0', cookie, authority); // which display it will be does not matter to the screen itself
  // A bus of its own, on which nothing starts by itself: the person's real keyring stays out of it.
  const settings = join(folder, 'bus.conf');
  writeFileSync(
    settings,
    `<busconfig><type>session</type><listen>unix:dir=${folder}</listen><auth>EXTERNAL</auth><policy context="default">
    <allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy></busconfig>`,
  );
  const [display, bus] = await Promise.all([
    firstLine(
      start('Xvfb', ['-displayfd', '1', '-screen', '0', '1440x900x24', '-nolisten', 'tcp', '-auth', authority]),
    ),
    firstLine(start('dbus-daemon', [`--config-file=${settings}`, '--nofork', '--print-address'])),
  ]);
  allowScreen(`:${display}`, cookie, authority);
  allowScreen(`:${display}`, cookie); // for the person's own programs, such as xdotool
  process.once('exit', () => xauth([], `remove :${display}`));
  const environment = { DISPLAY: `:${display}`, XAUTHORITY: authority, DBUS_SESSION_BUS_ADDRESS: bus };
  const { HV_USER_DATA: folderOfData } = process.env;
  const picture = `${folderOfData ? `HV_USER_DATA="${folderOfData}" ` : ''}npm run picture -- window.png`;
  console.log(`No screen here: the window is on the virtual screen :${display}. See it with:\n  ${picture}`);

  const ownFolders = { HOME: keyringFolder(), XDG_DATA_HOME: keyringFolder(), XDG_RUNTIME_DIR: folder };
  const words = ['--foreground', '--unlock', '--components=secrets'];
  start('gnome-keyring-daemon', words, { ...environment, ...ownFolders }).stdin.end(password.text);
  if (await isKeyringOpen(bus)) console.log(`Its keyring is locked with the password in ${password.source}`);
  else console.error(`The keyring did not open with the password in ${password.source}. No sign-in will be kept.`);
  return { environment };
}

/** Whoever shows the cookie may see the screen and use it. Without a file it goes where the person's programs look. */
function allowScreen(display, cookie, file) {
  xauth(file ? ['-f', file] : [], `add ${display} . ${cookie}`);
}

/** Every user of this computer may read command lines, so the order goes another way. */
const xauth = (words, order) => spawnSync('xauth', ['-q', ...words, 'source', '-'], { input: `${order}\n` });

function takeKeyringPassword() {
  mkdirSync(keyringFolder(), { recursive: true, mode: 0o700 });
  const given = process.env.HV_KEYRING_PASSWORD;
  delete process.env.HV_KEYRING_PASSWORD; // nothing that we start inherits it
  if (given) return { text: given, source: 'HV_KEYRING_PASSWORD' };
  const file = join(keyringFolder(), 'password');
  if (!existsSync(file)) writeFileSync(file, randomBytes(32).toString('base64url'), { mode: 0o600, flush: true });
  return { text: readFileSync(file, 'utf8'), source: `${file} (or set HV_KEYRING_PASSWORD before the first start)` };
}

async function isKeyringOpen(bus) {
  const question = [
    ...[`--bus=${bus}`, '--print-reply', `--dest=${KEYRING}`, '/org/freedesktop/secrets/collection/login'],
    ...['org.freedesktop.DBus.Properties.Get', 'string:org.freedesktop.Secret.Collection', 'string:Locked'],
  ];
  for (const limit = performance.now() + KEYRING_WAIT_MS; performance.now() < limit; await sleep(20)) {
    const { status, stdout } = spawnSync('dbus-send', question, { encoding: 'utf8' });
    if (status === 0) return stdout.includes('boolean false');
  }
  return false;
}

function firstLine(child) {
  child.ref();
  return new Promise((resolve, reject) => {
    createInterface({ input: child.stdout }).once('line', resolve);
    child.once('exit', (status) => reject(new Error(`${child.spawnfile} ended with ${status}`)));
  }).finally(() => child.unref());
}
