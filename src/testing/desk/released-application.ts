// Halvana as people get it: releases made by the release script and served by the local server, and a computer whose
// person starts the file.
import { execFile, spawn } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import type { UpdateStatus } from '../../shared/online/update-status';
import { findFreePort } from '../fixtures/network/real-proxies';
import { startTestServer } from '../fixtures/test-server';
import { killAll, writeOpener, writeUserData } from './application';
import { attachInspector, type Inspector, writeOpenBrowser } from './inspector';
import { startPrivateDesktop, until } from './private-desktop';

const root = resolve(import.meta.dirname, '../../..');
const START_LIMIT_MS = 90_000;

export const imageName = (version: string) => `Halvana-${version}.AppImage`;
/** The one that people have at first. */
export const OLD = imageName('0.5.6');

export type Vendor = Awaited<ReturnType<typeof startVendor>>;

/**
 * People have its first release, 0.5.6. The feed offers nothing until the next `release`. With `givesServer` each release
 * brings its own server, and the vendor's is not used.
 */
export async function startVendor({ givesServer = false } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'halvana-releases-'));
  const data = join(folder, 'Halvana');
  const server = await startTestServer({ folder: `${data} Server` }); // where the release script looks for it
  writeFileSync(join(server.folder, 'port'), new URL(server.origin).port);
  const keys = join(folder, 'keys');
  const feed = join(server.folder, 'desktop');
  const run = (...words: string[]) =>
    promisify(execFile)(process.execPath, [join(root, 'scripts/release.mjs'), ...words], {
      cwd: root,
      env: { ...process.env, HV_USER_DATA: data },
    });
  const makeKeys = () => run('keys', keys);
  const release = (version: string, ...words: string[]) =>
    run(
      '--keys',
      keys,
      ...(givesServer ? [] : ['--server', server.origin]),
      '--version',
      version,
      '--to',
      feed,
      ...words,
    );

  await makeKeys();
  await release('0.5.6', '--to', folder);
  return {
    server,
    /** The folder that the server offers to installed releases. */
    feed,
    oldImage: join(folder, OLD),
    release,
    keyFile: (name: string) => join(keys, `${name}.pem`),
    /** Those that are missing. */
    makeKeys,
    async stop() {
      await server.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** The old release lies in a folder of the person's. */
export async function prepareReleasedApplication({ server, oldImage }: Vendor, environment: NodeJS.ProcessEnv = {}) {
  const desktop = await startPrivateDesktop();
  const home = desktop.folder;
  const apps = join(home, 'apps');
  await Promise.all([desktop.startScreen('1440x900'), desktop.startKeyring()]);
  desktop.start('openbox', []);
  const userData = join(desktop.environment['XDG_CONFIG_HOME']!, 'Halvana');
  writeUserData(userData, {});
  const serverFolder = `${userData} Server`;
  mkdirSync(serverFolder, { mode: 0o700 });
  writeFileSync(join(serverFolder, 'port'), String(await findFreePort())); // the usual one may be the developer's
  const env = {
    ...desktop.environment,
    XDG_CACHE_HOME: join(home, '.cache'),
    HV_BROWSER: writeOpenBrowser(home, []),
    PATH: `${writeOpener(home)}:${desktop.environment['PATH']}`,
    ...environment,
  };
  const logFile = join(userData, 'logs/main.log');
  const log = () => (existsSync(logFile) ? readFileSync(logFile, 'utf8') : '');
  const countStarts = () => log().split('aplikasi siap').length - 1;
  let starts = 0;
  let inspector: Inspector | null = null;

  const ask = <Answer = unknown>(...request: unknown[]) =>
    inspector!.ui.evaluate<Answer>(`window.hv.invoke(...${JSON.stringify(request)})`);
  const status = () => ask<UpdateStatus>('updates:status');

  function putOldImage() {
    rmSync(apps, { recursive: true, force: true });
    mkdirSync(apps);
    copyFileSync(oldImage, join(apps, OLD));
  }
  putOldImage();

  async function isSignedIn() {
    await until(async () => (await ask<{ phase: string }>('account:status')).phase === 'signed_in', 'the sign-in');
  }

  /** Waits for the next run, whoever has started it. Answers its version. */
  async function arrive(limitMs = START_LIMIT_MS): Promise<string> {
    await until(() => countStarts() > starts, 'the window', limitMs).catch((error) => {
      throw new Error(`${error.message}\n${log().slice(-5_000)}`);
    });
    starts = countStarts();
    inspector = await attachInspector(userData);
    return (await ask<{ version: string }>('app:info')).version;
  }
  function run(program: string, ...words: string[]) {
    starts = countStarts();
    spawn(program, words, { env, detached: true, stdio: 'ignore' }).unref();
    return arrive();
  }
  /** All that belongs to the application, at once. */
  const kill = () => killAll(['apps/', '.cache/', '.config/'].map((part) => join(home, part)));

  return {
    desktop,
    apps,
    userData,
    /** Of its own server. */
    serverFolder,
    /** All processes of the application are found by it. */
    appFolder: join(home, '.cache'),
    get ui() {
      return inspector!.ui;
    },
    environment: env,
    ask,
    status,
    log,
    arrive,
    isSignedIn,
    kill,
    /** The whole files: an old name may lead to a new one. */
    images: () =>
      readdirSync(apps, { withFileTypes: true })
        .filter((entry) => entry.isFile() && !entry.name.startsWith('.'))
        .map(({ name }) => name),
    putOldImage,
    start: (image = OLD) => run(join(apps, image)),
    startFromMenu: () => run('gio', 'launch', join(home, '.local/share/applications/halvana.desktop')),
    async signIn(accountId = server.account().id) {
      await inspector!.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
      const opened = () => readFileSync(join(home, 'opener/opened'), 'utf8').split('\n')[0];
      const address = new URL(await until(opened, 'the page that allows the code'));
      server.server.deviceCodes.approve(address.searchParams.get('code')!, accountId);
      await isSignedIn();
    },
    /** Instead of waiting for the first check. */
    async download() {
      await ask('updates:check');
      await until(async () => (await status()).state === 'downloaded', 'the download', 60_000);
    },
    async stop() {
      await kill();
      await desktop.stop();
    },
  };
}
