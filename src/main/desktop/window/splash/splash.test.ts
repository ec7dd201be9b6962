import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, test } from 'vitest';
import type { Rectangle, Window } from '../../../../host/api';
import { DEFAULT_SETTINGS, type Settings } from '../../../../shared/app/settings';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { NO_OVERRIDES } from '../../../base/development/test-overrides';
import type { Logger } from '../../../base/logging/log';
import { nullLogger } from '../../../base/logging/logger';
import { createEarlyEvents } from './early-events';
import { splashHtml } from './splash-page';
import { placeSplash } from './splash-placement';
import { openStartupSplash, type SplashFacts, type StartupSplashOptions, shouldShowSplash } from './startup-splash';

const folder = mkdtempSync(join(tmpdir(), 'splash-'));
afterAll(() => rmSync(folder, { recursive: true }));

const wanted: SplashFacts = {
  isEnabled: true,
  launchedAtLogin: false,
  startMinimized: false,
  startState: null,
  isPrivacyHeld: false,
};
const wishes: Array<[name: string, facts: Partial<SplashFacts>, isWanted: boolean]> = [
  ['started by hand', { startMinimized: true }, true],
  ['started at login', { launchedAtLogin: true }, true],
  ['started at login into the tray', { launchedAtLogin: true, startMinimized: true }, false],
  ['back from an update, hidden as before', { startState: 'hidden' }, false],
  ['back from an update, minimized as before', { startState: 'minimized' }, false],
  ['the privacy screen was on', { isPrivacyHeld: true }, false],
  ['switched off', { isEnabled: false }, false],
];
for (const [name, facts, isWanted] of wishes) {
  test(`is there a splash? ${name}`, () => assert.equal(shouldShowSplash({ ...wanted, ...facts }), isWanted));
}

function setup({
  reduceMotion = 'off',
  ...options
}: Partial<StartupSplashOptions> & { reduceMotion?: Settings['appearance']['reduceMotion'] } = {}) {
  const host = createMemoryHost();
  const timers = createManualTimers();
  const reasons: unknown[] = [];
  const note = (_: string, details?: Readonly<Record<string, unknown>>) => {
    if (details && 'reason' in details) reasons.push(details['reason']);
  };
  const log: Logger = { ...nullLogger, info: note, warn: note };
  host.app.onAllWindowsClosed(() => {});
  const splash = openStartupSplash({
    host,
    timers,
    log,
    settings: { ...DEFAULT_SETTINGS, appearance: { ...DEFAULT_SETTINGS.appearance, reduceMotion } },
    launchedAtLogin: false,
    startState: null,
    statePath: join(folder, 'none.json'),
    overrides: NO_OVERRIDES,
    isPrivacyHeld: () => false,
    ...options,
  });
  assert.ok(splash);
  const window = host.app.windows()[0] as Window;
  return { host, timers, splash, window, drive: host.drive.window(window), reasons };
}

test('stays until its movement is over, and a moment behind the main window', () => {
  const { timers, splash, window, drive } = setup();
  assert.equal(splash.holdMs(), 0);
  drive.readyToShow();
  assert.ok(window.isVisible && !window.isFocused);
  timers.advance(300);
  assert.equal(splash.holdMs(), 1_050);
  timers.advance(1_050);
  splash.dismiss('shown');
  timers.advance(119);
  assert.ok(window.isVisible);
  timers.advance(1);
  assert.ok(!window.isVisible && !window.isDestroyed);
  timers.advance(2_000);
  assert.ok(window.isDestroyed);
});

test('needs less time when nothing moves', () => {
  const { splash, drive } = setup({ reduceMotion: 'on' });
  drive.readyToShow();
  assert.equal(splash.holdMs(), 400);
});

test('a splash that never appeared goes at once when the main window is there', () => {
  const { splash, window } = setup();
  splash.dismiss('shown');
  assert.ok(window.isDestroyed);
});

test('a shutdown ends a splash that is already leaving', () => {
  const { splash, window, drive } = setup();
  drive.readyToShow();
  splash.dismiss('shown');
  splash.dismiss('shown');
  assert.ok(!window.isDestroyed);
  splash.dismiss('shutdown');
  assert.ok(window.isDestroyed);
});

test('ends by itself when it is never ready', async () => {
  const { splash, timers, window, reasons } = setup();
  const shown = splash.whenShown(600);
  timers.advance(15_000);
  assert.ok(window.isDestroyed);
  assert.equal(reasons.at(-1), 'cap');
  assert.equal(await shown, false);
});

test('tells once that the user closed it, when it is already gone', async () => {
  const { splash, drive } = setup();
  const heard: boolean[] = [];
  splash.onClosedExternally(() => heard.push(splash.closedExternally()));
  drive.readyToShow();
  drive.askToClose();
  assert.deepEqual(heard, []);
  await new Promise(setImmediate);
  assert.deepEqual(heard, [true]);
});

test('a quit takes the splash along, but not one that is held back', async () => {
  const { host, splash, window, reasons } = setup();
  const allow = host.app.onQuitting((request) => request.prevent());
  host.app.quit();
  await Promise.resolve();
  assert.ok(!window.isDestroyed);
  allow();
  host.app.quit();
  assert.ok(window.isDestroyed);
  assert.equal(splash.closedExternally(), false);
  assert.ok(!reasons.includes('closed'));
});

test('the start waits for the splash to appear, but not for ever', async () => {
  const { splash, drive, timers } = setup();
  const inTime = splash.whenShown(600);
  const tooLate = splash.whenShown(100);
  timers.advance(100);
  drive.readyToShow();
  assert.deepEqual([await inTime, await tooLate, await splash.whenShown(0)], [true, false, true]);
});

const display = (id: string, workArea: Rectangle) => ({
  id,
  label: id,
  size: workArea,
  workArea,
  scale: 1,
  isPrimary: id === 'left',
});
const places: Array<[name: string, state: object | null, x: number, y: number]> = [
  ['nothing stored: middle of the first display', null, 720, 360],
  ['middle of the stored window', { bounds: { x: 100, y: 100, width: 1000, height: 800 } }, 360, 340],
  [
    'middle of the display for a maximized window',
    { bounds: { x: 2000, y: 0, width: 800, height: 600 }, maximized: true },
    2320,
    240,
  ],
];
for (const [name, state, x, y] of places) {
  test(`stands where the main window will be: ${name}`, () => {
    const host = createMemoryHost();
    host.drive.setDisplays([
      display('left', { x: 0, y: 0, width: 1920, height: 1040 }),
      display('right', { x: 1920, y: 0, width: 1280, height: 800 }),
    ]);
    const statePath = join(folder, 'state.json');
    writeFileSync(statePath, JSON.stringify(state));
    assert.deepEqual(placeSplash(statePath, host.displays), { x, y, width: 480, height: 320 });
  });
}

test('the page shows the version as text', () => {
  const options = { lang: 'id', theme: 'dark', version: '1<b>\n2', motion: 'reduce', effectsLite: false } as const;
  const page = splashHtml(options);
  assert.match(page, /v1&lt;b&gt;2</);
  assert.doesNotMatch(page, /@keyframes|<script/);
  assert.doesNotMatch(splashHtml({ ...options, version: ' ' }), /class="ver"/);
});

test('early events reach only the listeners that came later, once and in order', () => {
  const host = createMemoryHost();
  const heard: string[] = [];
  host.app.onProcessGone(() => heard.push('heard when it happened'));
  const early = createEarlyEvents(() => heard.push('failed'));
  early.hold(host.power.onSuspended);
  early.hold(host.app.onProcessGone);
  host.drive.processGone('GPU', 'crashed');
  host.drive.power('suspended');
  early.stop();
  host.drive.power('suspended');

  host.power.onSuspended(() => {
    throw new Error('a listener that fails');
  });
  host.power.onSuspended(() => heard.push('suspended'));
  host.app.onProcessGone(({ type }) => heard.push(type));
  early.release();
  early.release();
  assert.deepEqual(heard, ['heard when it happened', 'GPU', 'failed', 'suspended']);
});
