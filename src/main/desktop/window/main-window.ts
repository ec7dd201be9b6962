// The one main window: how it is made, shown, hidden and closed. Closing it usually leaves the application in the tray.
import type { Host, Page, Window } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import { APP_NAME } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import { createFirstShow, type StartState, showMinimized } from './first-show';
import { TITLE_BAR_HEIGHT } from './placement';
import { createPlacementKeeper, resolveOpening } from './placement-keeper';
import { createUiRecovery } from './recovery/ui-recovery';
import type { Splash } from './splash/splash-window';
import type { ThemeColors } from './theme-colors';
import { guardUiPage, isTrustedUiUrl } from './ui-page-guard';
import { createWindowAttention, isWindowShown } from './window-attention';
import { GPU_CRASH_HISTORY_MAX, openWindowState } from './window-state';

// A click on the tray icon takes the focus from the window before the core hears of the click.
const FOCUS_LOST_TO_TRAY_MS = 300;

export type MainWindowDeps = {
  host: Pick<Host, 'app' | 'createWindow' | 'displays' | 'dialogs' | 'power'>;
  settings: Pick<SettingsService, 'get'>;
  timers: Timers;
  log: Logger;
  lang: () => Lang;
  /** Of window-state.json. */
  statePath: string;
  /** Of the UI page. */
  rendererUrl: string;
  /** A development server that stands in for the built pages. */
  devOrigin: string | null;
  themeColors: () => ThemeColors;

  launchedAtLogin: boolean;
  /** How the window was before the application restarted itself to install an update. */
  startState: StartState;
  splash: Splash | null;

  /** Keyboard commands and context menu of the UI page. */
  equipPage: (page: Page, window: Window) => void;
  /** The mark on the taskbar button while a screen is shared. */
  createTaskbarMark: (window: Window) => { setScreenShare(isActive: boolean): void };
  openExternal: (address: string) => void;
  suspendViews: (on: boolean) => void;
  isPrivacyActive: () => boolean;
  /** What the window calls itself while the privacy screen is on. */
  neutralTitle: () => string;
  /** Without a tray a closed window stays in the taskbar, where the user finds it again. */
  hasTray: () => boolean;

  /** A quit was decided; it can still be taken back. */
  isQuitting: () => boolean;
  /** The quit really runs. */
  isShuttingDown: () => boolean;
  requestQuit: () => void;

  onMaximizedChange: (isMaximized: boolean) => void;
  onShownChange: (isShown: boolean) => void;
  onSeenChange: (isSeen: boolean) => void;
  onUserInput: () => void;
  /** Once in the life of an installation. */
  onFirstCloseToTray: () => void;
  /** The window is gone although the application is not quitting. */
  onWindowLost: () => void;
  /** The system ends the user's session: what must be on disk is written now. */
  flushSessions: () => void;
  flushNow: () => void;
  onSessionEnd: () => void;
};

export type MainWindowController = ReturnType<typeof createMainWindow>;

export function createMainWindow(deps: MainWindowDeps) {
  const { host, settings, timers, log, isQuitting, isShuttingDown, requestQuit } = deps;
  const { lang, isPrivacyActive, neutralTitle, suspendViews, splash, startState } = deps;
  const { platform } = host.app;
  const state = openWindowState({ path: deps.statePath, log, timers });

  let parts: ReturnType<typeof build> | null = null;
  let isShowRequested = false;
  let isScreenShared = false;
  /** The stored window was maximized. It becomes so when it is first shown, since that alone would show it. */
  let willBeMaximized = state.get().maximized;

  function build() {
    const { bounds, minimumSize } = resolveOpening(state.get().bounds, host.displays);
    const colors = deps.themeColors();
    const window = host.createWindow({
      kind: 'main',
      title: isPrivacyActive() ? neutralTitle() : APP_NAME,
      isHidden: true,
      bounds,
      minimumSize,
      background: colors.background,
      titleBar: titleBarOf(colors),
      page: {
        partition: '',
        firstScript: 'main-window',
        background: colors.background,
      },
    });
    const page = window.page;
    if (!page) throw new Error('the main window has no page');
    // Windows moves a new window between displays of different scale.
    if (platform === 'win32') askDesktop('letak awal jendela', () => window.setBounds(bounds));
    if (platform !== 'darwin') window.setMenuBarVisible(false);
    window.mayTakePageTitle(() => !isPrivacyActive());

    const attention = createWindowAttention({
      window,
      power: host.power,
      timers,
      log,
      onShownChange: deps.onShownChange,
      onSeenChange: deps.onSeenChange,
    });
    const placement = createPlacementKeeper({
      window,
      displays: host.displays,
      state,
      willBeMaximized: () => willBeMaximized,
      timers,
      log,
    });
    const recovery = createUiRecovery({
      log,
      lang,
      isPrivacyActive,
      neutralTitle,
      rendererUrl: deps.rendererUrl,
      timers,
      isShuttingDown,
      suspendViews,
      requestQuit,
      window,
      page,
      dialogs: host.dialogs,
    });
    const firstShow = createFirstShow({
      splash,
      timers,
      log,
      startState,
      isQuitting,
      isShuttingDown,
      window,
      uptimeMs: () => host.app.uptimeMs,
      startsInTray: () => settings.get().startMinimized && deps.launchedAtLogin,
      isShowRequested: () => isShowRequested,
      showAsStored() {
        if (!maximizeAsStored(window) && !window.isVisible) window.show();
      },
      onKeptHidden: recovery.noteWindowHidden,
      onSplashClosed() {
        if (!staysInTray()) {
          log.info('layar pembuka ditutup dari luar; aplikasi keluar');
          requestQuit();
          return;
        }
        log.info('layar pembuka ditutup dari luar; tetap berjalan di tray');
        recovery.noteWindowHidden();
        hintClosedToTray();
      },
    });
    const taskbarMark = deps.createTaskbarMark(window);
    if (isScreenShared) taskbarMark.setScreenShare(true);

    let blurredAt = Number.NEGATIVE_INFINITY;
    window.onBlurred(() => {
      blurredAt = timers.monotonicMs();
    });
    const noteHidden = () => firstShow.isDecided() && recovery.noteWindowHidden();
    window.onHidden(noteHidden);
    window.onMinimized(noteHidden);
    window.onShown(() => recovery.noteWindowVisible('show'));
    window.onRestored(() => {
      maximizeAsStored(window);
      recovery.noteWindowVisible('restore');
    });
    window.onMaximized(() => deps.onMaximizedChange(true));
    window.onUnmaximized(() => deps.onMaximizedChange(false));
    window.closing(() => mayClose(window));
    window.onClosed(() => {
      if (!isQuitting() && !isShuttingDown()) log.error('jendela utama tertutup di luar alur keluar');
    });
    window.onSessionEndAsked(deps.flushSessions);
    window.onSessionEnding(endSession);

    guardUiPage(page, deps);
    deps.equipPage(page, window);
    page.onInput(() => {
      deps.onUserInput();
      attention.noteInput();
    });
    page.onFirstScriptFailed(({ error }) => log.error('skrip halaman UI gagal', { error }));
    page.load(deps.rendererUrl).catch((err) => log.error('renderer UI gagal dimuat', { err }));

    const wasJustFocused = () => window.isFocused || timers.monotonicMs() - blurredAt < FOCUS_LOST_TO_TRAY_MS;
    return { window, attention, placement, recovery, firstShow, taskbarMark, wasJustFocused };
  }

  const titleBarOf = ({ titleBar, symbol }: ThemeColors) => ({
    background: titleBar,
    symbol,
    height: TITLE_BAR_HEIGHT,
  });

  /** For what an odd desktop may refuse. */
  const askDesktop = (what: string, action: () => void) =>
    attempt(action, (err) => log.debug(`${what} ditolak oleh desktop`, { err }));

  function maximizeAsStored(window: Window): boolean {
    if (!willBeMaximized) return false;
    willBeMaximized = false;
    if (!window.isMaximized) window.maximize();
    return true;
  }

  const staysInTray = () => platform === 'darwin' || settings.get().closeToTray;

  function mayClose(window: Window): boolean {
    parts?.placement.save();
    if (isQuitting()) {
      if (platform === 'darwin' || isShuttingDown()) return true;
      window.hide(); // the running quit ends the application
      return false;
    }
    // Without a tray there would be no way to end the application.
    const canStay = platform === 'darwin' || deps.hasTray();
    if (!staysInTray() || !canStay) deps.requestQuit();
    else {
      hideAfterFullscreen(window);
      hintClosedToTray();
    }
    return false;
  }

  /** Hidden in fullscreen, a window can leave an empty fullscreen space behind. */
  function hideAfterFullscreen(window: Window) {
    if (!window.isFullscreen) {
      window.hide();
      return;
    }
    const stop = window.onFullscreenLeft(() => {
      stop();
      window.hide();
    });
    window.setFullscreen(false);
  }

  function hintClosedToTray() {
    if (platform === 'darwin' || state.get().closedHintShown) return;
    try {
      state.update({ closedHintShown: true });
    } catch (err) {
      log.warn('penanda petunjuk tray tidak tersimpan', { err });
    }
    try {
      deps.onFirstCloseToTray();
    } catch (err) {
      log.warn('petunjuk tutup ke tray gagal', { err });
    }
  }

  function endSession() {
    const saveState = () => parts?.placement.save();
    for (const step of [deps.flushSessions, saveState, state.flush, deps.flushNow, deps.onSessionEnd]) {
      askDesktop('penyimpanan di akhir sesi', step); // the system may end us at any moment, so go on with the next
    }
    requestQuit();
  }

  function restartForLostWindow() {
    if (isQuitting()) return;
    log.error('jendela utama sudah tidak ada di luar alur keluar; aplikasi dimulai ulang supaya jendela kembali');
    deps.onWindowLost();
  }

  function show() {
    if (isShuttingDown()) return;
    isShowRequested = true;
    if (!parts) return;
    const { window, firstShow, placement, recovery } = parts;
    if (window.isDestroyed) {
      restartForLostWindow();
      return;
    }
    if (!firstShow.isDecided()) return; // it will come up by itself, without waiting for the splash
    firstShow.release();
    placement.bringInSight();
    maximizeAsStored(window);
    if (window.isMinimized) window.restore();
    if (!window.isVisible) window.show();
    window.focus();
    if (platform === 'darwin') host.app.bringToFront();
    recovery.reviveIfDead('show', 0);
  }

  const existingWindow = () => (parts && !parts.window.isDestroyed ? parts.window : null);

  return Object.freeze({
    create(): Window {
      parts ??= build();
      return parts.window;
    },
    window: existingWindow,
    show,
    /** Hides the window when the user is looking at it. */
    toggle() {
      if (isShuttingDown() || !parts) return;
      const { window, wasJustFocused } = parts;
      if (isWindowShown(window) && wasJustFocused()) window.hide();
      else show();
    },
    /** The desktop has no tray after all, so a window that is hidden there could not be found. */
    leaveTray() {
      const window = existingWindow();
      if (window && !window.isVisible && parts?.firstShow.isDecided() && !isQuitting()) showMinimized(window);
    },
    isVisible: () => parts !== null && isWindowShown(parts.window),
    isSeen: () => parts?.attention.isSeen() ?? false,
    applyTheme(colors: ThemeColors) {
      const window = existingWindow();
      if (!window) return;
      window.setBackground(colors.background);
      if (platform !== 'darwin') askDesktop('warna bilah judul', () => window.setTitleBarColors(titleBarOf(colors)));
    },
    /** What the system reports of its lock screen. */
    setOsLocked: (isLocked: boolean) => parts?.attention.setScreenLocked(isLocked),
    setScreenShareOverlay(isActive: boolean) {
      isScreenShared = isActive;
      if (existingWindow()) parts?.taskbarMark.setScreenShare(isActive);
    },
    isTrustedUiUrl: (address: string) => isTrustedUiUrl(address, deps.devOrigin),

    noteGpuProcessGone: () => parts?.recovery.noteGpuProcessGone(),
    gpuCrashHistory: (): readonly string[] => state.get().gpuCrashes,
    setGpuCrashHistory(times: readonly string[]) {
      try {
        state.update({ gpuCrashes: times.slice(-GPU_CRASH_HISTORY_MAX) });
      } catch (err) {
        log.warn('riwayat crash GPU tidak tersimpan', { err });
      }
    },

    /** The service that an earlier version saw last. Only the first call gets it. */
    takeLegacyLastActive(): string | null {
      const { lastActive } = state.get();
      if (lastActive === null) return null;
      try {
        state.update({ lastActive: null });
      } catch (err) {
        log.warn('layanan terakhir versi lama tidak terhapus', { err });
      }
      return lastActive;
    },

    /** Everything is on disk when it returns. */
    flush() {
      parts?.placement.save();
      state.flush();
    },
  });
}
