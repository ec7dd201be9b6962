// Real releases update each other: made by the release script, served by the local server, and started as people do.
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
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { UpdateStatus } from '../../shared/online/update-status';
import { killAll, writeOpener, writeUserData } from '../desk/application';
import { attachInspector, type Inspector, writeOpenBrowser } from '../desk/inspector';
import { startPrivateDesktop, until } from '../desk/private-desktop';
import { startTestServer, type TestServer } from '../fixtures/test-server';

const root = resolve(import.meta.dirname, '../../..');
const OLD = 'Halvana-0.5.6.AppImage';
const NEW = 'Halvana-0.6.0.AppImage';
const START_LIMIT_MS = 90_000;

let folder: string;
let server: TestServer;

async function release(...words: string[]) {
  await promisify(execFile)(process.execPath, [join(root, 'scripts/release.mjs'), ...words], { cwd: root });
}

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'halvana-releases-'));
  server = await startTestServer();
  const keys = join(folder, 'keys');
  await release('keys', keys);
  const common = ['--keys', keys, '--server', server.origin];
  await release(...common, '--version', '0.5.6', '--to', folder);
  await release(...common, '--version', '0.6.0', '--to', join(server.folder, 'desktop'));
}, 600_000);
afterAll(async () => {
  await server?.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** A computer with the older release in a folder of the person's. */
async function setUpComputer() {
  const desktop = await startPrivateDesktop();
  const home = desktop.folder;
  const apps = join(home, 'apps');
  const stopAll = () => killAll(['apps/', '.cache/', '.config/'].map((part) => join(home, part)));
  onTestFinished(async () => {
    await stopAll();
    await desktop.stop();
  });
  await Promise.all([desktop.startScreen('1440x900'), desktop.startKeyring()]);
  desktop.start('openbox', []);
  const userData = join(desktop.environment['XDG_CONFIG_HOME']!, 'Halvana');
  writeUserData(userData, {});
  const env = {
    ...desktop.environment,
    XDG_CACHE_HOME: join(home, '.cache'),
    HV_BROWSER: writeOpenBrowser(home, []),
    PATH: `${writeOpener(home)}:${desktop.environment['PATH']}`,
  };
  const logFile = join(userData, 'logs/main.log');
  const countStarts = () => (existsSync(logFile) ? readFileSync(logFile, 'utf8').split('aplikasi siap').length - 1 : 0);
  let starts = 0;
  let inspector: Inspector | null = null;

  const ask = <Answer = unknown>(...request: unknown[]) =>
    inspector!.ui.evaluate<Answer>(`window.hv.invoke(...${JSON.stringify(request)})`);

  async function isSignedIn() {
    const phase = async () => (await ask<{ phase: string }>('account:status')).phase;
    await expect.poll(phase, { timeout: 30_000 }).toBe('signed_in');
  }

  /** Waits for the next run, whoever has started it. Answers its version. */
  async function arrive(): Promise<string> {
    await until(() => countStarts() > starts, 'the window', START_LIMIT_MS);
    starts = countStarts();
    inspector = await attachInspector(userData);
    return (await ask<{ version: string }>('app:info')).version;
  }
  return {
    get ui() {
      return inspector!.ui;
    },
    ask,
    arrive,
    stopAll,
    images: () => readdirSync(apps).filter((name) => !name.startsWith('.')),
    putOldImage() {
      rmSync(apps, { recursive: true, force: true });
      mkdirSync(apps);
      copyFileSync(join(folder, OLD), join(apps, OLD));
    },
    start(image: string) {
      starts = countStarts();
      spawn(join(apps, image), { env, detached: true, stdio: 'ignore' }).unref();
      return arrive();
    },
    async signIn() {
      await inspector!.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
      const opened = () => readFileSync(join(home, 'opener/opened'), 'utf8').split('\n')[0];
      const address = new URL(await until(opened, 'the page that allows the code'));
      server.server.deviceCodes.approve(address.searchParams.get('code')!, server.account().id);
      await isSignedIn();
    },
    isSignedIn,
    /** Instead of waiting for the first check. */
    async download() {
      await ask('updates:check');
      const state = async () => (await ask<UpdateStatus>('updates:status')).state;
      await expect.poll(state, { timeout: 60_000 }).toBe('downloaded');
    },
  };
}

test('one click leads to the newer version, still signed in', { timeout: 400_000 }, async () => {
  const computer = await setUpComputer();
  computer.putOldImage();
  expect(await computer.start(OLD)).toBe('0.5.6');
  await computer.signIn();

  const restart = computer.ui.getByRole('button', { name: 'Install version 0.6.0 and restart the app' });
  await restart.waitFor({ timeout: 120_000 });
  await restart.click();
  expect(await computer.arrive()).toBe('0.6.0');
  await computer.ui.getByText('Halvana updated to 0.6.0').waitFor();
  await computer.isSignedIn();
  expect(computer.images()).toEqual([NEW]);
});

test('with an update waiting, a restart comes back and a quit installs', { timeout: 400_000 }, async () => {
  const computer = await setUpComputer();
  computer.putOldImage();
  await computer.start(OLD);
  await computer.download();
  await computer.ask('app:relaunch').catch(() => {}); // the page goes with it
  await computer.arrive();
  await computer.download();
  await computer.ask('app:quit').catch(() => {});
  await expect.poll(computer.images, { timeout: 30_000 }).toEqual([NEW]);
  await computer.stopAll();
  expect(await computer.start(NEW)).toBe('0.6.0');
});

test('a feed or a file that was changed is refused', { timeout: 400_000 }, async () => {
  const computer = await setUpComputer();
  computer.putOldImage();
  await computer.start(OLD);
  await computer.signIn();
  const rejected = async () => (await computer.ask<UpdateStatus>('updates:status')).rejected;
  const changes: Array<[string, string, (contents: Buffer) => Buffer]> = [
    ['latest.json', '0.6.1', (feed) => Buffer.from(feed.toString().replace('"version":"0.6.0"', '"version":"0.6.1"'))],
    [NEW, '0.6.0', (image) => Buffer.concat([image.subarray(0, -1), Buffer.from([image.at(-1)! ^ 1])])],
  ];
  for (const [name, version, change] of changes) {
    const file = join(server.folder, 'desktop', name);
    const original = readFileSync(file);
    onTestFinished(() => writeFileSync(file, original));
    writeFileSync(file, change(original));
    await computer.ask('updates:check');
    await expect.poll(rejected, { timeout: 60_000 }).toMatchObject({ reason: 'mismatch', version });
    writeFileSync(file, original);
  }
  await computer.ui.getByTestId('update-rejected').waitFor();
  expect(computer.images()).toEqual([OLD]);
});

test('whenever an installation is killed, every image that is left starts', { timeout: 1_800_000 }, async () => {
  const computer = await setUpComputer();
  for (let delayMs = 0; delayMs <= 6_000; delayMs += 500) {
    computer.putOldImage();
    await computer.start(OLD);
    await computer.download();
    void computer.ask('updates:install').catch(() => {});
    await sleep(delayMs);
    await computer.stopAll();
    const images = computer.images();
    expect(images).not.toEqual([]);
    for (const image of images) {
      expect(image).toContain(await computer.start(image));
      await computer.stopAll();
    }
  }
});
