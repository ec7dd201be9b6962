// For tests: a message bus of its own with nothing on it, and the small desktop programs that a test adds.
import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { createInterface } from 'node:readline';
import { Bus, parseBusAddress } from '../../host/desktop/bus';

const KEYRING = { service: 'org.freedesktop.secrets', path: '/org/freedesktop/secrets' };
const KEYRING_PASSWORD = 'password';
const BUS_SETTINGS = `<busconfig><type>session</type><listen>unix:tmpdir=/tmp</listen><policy context="default">
<allow send_destination="*" eavesdrop="true"/><allow eavesdrop="true"/><allow own="*"/></policy></busconfig>`;

export async function startPrivateDesktop() {
  const folder = mkdtempSync(join(tmpdir(), 'halvana-desktop-'));
  const children: ChildProcess[] = [];
  const buses: Bus[] = [];
  const errors: unknown[] = [];

  const settings = join(folder, 'bus.conf');
  writeFileSync(settings, BUS_SETTINGS);
  const daemon = spawn('dbus-daemon', [`--config-file=${settings}`, '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  children.push(daemon);
  const address = await firstLine(daemon);
  const session = { bus: daemon, screen: null as ChildProcess | null };
  const environment: NodeJS.ProcessEnv = {
    ...process.env,
    DBUS_SESSION_BUS_ADDRESS: address,
    HOME: folder,
    XDG_RUNTIME_DIR: folder,
    XDG_CONFIG_HOME: join(folder, '.config'),
    XDG_DATA_HOME: join(folder, '.local/share'),
    WAYLAND_DISPLAY: undefined,
    HV_USER_DATA: undefined, // the data of whoever runs the tests
  };

  const connect = async () => {
    const bus = new Bus({ address, onError: (error) => errors.push(error) });
    buses.push(bus);
    await bus.open();
    return bus;
  };

  /** Starts a program on this desktop. */
  function start(program: string, args: readonly string[], more: NodeJS.ProcessEnv = {}) {
    const child = spawn(program, args, { env: { ...environment, ...more }, stdio: ['pipe', 'pipe', 'ignore'] });
    children.push(child);
    return child;
  }

  return {
    folder,
    address,
    environment,
    errors,
    connect,
    start,
    /** An open keyring, as a person has after signing in to their desktop. */
    async startKeyring() {
      start('gnome-keyring-daemon', ['--foreground', '--unlock', '--components=secrets']).stdin!.end(KEYRING_PASSWORD);
      const watcher = await connect();
      await until(() => watcher.hasService(KEYRING.service), 'the keyring', 30_000);
    },
    /** As when the person signs in without a password. Nothing here could ask for one. */
    async lockKeyring() {
      const lock = { interface: 'org.freedesktop.Secret.Service', member: 'Lock', signature: 'ao' };
      await (await connect()).call({ ...KEYRING, ...lock, args: [[`${KEYRING.path}/collection/login`]] });
    },
    /** As the keyring's own window does when it is given the password. */
    async unlockKeyring() {
      const bus = await connect();
      const open = { interface: 'org.freedesktop.Secret.Service', member: 'OpenSession', signature: 'sv' };
      const [, session] = await bus.call({ ...KEYRING, ...open, args: ['plain', ['s', '']] });
      await bus.call({
        ...KEYRING,
        interface: 'org.gnome.keyring.InternalUnsupportedGuiltRiddenInterface',
        member: 'UnlockWithMasterPassword',
        signature: 'o(oayays)',
        args: [
          `${KEYRING.path}/collection/login`,
          [session, Buffer.alloc(0), Buffer.from(KEYRING_PASSWORD), 'text/plain'],
        ],
      });
    },
    /** A screen that nobody sees, for programs that need one. Answers its process. */
    async startScreen(size = '800x600') {
      const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', `${size}x24`, '-nolisten', 'tcp'], {
        stdio: ['ignore', 'pipe', 'ignore'],
      });
      children.push(screen);
      session.screen = screen;
      environment['DISPLAY'] = `:${await firstLine(screen)}`;
      return screen;
    },
    /** What goes when the person logs out, in an order of the desktop's choice. */
    async end(part: keyof typeof session) {
      const ended = new Promise((resolve) => session[part]!.once('exit', resolve));
      if (part === 'bus') {
        rmSync(parseBusAddress(address));
        createServer().listen(parseBusAddress(address)).unref(); // systemd's socket stays, for the next login
        session.bus.kill('SIGKILL'); // else it takes the socket with it
      } else session.screen!.kill();
      await ended;
    },
    /** A service that the test plays itself, under a well-known name. */
    async own(name: string) {
      const bus = await connect();
      await bus.takeName(name);
      return bus;
    },
    async stop() {
      for (const bus of buses) bus.close();
      const ends = children.map(
        (child) => child.exitCode ?? child.signalCode ?? new Promise((resolve) => child.once('exit', resolve)),
      );
      for (const child of children.reverse()) child.kill();
      await Promise.all(ends);
      const remove = () =>
        rm(folder, { recursive: true, force: true }).then(
          () => true,
          () => false,
        );
      await until(remove, 'an empty folder'); // a browser that is ending still writes
    },
  };
}

export function firstLine(child: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    child.once('error', reject);
    child.once('exit', (status) => reject(new Error(`${child.spawnfile} ended with ${status}`)));
    createInterface({ input: child.stdout! }).once('line', resolve);
  });
}

/** For tests that need a program which this machine may lack. */
export const hasProgram = (name: string) =>
  (process.env['PATH'] ?? '').split(delimiter).some((folder) => existsSync(join(folder, name)));

/** Waits until the answer is neither false nor empty. */
export async function until<T>(ask: () => T | Promise<T>, what: string, limitMs = 30_000): Promise<NonNullable<T>> {
  const start = Date.now();
  for (;;) {
    const answer = await ask();
    if (answer) return answer;
    if (Date.now() - start > limitMs) throw new Error(`Never came: ${what}`);
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
}
