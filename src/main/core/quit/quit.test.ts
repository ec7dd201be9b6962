import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { onTestFinished, test } from 'vitest';
import { firstLine, until } from '../../../testing/desk/private-desktop';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import type { FeatureLife } from '../features/feature';
import { createFinishFirst } from './finish-first';
import { relaunchEnv } from './image-restart';
import { createQuitGate } from './quit-gate';
import { createSaving } from './saving';
import { createShutdown } from './shutdown';
import { isLeaversWipeUnfinished, isWipeUnfinished, wipeLocalData } from './wipe-local-data';

const never = new Promise<void>(() => {});

function setup(features: Record<string, FeatureLife> = {}, coreShutdown: () => Promise<void> = async () => {}) {
  const host = createMemoryHost();
  const timers = createManualTimers();
  const gate = createQuitGate(host);
  const done: string[] = [];
  const questions: Array<(isAllowed: boolean) => void> = [];
  let isNeeded = false;
  gate.addQuestion({
    isNeeded: () => isNeeded,
    ask: () => new Promise((answer) => questions.push(answer)),
  });
  const shutdown = createShutdown({
    app: host.app,
    gate,
    features,
    core: {
      beginShutdown: () => done.push('hidden'),
      async shutdown() {
        await coreShutdown();
        done.push('core');
      },
    },
    onEndedInOrder: () => done.push('in order'),
    timers,
    log: nullLogger,
  });
  host.app.onQuitting.first(gate.guard);
  host.app.onQuitting(shutdown.handle);
  return {
    host,
    timers,
    gate,
    done,
    questions,
    setUnfinished(isUnfinished: boolean) {
      isNeeded = isUnfinished;
    },
  };
}

test('asks once about unfinished work, whoever wants to quit and how often', async () => {
  const { host, timers, gate, done, questions, setUnfinished } = setup();
  setUnfinished(true);
  host.app.quit();
  host.app.quit();
  gate.quitThrough();
  await timers.advanceAsync(0);
  assert.equal(questions.length, 1);
  questions[0]!(false);
  await timers.advanceAsync(10_000);
  assert.deepEqual([done, host.drive.exitStatus, gate.isQuitting()], [[], null, false]);

  host.app.quit();
  await timers.advanceAsync(0);
  questions[1]!(true);
  await timers.advanceAsync(0);
  assert.deepEqual(done, ['hidden', 'core', 'in order']);
  assert.equal(host.drive.exitStatus, 0);
});

test('a refused restart prepares nothing; an ending system asks nobody', async () => {
  const { host, timers, gate, done, questions, setUnfinished } = setup();
  setUnfinished(true);
  let isPrepared = false;
  let waits = false;
  gate.quitThrough({ prepare: () => (isPrepared = true), onWait: () => (waits = true) });
  await timers.advanceAsync(0);
  questions[0]!(false);
  await timers.advanceAsync(0);
  assert.deepEqual([isPrepared, waits], [false, true]);

  gate.noteSystemEnding();
  host.app.quit();
  assert.deepEqual([questions.length, done], [1, ['hidden']]);
});

test('a quit waits for what must not stop halfway, but not for ever', async () => {
  for (const ends of [true, false]) {
    const { host, timers, gate } = setup();
    const finishFirst = createFinishFirst(gate, timers);
    let end = () => {};
    const work = finishFirst(() => new Promise<void>((resolve) => (end = resolve)));
    host.app.quit();
    await timers.advanceAsync(10_000);
    assert.deepEqual([host.drive.exitStatus, gate.isQuitting()], [null, false]);
    if (ends) end();
    await timers.advanceAsync(ends ? 0 : 20_000);
    assert.equal(host.drive.exitStatus, 0);
    end();
    await work;
  }
});

test('whatever hangs or fails, everything gets its turn and the process is gone in five seconds', async () => {
  const stopped: string[] = [];
  const features: Record<string, FeatureLife> = {
    hanging: { stop: () => never },
    failing: {
      stop() {
        throw new Error('broken');
      },
    },
    network: { carriesViews: true, stop: () => void stopped.push('network') },
    good: { stop: () => void stopped.push('good') },
  };
  const late = setup(features, async () => {
    throw new Error('full disk');
  });
  late.host.app.quit();
  await late.timers.advanceAsync(2_999);
  assert.deepEqual(stopped, ['good']);
  await late.timers.advanceAsync(1);
  assert.deepEqual(stopped, ['good', 'network']);
  assert.equal(late.host.drive.exitStatus, 0);

  const stuck = setup({}, () => never);
  stuck.host.app.quit();
  await stuck.timers.advanceAsync(4_999);
  assert.equal(stuck.host.drive.exitStatus, null);
  await stuck.timers.advanceAsync(1);
  assert.deepEqual([stuck.host.drive.exitStatus, stuck.done], [0, ['hidden']]);

  const slow = setup();
  slow.host.app.onQuitting((request) => request.prevent()); // as a browser that is still closing
  slow.host.app.quit();
  await slow.timers.advanceAsync(10_000);
  assert.equal(slow.host.drive.exitStatus, null, 'all is saved, so nothing cuts the browser short');
});

test('a page that cannot be read costs no cookies', async () => {
  const saved: string[] = [];
  const store = (name: string) => ({ flush: () => void saved.push(name) });
  const cookies = { flush: async () => void saved.push('cookies') };
  const saving = createSaving({
    stores: [store('settings')],
    storageSessions: () => [{ flushStorage: async () => {}, cookies }] as never,
    keeper: { beforeExit: async () => {} },
    snapshots: {
      flushForExit() {
        throw new Error('broken page');
      },
    } as never,
    forensics: { record() {}, flush() {} } as never,
    timers: createManualTimers(),
    log: nullLogger,
  });
  saving.begin();
  await saving.finish();
  assert.deepEqual(saved.splice(0), ['settings', 'settings'], 'the browser brings the cookies when it is closed');
  await saving.prepareForInstall();
  assert.deepEqual(saved, ['settings', 'settings', 'cookies']);
});

test('a log-off saves the pages without taking it for the end, for it may be called off', async () => {
  const saved: string[] = [];
  const note = (name: string) => async () => void saved.push(name);
  const saving = createSaving({
    stores: [],
    storageSessions: () => [],
    keeper: { beforeExit: note('cookies') },
    snapshots: { writeNow: note('known'), persistNow: note('pages'), flushForExit: note('end') } as never,
    forensics: { record() {}, flush: note('mark') } as never,
    timers: createManualTimers(),
    log: nullLogger,
  });
  saving.beginForLogOff();
  assert.deepEqual(saved, ['known', 'mark', 'cookies', 'pages']);
});

test('a restarted image finds the environment of the system', () => {
  const environment = {
    APPIMAGE: '/home/me/app.AppImage',
    APPDIR: '/tmp/.mount',
    PATH: '/tmp/.mount/usr/bin::/usr/bin:/tmp/.mounted',
    LD_LIBRARY_PATH: '/tmp/.mount/lib',
    HOME: '/home/me',
  };
  assert.deepEqual(relaunchEnv(environment), { PATH: '/usr/bin:/tmp/.mounted', HOME: '/home/me' });
});

test('an image starts again when the old process has ended, and not before', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'restart-'));
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: join(import.meta.dirname, 'image-restart.ts'), outDir: folder, emptyOutDir: false },
  });
  const [image, note] = [join(folder, 'my app'), join(folder, 'started')];
  writeFileSync(image, `#!/bin/sh\necho "$APPIMAGE$1" > "${note}"\n`, { mode: 0o755 });
  const code = `
    const { relaunchAfterExit } = await import(${JSON.stringify(join(folder, 'image-restart.js'))});
    relaunchAfterExit([${JSON.stringify(image)}, '--lang=id'], process.env, console);
    process.stdin.resume();
    console.log('ready');`;
  const old = spawn(process.execPath, ['--input-type=module', '-e', code], {
    stdio: ['pipe', 'pipe', 'inherit'],
    env: { ...process.env, APPIMAGE: image },
  });
  await firstLine(old);
  await new Promise((resolve) => setTimeout(resolve, 300));
  assert.ok(!existsSync(note));
  old.kill('SIGKILL');
  assert.equal(
    await until(() => existsSync(note) && readFileSync(note, 'utf8'), 'the new process', 10_000),
    '--lang=id\n',
  );
  rmSync(folder, { recursive: true });
});

test('a wipe goes through every store and then tells what is left', async () => {
  const wiped: string[] = [];
  const step = (name: string) => async () => void wiped.push(name);
  const fail = async (): Promise<undefined> => {
    throw new Error('first');
  };
  const core = {
    registry: {
      flush() {},
      isSaved: () => true,
      list: () => [{ id: 'a' }, { id: 'b' }],
      remove: async (id: string) => (id === 'a' ? fail() : void wiped.push(id)),
    },
    workspaces: {
      list: () => [{ id: 'ws' }],
      remove: (id: string) => void wiped.push(id),
      flush() {},
      isSaved: () => false, // the disk is full
    },
    downloads: { erase: step('downloads') },
    signIns: { info: { clearLocalData: step('sign-ins') } },
  };
  const features = {
    owner: { clearLocalData: step('owner') },
    lock: { clearLocalData: step('lock') },
    diagnostics: { clearLocalData: fail },
    sync: { stopSharing: step('sync') },
    chat: { clearLocalData: step('chat') },
  };
  const userData = mkdtempSync(join(tmpdir(), 'hv-wipe-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));
  for (const name of [
    'services.json',
    'services.json.corrupt-1',
    'services.json.missing-2',
    'network.json.unreadable-3',
  ])
    writeFileSync(join(userData, name), '');
  const wipe = (askedBy: 'leaver' | 'newcomer') =>
    wipeLocalData({ userData, core: core as never, features, askedBy, lang: () => 'en', log: nullLogger });
  await assert.rejects(wipe('newcomer'), /could not be removed: services, workspaces, technical reports\. /);
  assert.deepEqual(wiped, ['sync', 'chat', 'b', 'sign-ins', 'ws', 'downloads', 'owner']);
  assert.deepEqual(readdirSync(userData), ['services.json', 'wipe-unfinished']);
  assert.equal(isLeaversWipeUnfinished(userData), false);
  await assert.rejects(wipe('leaver'));
  assert.equal(isLeaversWipeUnfinished(userData), true);

  core.registry.remove = step('services');
  core.workspaces.isSaved = () => true;
  features.diagnostics.clearLocalData = step('diagnostics');
  features.owner.clearLocalData = async () => void wiped.push(`unfinished: ${isWipeUnfinished(userData)}`);
  await wipe('leaver');
  // The lock hides what is left until the end, and the owner gate finds a free computer.
  assert.deepEqual(wiped.slice(-2), ['lock', 'unfinished: false']);
});
