// How the main window comes up for the first time: at once, after the splash has had its time, minimized, or not at
// all because the application starts in the tray.
import type { Window } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import type { Splash } from './splash/splash-window';

const PAINT_WITHIN_MS = 8_000;

export type StartState = 'hidden' | 'minimized' | null;
export type FirstShowFacts = {
  /** Somebody has asked for the window meanwhile: a second start, a click on a notification. */
  isShowRequested: boolean;
  isShuttingDown: boolean;
  startsInTray: boolean;
  startsMinimized: boolean;
  wasSplashClosed: boolean;
  splashHoldMs: number;
};
export type FirstShow = 'none' | 'tray' | 'splash_closed' | 'minimized' | 'after_splash' | 'now';

export function decideFirstShow(facts: FirstShowFacts): FirstShow {
  if (facts.isShuttingDown) return 'none';
  if (facts.isShowRequested) return 'now';
  if (facts.startsInTray) return 'tray';
  if (facts.wasSplashClosed) return 'splash_closed';
  if (facts.startsMinimized) return 'minimized';
  return facts.splashHoldMs > 0 ? 'after_splash' : 'now';
}

/** Only a button in the taskbar. A window that was never shown has none to minimize to. */
export function showMinimized(window: Pick<Window, 'showWithoutFocus' | 'minimize'>): void {
  window.showWithoutFocus();
  window.minimize();
}

export type FirstShowDeps = {
  window: Window;
  splash: Splash | null;
  timers: Timers;
  log: Logger;
  /** Since the process started. */
  uptimeMs: () => number;
  startState: StartState;
  startsInTray: () => boolean;
  isShowRequested: () => boolean;
  isQuitting: () => boolean;
  isShuttingDown: () => boolean;
  /** Shows the window, maximized when it was so last time. */
  showAsStored: () => void;
  /** It stays hidden for now. */
  onKeptHidden: () => void;
  /** The user closed the splash instead of waiting for the window. */
  onSplashClosed: () => void;
};

export function createFirstShow({ window, splash, timers, log, ...deps }: FirstShowDeps) {
  let isDecided = false;
  let held: { release(): void; cancel(): void } | null = null;

  const cancelFallback = timers.after(PAINT_WITHIN_MS, () => {
    if (!isDecided) log.warn('ready-to-show tidak datang; jendela ditampilkan tanpa menunggu');
    run('fallback');
  });
  window.onReadyToShow(() => run('ready'));
  const stopWatchingSplash = splash?.onClosedExternally(() => {
    if (deps.isQuitting() || deps.isShuttingDown()) return;
    if (held) {
      held.cancel();
      deps.onSplashClosed();
    } else if (isDecided && window.isVisible) {
      window.close(); // closing the splash meant the application that had just come up behind it
    }
  });
  window.onClosed(() => {
    stopWatchingSplash?.();
    cancelFallback();
    held?.cancel();
  });

  function run(why: 'ready' | 'fallback') {
    if (isDecided || window.isDestroyed) return;
    isDecided = true;
    cancelFallback();
    const splashHoldMs = splash?.holdMs() ?? 0;
    const verdict = decideFirstShow({
      isShowRequested: deps.isShowRequested(),
      isShuttingDown: deps.isShuttingDown(),
      startsInTray: deps.startState === 'hidden' || deps.startsInTray(),
      startsMinimized: deps.startState === 'minimized',
      wasSplashClosed: splash?.closedExternally() ?? false,
      splashHoldMs,
    });
    if (verdict === 'none') splash?.dismiss('shutdown');
    if (verdict === 'now') reveal(why);
    if (verdict === 'after_splash') hold(why, splashHoldMs);
    if (verdict === 'splash_closed') deps.onSplashClosed();
    if (verdict === 'tray') {
      splash?.dismiss('hidden');
      deps.onKeptHidden();
      const cause = deps.startState === 'hidden' ? 'pasang otomatis' : 'peluncuran saat login';
      log.info(`mulai tersembunyi di tray (${cause})`);
    }
    if (verdict === 'minimized') {
      showMinimized(window);
      splash?.dismiss('minimized');
    }
  }

  /** The splash finishes its movement first, unless the window is wanted earlier. */
  function hold(why: string, holdMs: number) {
    const since = timers.monotonicMs();
    let cancelTimer: CancelTimer = () => {};
    const cancel = () => {
      held = null;
      cancelTimer();
      stopWatchingWindow();
    };
    const release = () => {
      if (!held) return;
      cancel();
      reveal(why, timers.monotonicMs() - since);
    };
    const stopWatchingWindow = window.onShown(release);
    cancelTimer = timers.after(holdMs, release);
    held = { release, cancel };
  }

  function reveal(why: string, heldMs?: number) {
    if (window.isDestroyed) return;
    if (deps.isShuttingDown()) {
      splash?.dismiss('shutdown');
      return;
    }
    deps.showAsStored();
    if (deps.isShowRequested()) window.focus();
    log.info('jendela tampil', {
      window_shown_ms: Math.round(deps.uptimeMs()),
      why,
      ...(heldMs !== undefined && { splash_hold_ms: Math.round(heldMs) }),
    });
    splash?.dismiss('shown');
  }

  return Object.freeze({
    isDecided: () => isDecided,
    /** The window is wanted now. */
    release: () => held?.release(),
  });
}
