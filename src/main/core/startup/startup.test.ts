import assert from 'node:assert/strict';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../base/logging/logger';
import { createTriggerCoalescer } from '../recovery/trigger-coalescer';
import { createAutostartEntry } from './autostart-entry';
import { withoutOcclusion } from './browser-features';
import { formatDesktopEntry } from './desktop-entry';
import { isFreshInstall } from './fresh-install';
import { createLoginItem } from './login-item';
import { writeMenuEntry } from './menu-entry';
import { isImageReplaced } from './replaced-image';
import { createSecondInstanceRouter } from './second-instance-router';
import { startFeatures } from './start-features';

test('knows the first start of an installation, also after damaged files were set aside', () => {
  const cases: Array<[names: string[] | null, isFresh: boolean]> = [
    [[], true],
    [['logs', 'instance.json', 'my-settings.json'], true],
    [['Settings.JSON.corrupt-1798263240912'], false],
    [['services.json'], false],
    [null, false],
  ];
  for (const [names, isFresh] of cases) assert.equal(isFreshInstall(names), isFresh, String(names));
});

test('keeps the other switched-off features of the browser', () => {
  assert.equal(withoutOcclusion(' CalculateNativeWinOcclusion,,A , B'), 'A,B,CalculateNativeWinOcclusion');
});

test('a start entry names the program as desktops read it', () => {
  const lines = (program: string) => formatDesktopEntry([program, '--autostart'], []).split('\n');
  assert.ok(lines('/opt/a "b"/100%/run').includes(String.raw`Exec="env" "/opt/a \"b\"/100%%/run" "--autostart"`));
  assert.ok(lines('/opt/a b/run').includes('TryExec=/opt/a b/run'));
  assert.ok(!lines('/opt/$b/run').some((line) => line.startsWith('TryExec=')));
  assert.throws(() => lines('/opt/a\nExec=evil'));
});

test('respects what the user has done with the start entry outside the application', () => {
  const folder = mkdtempSync(join(tmpdir(), 'autostart-'));
  const environment = { XDG_CONFIG_HOME: folder };
  const { path, state } = createAutostartEntry(environment);
  const app = { platform: 'linux', isPackaged: true, executable: '/usr/bin/node', arguments: ['/app/start.js'] };
  const item = createLoginItem({ app: app as never, environment, log: nullLogger });

  assert.equal(item.apply(true, { keepsUserChoice: true }), 'removed_by_user');
  assert.equal(item.apply(true), 'written');
  assert.match(readFileSync(path, 'utf8'), /^Exec="\/usr\/bin\/node" "\/app\/start.js" "--autostart"$/m);
  assert.equal(state(), 'enabled');

  const switchedOff = '[Desktop Entry]\nHidden \t= TRUE \n';
  writeFileSync(path, switchedOff);
  assert.equal(item.apply(true, { keepsUserChoice: true }), 'kept');
  assert.equal(readFileSync(path, 'utf8'), switchedOff);
  item.apply(false);
  assert.equal(state(), 'missing');
  rmSync(folder, { recursive: true });
});

test('the menu entry starts what the person started last, but the project never takes it from a release', () => {
  const folder = mkdtempSync(join(tmpdir(), 'menu-'));
  const path = join(folder, 'data/applications/halvana.desktop');
  const put = (name: string) => {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), '', { mode: 0o755 });
    return join(folder, name);
  };
  const image = put('Halvana.AppImage');
  const projectStart = put('project/scripts/start.mjs');
  const icon = put('project/resources/app-icon.png');
  const start = (isPackaged: boolean, more: Record<string, string> = {}) => {
    const app = { platform: 'linux', isPackaged, executable: process.execPath, appFolder: join(folder, 'project') };
    const environment = { XDG_DATA_HOME: join(folder, 'data'), ...(isPackaged && { APPIMAGE: image }), ...more };
    writeMenuEntry({ app: { ...app, arguments: ['start.js'] } as never, environment, log: nullLogger });
    return existsSync(path) ? (readFileSync(path, 'utf8').match(/^Exec=(.*)$/m)?.[1] ?? 'hidden') : null;
  };
  const project = `"${process.execPath}" "${projectStart}"`;

  assert.equal(start(false, { HV_USER_DATA: '/tmp/trial' }), null);
  assert.equal(start(false), project);
  assert.ok(readFileSync(path, 'utf8').includes(`\nTryExec=${projectStart}\n`), 'gone with the project');
  assert.equal(start(true), `"${image}"`);
  assert.equal(start(false), `"${image}"`);
  rmSync(image);
  assert.equal(start(false), project);
  rmSync(icon); // a later fault leaves the entry as it is
  assert.equal(start(true), project);
  put('project/resources/app-icon.png');
  writeFileSync(path, '[Desktop Entry]\nNoDisplay=true\n');
  assert.equal(start(true), 'hidden');
  rmSync(folder, { recursive: true });
});

test('an image that was replaced while it started is known by its first lines', () => {
  const folder = mkdtempSync(join(tmpdir(), 'replaced-'));
  const head = readFileSync(join(import.meta.dirname, '../../../../scripts/release-image.sh'), 'utf8');
  const write = (name: string, text: string) => writeFileSync(join(folder, name), text);
  const release = (version: string) => head.replaceAll('@VERSION@', version).replaceAll('@DIGEST@', 'abc');
  write('ours', release('0.5.6'));
  write('newer', release('0.6.0'));
  write('older', release('0.5.5'));
  write('another program', '#!/bin/sh\necho');
  const app = { name: 'Halvana', appFolder: '/cache/images/0.5.6-abc' };
  const cases: Array<[image: string, unpacked: string, isReplaced: boolean]> = [
    ['ours', app.appFolder, false],
    ['newer', app.appFolder, true],
    ['older', app.appFolder, true],
    ['another program', app.appFolder, false],
    ['gone', app.appFolder, false],
    ['newer', '/cache/images/of-whoever-started-us', false],
  ];
  for (const [image, APPDIR, isReplaced] of cases)
    assert.equal(isImageReplaced(app, { APPIMAGE: join(folder, image), APPDIR }), isReplaced, `${image} ${APPDIR}`);
  assert.equal(isImageReplaced(app, {}), false);
  rmSync(folder, { recursive: true });
});

test('a feature that fails takes only those with it that rely on it', () => {
  const started: string[] = [];
  const failed: unknown[] = [];
  const feature = (name: string, needs: string[] = []) => ({ needs, start: () => void started.push(name) });
  startFeatures(
    {
      hub: feature('hub', ['guard', 'team']),
      team: {
        start() {
          throw new RangeError('broken');
        },
      },
      guard: feature('guard'),
      remote: feature('remote', ['hub']),
      sync: feature('sync', ['guard']),
    },
    { log: nullLogger, onFailed: (error) => failed.push(error) },
  );
  assert.deepEqual(started, ['guard', 'sync']);
  assert.equal(failed.length, 1);
});

test('a second start may go once it has got the window, and waits for one that ends', () => {
  const state = { isQuitting: false, isQuitPending: false };
  const done: string[] = [];
  const second = createSecondInstanceRouter(nullLogger);
  const start = (name: string) => second.handle({ dismiss: () => void done.push(`${name} goes`) });
  start('too early');
  assert.equal(done.length, 0);
  second.attach({
    show: () => void done.push('show'),
    isQuitting: () => state.isQuitting,
    isQuitPending: () => state.isQuitPending,
  });
  assert.deepEqual(done.splice(0), ['show', 'too early goes']);

  state.isQuitPending = true;
  start('during an update');
  assert.equal(done.length, 0);
  state.isQuitPending = false;
  second.quitWithdrawn();
  assert.deepEqual(done.splice(0), ['show', 'during an update goes']);

  state.isQuitting = true;
  start('too late');
  assert.equal(done.length, 0);
});

test('many triggers in a short time become two runs', () => {
  const timers = createManualTimers();
  const runs: number[] = [];
  const trigger = createTriggerCoalescer(timers, 2_000, () => runs.push(timers.monotonicMs()));
  for (const pauseMs of [0, 500, 1_000]) {
    timers.advance(pauseMs);
    trigger();
  }
  timers.advance(5_000);
  assert.deepEqual(runs, [0, 2_000]);
});
