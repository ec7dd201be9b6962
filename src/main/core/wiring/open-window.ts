// Makes the main window and gives it what it needs of the core.
import { join } from 'node:path';
import type { Host, Page } from '../../../host/api';
import type { TestOverrides } from '../../base/development/test-overrides';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';
import type { Timers } from '../../base/timing/timers';
import type { Push } from '../../base/ui-parts/event-pusher';
import { BLANK_PAGE_URL } from '../../desktop/app-pages/page-server';
import { APP_INDEX_URL } from '../../desktop/app-pages/page-sites';
import type { StartState } from '../../desktop/window/first-show';
import { createMainWindow } from '../../desktop/window/main-window';
import type { Splash } from '../../desktop/window/splash/splash-window';
import { currentThemeColors } from '../../desktop/window/theme-colors';
import type { Features } from '../features/feature-list';
import type { QuitGate } from '../quit/quit-gate';
import type { Saving } from '../quit/saving';
import type { Core } from './create-core';
import type { DesktopParts } from './desktop-parts';

export type OpenWindowDeps = {
  host: Host;
  userData: string;
  core: Core;
  features: Pick<Features, 'lock' | 'privacyScreen'>;
  desktop: DesktopParts;
  push: Push;
  servePage: (page: Page) => void;
  gate: QuitGate;
  saving: Pick<Saving, 'flushStores' | 'beginForLogOff'>;
  onWindowLost: () => void;
  launchedAtLogin: boolean;
  startState: StartState;
  splash: Splash | null;
  overrides: TestOverrides;
  environment: Readonly<Record<string, string | undefined>>;
  timers: Timers;
  log: Logger;
};

/** Development builds may show the page from a development server. */
function findDevelopmentOrigin({ host, environment, log }: OpenWindowDeps): string | null {
  const address = environment['HV_UI_URL'];
  if (host.app.isPackaged || !address) return null;
  if (URL.canParse(address)) return new URL(address).origin;
  log.warn('HV_UI_URL bukan alamat; halaman aplikasi sendiri dipakai');
  return null;
}

export function openWindow(deps: OpenWindowDeps) {
  const { host, core, features, desktop, push, gate, saving, overrides, log } = deps;
  const { timers, launchedAtLogin, startState, splash, onWindowLost } = deps;
  const { settings, lang, views } = core;
  const { lock, privacyScreen } = features;
  const devOrigin = findDevelopmentOrigin(deps);
  const ownAddress = overrides.blankUi ? BLANK_PAGE_URL : APP_INDEX_URL;

  const mainWindow = createMainWindow({
    host,
    timers,
    launchedAtLogin,
    startState,
    splash,
    onWindowLost,
    settings,
    log: log.child('window'),
    lang,
    statePath: join(deps.userData, 'window-state.json'),
    rendererUrl: devOrigin ?? ownAddress,
    devOrigin,
    themeColors: () => currentThemeColors(settings.get().theme, host.theme),

    equipPage(page, window) {
      deps.servePage(page);
      desktop.equipUiPage(page, window);
      page.onNavigationStarted(({ isMainFrame, isSameDocument }) => {
        if (isMainFrame && !isSameDocument) closeWhatItOpened();
      });
      page.onProcessGone(closeWhatItOpened);
    },
    createTaskbarMark(window) {
      desktop.taskbarOverlay.follow(window);
      return desktop.taskbarOverlay;
    },
    openExternal: (address) => core.openExternal(address, null),
    suspendViews: views.suspendForUiFailure,
    isPrivacyActive: privacyScreen.isActive,
    neutralTitle: () => t(lang(), 'privacy.neutralTitle'),
    hasTray: desktop.tray.exists,

    isQuitting: gate.isQuitting,
    isShuttingDown: gate.isShuttingDown,
    requestQuit: gate.quitThrough,

    onMaximizedChange: (isMaximized) => push('window:maximizedChanged', isMaximized),
    onShownChange: (isShown) => push('window:shownChanged', isShown),
    onSeenChange: (isSeen) => push('window:seenChanged', isSeen),
    onUserInput: lock.noteActivity,
    onFirstCloseToTray() {
      const body = t(lang(), 'tray.closedHintBody');
      desktop.notifications.showSystem({
        title: t(lang(), 'tray.closedHintTitle'),
        body,
        privateBody: body,
        isSilent: true,
        onClick: mainWindow.show,
      });
    },
    flushSessions: saving.beginForLogOff,
    flushNow: saving.flushStores,
    onSessionEnd: gate.noteSystemEnding,
  });

  /** The page is gone, and with it whoever would close them. */
  function closeWhatItOpened() {
    host.setTooltip(null);
    if (views.isOverlayOpen()) void views.setOverlay(false);
    views.forgetCursor();
    desktop.shortcutRecording.note(false);
  }

  return mainWindow;
}
