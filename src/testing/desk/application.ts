// The one way to try the whole application: built as people get it, on a computer of its own (screen, window manager,
// message bus, keyring, home folder). Two computers are two calls.
import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join, resolve } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { readInstallId } from '../../local-server/account/install-id';
import type { ServiceInstance } from '../../shared/services/service';
import { startTestServer, type TestServer } from '../fixtures/test-server';
import { testService } from '../fixtures/test-views';
import { attachInspector, type Inspector, portFileOf, writeOpenBrowser } from './inspector';
import { installApplication } from './install-application';
import { startPrivateDesktop, until } from './private-desktop';

const root = resolve(import.meta.dirname, '../../..');
const START_LIMIT_MS = 90_000;

export type ApplicationSetup = {
  /** What `services.json` holds at the first start. The first of them is open. */
  services?: ReadonlyArray<Pick<ServiceInstance, 'id' | 'type'> & Partial<ServiceInstance>>;
  /** The same for `settings.json`. The language is English unless another is given. */
  settings?: Record<string, unknown>;
  /** From service type to the address that it opens instead of its own. */
  serviceUrls?: Record<string, string>;
  /** Over `HV_E2E=1`, which `undefined` takes away. */
  environment?: NodeJS.ProcessEnv;
  /** More of the browser's own, for example devices that it makes up. */
  browserSwitches?: readonly string[];
  hasKeyring?: boolean;
  /**
   * 'own': a local server comes and goes with this computer, and approves its first sign-in unasked, as after
   * `npm start`. A second computer gets the first one's `server`. `HV_TEST_ACCOUNT_GATE: '1'` puts up the gate.
   */
  server?: 'own' | TestServer;
  /**
   * False: nothing but the core talks to the browser, and there is no `ui` or `pageOf`. Playwright's input and focus
   * are not the desktop's, it lets paused workers run, and a page that opens a popup stands still under it: where
   * those are the question, use `xdotool`.
   */
  isAttached?: boolean;
};
export type Application = Awaited<ReturnType<typeof prepareApplication>>;

/** Answers once the window is shown. `stop` takes the whole computer away again. */
export async function startApplication(setup: ApplicationSetup = {}): Promise<Application> {
  const application = await prepareApplication(setup);
  await application.start().catch(async (error) => {
    await application.stop();
    throw error;
  });
  return application;
}

/** The computer with the application installed, for tests that have something to do before its first `start`. */
export async function prepareApplication(setup: ApplicationSetup = {}) {
  const { hasKeyring = true, isAttached = true } = setup;
  const desktop = await startPrivateDesktop();
  await Promise.all([desktop.startScreen('1440x900'), hasKeyring && desktop.startKeyring()]);
  desktop.start('openbox', []);
  const appFolder = join(desktop.folder, 'app');
  installApplication(root, appFolder);
  const userData = join(desktop.environment['XDG_CONFIG_HOME']!, 'Halvana');
  writeUserData(userData, setup);
  const server =
    setup.server === 'own' ? await startTestServer({ ownInstallId: () => readInstallId(userData) }) : setup.server;
  const environment: NodeJS.ProcessEnv = {
    ...desktop.environment,
    HV_E2E: '1',
    ...(isAttached && { HV_BROWSER: writeOpenBrowser(desktop.folder, setup.browserSwitches ?? []) }),
    ...(setup.serviceUrls && { HV_TEST_SERVICE_URLS: JSON.stringify(setup.serviceUrls) }),
    ...(server && { ...server.environment, PATH: `${writeOpener(desktop.folder)}:${desktop.environment['PATH']}` }),
    ...setup.environment,
  };
  const running = new Map<ChildProcess, Promise<number | null>>();
  let inspector: Inspector | null = null;

  const logFile = join(userData, 'logs/main.log');
  const log = () => (existsSync(logFile) ? readFileSync(logFile, 'utf8') : '');
  const readJson = (name: string) => JSON.parse(readFileSync(join(userData, name), 'utf8'));

  function attached(): Inspector {
    if (!inspector) throw new Error('Nothing is attached to the application');
    return inspector;
  }

  /** Starts a process of the application and waits for nothing. `ended` answers its status. */
  function launch(words: readonly string[] = []) {
    const child = spawn(process.execPath, [join(appFolder, 'dist/core/start.js'), ...words], {
      env: environment,
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    let output = '';
    child.stderr.on('data', (part) => {
      output += part;
    });
    const ended = new Promise<number | null>((done) => child.once('exit', done)).finally(() => running.delete(child));
    running.set(child, ended);
    return { child, ended, output: () => output };
  }

  async function start(words?: readonly string[]) {
    rmSync(portFileOf(userData), { force: true });
    const before = log().length;
    const { child, output } = launch(words);
    const isShown = () => log().slice(before).includes('jendela tampil');
    await until(() => isShown() || !running.has(child), 'the window', START_LIMIT_MS).catch(() => {});
    if (!isShown()) throw new Error(`The window never came:\n${output()}\n${log().slice(before)}`);
    if (isAttached) inspector = await attachInspector(userData);
  }

  async function end(signal: NodeJS.Signals) {
    inspector = null;
    for (const child of running.keys()) child.kill(signal);
    return (await Promise.all(running.values()))[0];
  }

  /** All at once, as when the power fails: a browser that outlives the core would still save its files. */
  async function kill() {
    await end('SIGKILL');
    // The browser and all its parts name their profile when they start.
    await killAll([`--user-data-dir=${join(userData, 'browser')}`]);
  }

  /** The desktop's own mouse and keyboard. */
  const xdotool = async (...words: Array<string | number>) =>
    (await promisify(execFile)('xdotool', words.map(String), { env: environment })).stdout.trim();

  return {
    desktop,
    appFolder,
    userData,
    /** A change counts from the next start on. */
    environment,
    get server() {
      if (!server) throw new Error('This computer was set up without a server');
      return server;
    },
    /** The window's page. Each start has a new one. */
    get ui() {
      return attached().ui;
    },
    /** Waits until the service is awake and has a page. */
    pageOf: (serviceId: string) => attached().pageOf(serviceId),
    /** Popups and the like, too. */
    pages: () => attached().pages(),
    /** With a server: the addresses that were handed to the person's browser. */
    opened: () => readFileSync(join(desktop.folder, 'opener/opened'), 'utf8').split('\n').slice(0, -1),
    /** All runs so far. */
    log,
    readJson,
    xdotool,
    /** Waits for a window of whichever program, and answers its name for `xdotool`. */
    findWindow: (title: string) =>
      until(
        () => xdotool('search', '--onlyvisible', '--name', title).catch(() => ''),
        `the window "${title}"`,
        START_LIMIT_MS,
      ),
    /** The window with its services, as a PNG file. */
    picture: () =>
      until(async () => {
        const socket = connect(readJson('instance.json').socket);
        socket.write('picture\n');
        const picture = await buffer(socket);
        return picture.length > 0 ? picture : null; // there is none before the window's first frame
      }, 'a picture of the window'),
    /** Of the core, which has started all the others. */
    processId: () => [...running.keys()][0]!.pid!,
    launch,
    start,
    /** In order, as when the person signs out of their desktop. Answers the status. */
    quit: () => end('SIGTERM'),
    kill,
    /** Also after `quit` or `kill`. */
    async restart() {
      await end('SIGTERM');
      await start();
    },
    async stop() {
      await kill();
      if (setup.server === 'own') await server?.stop();
      await desktop.stop();
    },
  };
}

/** A sign-in opens the person's browser; this only writes down where that is led. Answers its folder. */
export function writeOpener(home: string): string {
  const folder = join(home, 'opener');
  mkdirSync(folder);
  const list = join(folder, 'opened');
  const program = join(root, 'src/testing/desk/play-browser.mjs');
  writeFileSync(list, '');
  const script = `#!/bin/sh\nexec '${process.execPath}' '${program}' '${list}' "$1"\n`;
  writeFileSync(join(folder, 'xdg-open'), script, { mode: 0o755 });
  return folder;
}

export function writeUserData(userData: string, { services = [], settings }: ApplicationSetup) {
  mkdirSync(userData, { recursive: true });
  const write = (name: string, value: object) => writeFileSync(join(userData, name), JSON.stringify(value));
  write('settings.json', {
    language: 'en',
    session: { lastServiceId: services[0]?.id ?? null },
    diagnostics: { telemetryNoticeSeen: true },
    ...settings,
  });
  if (services.length > 0)
    write('services.json', { version: 1, services: services.map((one) => testService(one.id, one)) });
}

/** Every process whose command line holds one of the texts, and whatever they start meanwhile. */
export async function killAll(texts: readonly string[]) {
  const kill = () => findProcesses(texts).map(killProcess).length;
  await until(() => kill() === 0, 'the end of all processes');
}

function findProcesses(texts: readonly string[]): number[] {
  return readdirSync('/proc')
    .map(Number)
    .filter((processId) => {
      try {
        const line = readFileSync(`/proc/${processId}/cmdline`, 'utf8');
        return texts.some((text) => line.includes(text));
      } catch {
        return false; // not a process, or one that has just ended
      }
    });
}

function killProcess(processId: number) {
  try {
    process.kill(processId, 'SIGKILL');
  } catch {
    // It has ended by itself meanwhile.
  }
}
