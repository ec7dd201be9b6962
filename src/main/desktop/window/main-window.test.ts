import assert from 'node:assert/strict';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, test } from 'vitest';
import { DEFAULT_SETTINGS, type Settings } from '../../../shared/app/settings';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost, type MemoryHostOptions } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import { APP_INDEX_URL } from '../app-pages/page-sites';
import { decideFirstShow, type FirstShow, type FirstShowFacts } from './first-show';
import { createMainWindow, type MainWindowDeps } from './main-window';
import type { Splash, SplashDismissal } from './splash/splash-window';
import { THEME_COLORS } from './theme-colors';
import type { WindowState } from './window-state';

const folder = mkdtempSync(join(tmpdir(), 'main-window-'));
afterAll(() => rmSync(folder, { recursive: true }));

const usual: FirstShowFacts = {
  isShowRequested: false,
  isShuttingDown: false,
  startsInTray: false,
  startsMinimized: false,
  wasSplashClosed: false,
  splashHoldMs: 0,
};
const endings: Array<[name: string, facts: Partial<FirstShowFacts>, ending: FirstShow]> = [
  ['usual', {}, 'now'],
  ['the splash still moves', { splashHoldMs: 1 }, 'after_splash'],
  ['into the tray', { startsInTray: true, wasSplashClosed: true }, 'tray'],
  ['minimized as before the update', { startsMinimized: true, splashHoldMs: 1 }, 'minimized'],
  ['the user closed the splash', { wasSplashClosed: true }, 'splash_closed'],
  ['somebody asks for the window', { isShowRequested: true, startsInTray: true, splashHoldMs: 1 }, 'now'],
  ['the application quits', { isShuttingDown: true, isShowRequested: true }, 'none'],
];
for (const [name, facts, ending] of endings) {
  test(`first show: ${name}`, () => assert.equal(decideFirstShow({ ...usual, ...facts }), ending));
}

type Options = MemoryHostOptions & {
  stored?: Partial<WindowState>;
  settings?: Partial<Settings>;
  deps?: Partial<MainWindowDeps>;
};

let lastFile = 0;
function setup({ stored = {}, settings = {}, deps = {}, ...hostOptions }: Options = {}) {
  const statePath = join(folder, `state-${++lastFile}.json`);
  writeFileSync(statePath, JSON.stringify(stored));
  const host = createMemoryHost(hostOptions);
  host.app.onAllWindowsClosed(() => {});
  const timers = createManualTimers();
  const heard: string[] = [];
  const flags = { isQuitting: false, isShuttingDown: false };
  const hear = (name: string) => (value?: unknown) => {
    heard.push(value === undefined ? name : `${name} ${value}`);
  };
  const controller = createMainWindow({
    host,
    timers,
    statePath,
    settings: { get: () => ({ ...DEFAULT_SETTINGS, ...settings }) },
    log: nullLogger,
    lang: () => 'en',
    rendererUrl: APP_INDEX_URL,
    devOrigin: null,
    themeColors: () => THEME_COLORS.dark,
    launchedAtLogin: false,
    startState: null,
    splash: null,
    equipPage() {},
    createTaskbarMark: () => ({ setScreenShare: hear('share mark') }),
    openExternal: hear('outside'),
    suspendViews() {},
    isPrivacyActive: () => false,
    neutralTitle: () => 'Crypto Markets',
    hasTray: () => true,
    isQuitting: () => flags.isQuitting,
    isShuttingDown: () => flags.isShuttingDown,
    requestQuit: hear('quit'),
    onMaximizedChange() {},
    onShownChange: hear('shown'),
    onSeenChange: hear('seen'),
    onUserInput() {},
    onFirstCloseToTray: hear('tray hint'),
    onWindowLost: hear('lost'),
    flushSessions: hear('sessions'),
    flushNow: hear('stores'),
    onSessionEnd: hear('session end'),
    ...deps,
  });
  const open = () => {
    const window = controller.create();
    const drive = host.drive.window(window);
    const page = host.drive.page(window.page!);
    return { window, drive, page };
  };
  const readState = (): WindowState => {
    controller.flush();
    return JSON.parse(readFileSync(statePath, 'utf8'));
  };
  return { controller, host, timers, heard, flags, open, readState };
}

function createSplashStandIn(holdMs: number) {
  const dismissals: SplashDismissal[] = [];
  let close = () => {};
  const splash: Splash = {
    holdMs: () => holdMs,
    dismiss: (reason) => void dismissals.push(reason),
    closedExternally: () => false,
    onClosedExternally(listener) {
      close = listener;
      return () => {};
    },
    whenShown: async () => true,
  };
  return { splash, dismissals, close: () => close() };
}

test('comes back where it was, maximized as it was', () => {
  const bounds = { x: 100, y: 50, width: 1000, height: 700 };
  const { open } = setup({ stored: { bounds, maximized: true } });
  const { window, drive } = open();
  assert.ok(!window.isVisible);
  drive.readyToShow();
  assert.ok(window.isVisible && window.isMaximized);
  assert.deepEqual(window.bounds, bounds);
});

test('shows itself when the page never says that it is painted', () => {
  const { open, timers } = setup();
  const { window } = open();
  timers.advance(8_000);
  assert.ok(window.isVisible);
});

test('started into the tray, it waits there and remembers that it was maximized', () => {
  const { controller, open, readState } = setup({
    stored: { maximized: true },
    settings: { startMinimized: true },
    deps: { launchedAtLogin: true },
  });
  const { window, drive } = open();
  drive.readyToShow();
  assert.ok(!window.isVisible);
  assert.equal(readState().maximized, true);
  controller.show();
  assert.ok(window.isVisible && window.isMaximized);
});

test('stands in the taskbar when it was minimized before an update, or when there is no tray to hide in', () => {
  const afterUpdate = setup({ deps: { startState: 'minimized' } }).open();
  afterUpdate.drive.readyToShow();
  assert.ok(afterUpdate.window.isVisible && afterUpdate.window.isMinimized);

  const { controller, open } = setup({ deps: { startState: 'hidden' } });
  const { window, drive } = open();
  controller.leaveTray();
  assert.ok(!window.isVisible); // its first show decides
  drive.readyToShow();
  controller.leaveTray();
  assert.ok(window.isVisible && window.isMinimized);
});

test('takes over from the splash when its time is up', () => {
  const { splash, dismissals } = createSplashStandIn(700);
  const { open, timers } = setup({ deps: { splash } });
  const { window, drive } = open();
  drive.readyToShow();
  timers.advance(699);
  assert.ok(!window.isVisible);
  timers.advance(1);
  assert.ok(window.isVisible);
  assert.deepEqual(dismissals, ['shown']);
});

test('does not wait for the splash when it is wanted', () => {
  const { splash, dismissals } = createSplashStandIn(700);
  const { controller, open } = setup({ deps: { splash } });
  const { window, drive } = open();
  drive.readyToShow();
  controller.show();
  assert.ok(window.isVisible && window.isFocused);
  assert.deepEqual(dismissals, ['shown']);
});

const splashEnds: Array<[closeToTray: boolean, heard: string[]]> = [
  [true, ['tray hint']],
  [false, ['quit']],
];
for (const [closeToTray, expected] of splashEnds) {
  test(`closing the splash counts as closing the window (to the tray: ${closeToTray})`, () => {
    const { splash, close } = createSplashStandIn(700);
    const { open, timers, heard } = setup({ deps: { splash }, settings: { closeToTray } });
    const { window, drive } = open();
    drive.readyToShow();
    close();
    timers.advance(10_000);
    assert.ok(!window.isVisible);
    assert.deepEqual(heard, expected);
  });
}

function openAndShow(options: Options = {}) {
  const made = setup(options);
  const opened = made.open();
  opened.drive.readyToShow();
  made.heard.length = 0;
  return { ...made, ...opened };
}

test('closes to the tray, says so once, and returns', () => {
  const { controller, window, drive, heard, readState } = openAndShow();
  drive.askToClose();
  assert.ok(!window.isVisible && !window.isDestroyed);
  controller.show();
  drive.askToClose();
  assert.equal(heard.filter((entry) => entry === 'tray hint').length, 1);
  assert.equal(readState().closedHintShown, true);
});

test('leaves fullscreen before it hides', () => {
  const { window, drive } = openAndShow();
  drive.setFullscreen(true);
  drive.askToClose();
  assert.ok(!window.isFullscreen && !window.isVisible);
});

test('ends the application where there is no tray to live in', () => {
  const { drive, heard } = openAndShow({ deps: { hasTray: () => false } });
  drive.askToClose();
  assert.equal(heard.at(-1), 'quit');
  assert.ok(!heard.includes('tray hint'));
});

test('closing it quits when the user wants that, and closes it only when the quit runs', () => {
  const { window, drive, heard, flags } = openAndShow({ settings: { closeToTray: false } });
  drive.askToClose();
  assert.deepEqual([heard.at(-1), window.isDestroyed], ['quit', false]);
  flags.isQuitting = true; // it may still be taken back
  drive.askToClose();
  assert.ok(!window.isDestroyed && !window.isVisible);
  flags.isShuttingDown = true;
  drive.askToClose();
  assert.ok(window.isDestroyed);
});

test('a click on the tray icon hides the window that it took the focus from', () => {
  const { controller, window, drive, timers, host } = openAndShow();
  const other = host.createWindow({ kind: 'picker' });
  other.focus();
  timers.advance(299);
  controller.toggle();
  assert.ok(!window.isVisible);
  controller.toggle();
  assert.ok(window.isVisible && window.isFocused);

  drive.loseFocus();
  other.focus();
  timers.advance(300);
  controller.toggle();
  assert.ok(window.isVisible && window.isFocused);
});

test('asks for a new start when the window is gone, but not during a quit', () => {
  const { controller, window, heard, flags } = openAndShow();
  window.destroy();
  flags.isQuitting = true;
  controller.show();
  assert.ok(!heard.includes('lost'));
  flags.isQuitting = false;
  controller.toggle();
  assert.equal(heard.at(-1), 'lost');
});

test('is seen only in front of an unlocked screen, also when the end of the lock was never reported', () => {
  const { controller, host, page, heard, timers } = openAndShow();
  assert.ok(controller.isSeen());
  host.drive.setIdle(0, 'locked');
  controller.setOsLocked(true);
  page.input('mouseDown');
  host.drive.setIdle(0);
  page.input('mouseDown'); // too soon to ask the system again
  assert.ok(!controller.isSeen());
  timers.advance(1_000);
  page.input('mouseDown');
  assert.ok(controller.isSeen());
  assert.deepEqual(heard, ['seen false', 'seen true']);
});

test('a display that goes away moves no visible window, and keeps none from whoever asks for it', () => {
  const { controller, window, host, readState } = openAndShow();
  const [screen] = host.displays.all();
  const far = { x: 3_000, y: 100, width: 900, height: 700 };
  for (const isHidden of [false, true]) {
    window.setBounds(far);
    host.drive.setDisplays([screen!]);
    assert.deepEqual(window.bounds, far);
    if (isHidden) window.hide();
    controller.show();
    assert.ok(window.bounds.x + window.bounds.width <= screen!.workArea.width);
    assert.deepEqual(readState().bounds, window.bounds);
  }
  const partlyOutside = { ...far, x: 1_500 };
  window.setBounds(partlyOutside);
  controller.show();
  assert.deepEqual(window.bounds, partlyOutside);
});

test('a maximized window whose display went away is in sight when it gets its own size back', () => {
  const { window, host, timers } = openAndShow();
  const [screen] = host.displays.all();
  window.setBounds({ x: 3_000, y: 100, width: 900, height: 700 });
  window.maximize();
  host.drive.setDisplays([screen!]);
  window.unmaximize();
  timers.advance(1_000);
  assert.ok(window.bounds.x + window.bounds.width <= screen!.workArea.width);
});

test('nothing else takes the place of the UI page', async () => {
  const { window, page, heard } = openAndShow();
  await new Promise(setImmediate);
  assert.equal(await page.navigate('https://example.com/a'), false);
  assert.equal(await page.navigate('file:///etc/passwd'), false);
  assert.equal(page.openWindow('http://example.com/b'), null);
  assert.equal(page.openWindow('javascript:alert(1)'), null);
  assert.equal(window.page?.url, APP_INDEX_URL);
  assert.deepEqual(heard, ['outside https://example.com/a', 'outside http://example.com/b']);
});

const addresses: Array<[address: string, isTrusted: boolean]> = [
  ['app://hv/index.html', true],
  ['http://127.0.0.1:5173/', true],
  ['http://127.0.0.1:51730/', false],
  ['app://hv.example/index.html', false],
  ['app://liveview/liveview.html', false],
  ['https://example.com/app://hv/', false],
];
test('trusts only its own pages', () => {
  const { controller } = setup({ deps: { devOrigin: 'http://127.0.0.1:5173' } });
  assert.deepEqual(
    addresses.map(([address]) => [address, controller.isTrustedUiUrl(address)]),
    addresses,
  );
});

test('writes everything down when the system ends the session, also when a part of it fails', () => {
  const { drive, heard } = openAndShow({
    deps: {
      flushNow() {
        throw new Error('the disk is full');
      },
    },
  });
  drive.sessionEnding();
  assert.deepEqual(heard, ['sessions', 'sessions', 'session end', 'quit']);
});

test('hands out the service that an earlier version saw last only once', () => {
  const { controller, readState } = setup({ stored: { lastActive: 'abc' } });
  assert.deepEqual([controller.takeLegacyLastActive(), controller.takeLegacyLastActive()], ['abc', null]);
  controller.setGpuCrashHistory(Array.from({ length: 20 }, (_, index) => `${index}`));
  assert.deepEqual([readState().lastActive, readState().gpuCrashes.length, readState().gpuCrashes[0]], [null, 16, '4']);
});
