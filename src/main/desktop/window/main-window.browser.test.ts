// The splash and the main window on a real screen, with the built page.
import assert from 'node:assert/strict';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, test, vi } from 'vitest';
import type { Host, Window } from '../../../host/api';
import { createHost } from '../../../host/host';
import { DEFAULT_SETTINGS } from '../../../shared/app/settings';
import { ipcChannel } from '../../../shared/bridge/ui-messages';
import { startPrivateDesktop, until } from '../../../testing/desk/private-desktop';
import { NO_OVERRIDES } from '../../base/development/test-overrides';
import { nullLogger } from '../../base/logging/logger';
import { systemTimers } from '../../base/timing/timers';
import { handleAppProtocol, registerAppSchemePrivileges } from '../app-pages/page-server';
import { APP_INDEX_URL } from '../app-pages/page-sites';
import { createMainWindow, type MainWindowController } from './main-window';
import { openStartupSplash } from './splash/startup-splash';
import { THEME_COLORS } from './theme-colors';

const appFolder = resolve(import.meta.dirname, '../../../..');
const ignore = () => {};

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
let host: Host;
let controller: MainWindowController;
let window: Window;
let isQuitting = false;
const order: string[] = [];

beforeAll(async () => {
  desktop = await startPrivateDesktop();
  await desktop.startScreen();
  process.env['DISPLAY'] = desktop.environment['DISPLAY']; // for the browser, which inherits ours
  const { environment, folder } = desktop;
  host = createHost({ appFolder, userDataFolder: join(folder, 'data'), environment, report: ignore });
  registerAppSchemePrivileges(host.app);
  await host.app.ready();

  const common = {
    host,
    timers: systemTimers,
    log: nullLogger,
    statePath: join(folder, 'window-state.json'),
    launchedAtLogin: false,
    startState: null,
  };
  const splash = openStartupSplash({
    ...common,
    settings: DEFAULT_SETTINGS,
    overrides: NO_OVERRIDES,
    isPrivacyHeld: () => false,
  });
  if (await splash?.whenShown(10_000)) order.push('splash');
  handleAppProtocol(host.session(''), {
    rootFolder: join(appFolder, 'dist/ui'),
    log: nullLogger,
    hasBlankPage: false,
  });
  controller = createMainWindow({
    ...common,
    settings: { get: () => DEFAULT_SETTINGS },
    lang: () => 'en',
    rendererUrl: APP_INDEX_URL,
    devOrigin: null,
    themeColors: () => THEME_COLORS.dark,
    splash,
    // The page draws nothing before it knows this.
    equipPage: (page) => void page.handleRequest(ipcChannel('privacyScreen:status'), () => ({ active: false })),
    createTaskbarMark: () => ({ setScreenShare: ignore }),
    openExternal: ignore,
    suspendViews: ignore,
    isPrivacyActive: () => false,
    neutralTitle: () => '',
    hasTray: () => true,
    isQuitting: () => isQuitting,
    isShuttingDown: () => isQuitting,
    requestQuit: ignore,
    onMaximizedChange: ignore,
    onShownChange: ignore,
    onSeenChange: ignore,
    onUserInput: ignore,
    onFirstCloseToTray: ignore,
    onWindowLost: ignore,
    flushSessions: ignore,
    flushNow: ignore,
    onSessionEnd: ignore,
  });
  host.app.onWindowCreated((created) => {
    created.onReadyToShow(() => order.push('painted'));
    created.onShown(() => order.push('shown'));
  });
  window = controller.create();
  await until(() => window.isVisible, 'the main window', 20_000);
});

afterAll(async () => {
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  isQuitting = true;
  host?.app.quit();
  await until(() => exit.mock.calls.length > 0, 'the end of the application', 10_000);
  await desktop?.stop();
});

const readPage = (code: string) => window.page?.mainFrame?.run(code).catch(() => null);

test('the window takes the place of the splash when it is painted', async () => {
  assert.deepEqual(order, ['splash', 'painted', 'shown']);
  await until(() => readPage('document.body.innerText.length > 0'), 'its first words');
});

test('a closed window comes back with the same page', async () => {
  await readPage('window.isStillHere = true');
  window.close();
  assert.ok(!window.isVisible && !window.isDestroyed);
  controller.show();
  assert.ok(window.isVisible);
  assert.equal(await readPage('window.isStillHere'), true);
});

test('a page that crashed is there again by itself', async () => {
  await readPage('window.isStillHere = true');
  window.page?.endProcess();
  await until(() => readPage('window.isStillHere === undefined && document.readyState === "complete"'), 'page', 20_000);
  assert.equal(window.page?.url, APP_INDEX_URL);
});
