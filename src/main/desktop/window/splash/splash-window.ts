// The small window that stands where the main window will be while the services get ready. It is never in the way: it
// takes no focus, every failure of it just ends it, and it never stays longer than 15 seconds.
import type { Host, QuitRequest, Rectangle } from '../../../../host/api';
import { createEvent } from '../../../../shared/base/event';
import { APP_NAME } from '../../../../shared/base/identifiers';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';

const LONGEST_LIFE_MS = 15_000;
const STAY_BEHIND_MAIN_WINDOW_MS = 120; // the main window is already painted on top
const SPLASH_RETIRE_MS = 2_000;

/** `now`: ends a splash at once that is already on its way out. `isFault`: something went wrong. */
const DISMISSALS = {
  shown: {},
  hidden: {},
  minimized: {},
  shutdown: { now: true },
  privacy: { now: true },
  error: { now: true },
  quit: { now: true },
  cap: { isFault: true },
  failed: { isFault: true },
} as const satisfies Record<string, { now?: true; isFault?: true }>;
export type SplashDismissal = keyof typeof DISMISSALS;

export type Splash = {
  /** How much longer it must stay so that its movement comes to an end; 0 unless it is on screen. */
  holdMs(): number;
  dismiss(reason: SplashDismissal): void;
  /** The user or the desktop closed it. */
  closedExternally(): boolean;
  onClosedExternally(listener: () => void): () => void;
  /** True once it is on screen; false when it never will be, or not in time. */
  whenShown(timeoutMs: number): Promise<boolean>;
};

export type SplashDeps = {
  host: Pick<Host, 'app' | 'createWindow'>;
  timers: Timers;
  log: Logger;
  html: string;
  bounds: Rectangle;
  background: string;
  minimumVisibleMs: number;
};

export function createSplash({ host, timers, log, html, bounds, background, minimumVisibleMs }: SplashDeps): Splash {
  const createdAt = timers.monotonicMs();
  let phase: 'loading' | 'visible' | 'leaving' | 'gone' = 'loading';
  let shownAt: number | null = null;
  let wasClosedExternally = false;
  let quit: QuitRequest | null = null;
  let waiters: Array<(isShown: boolean) => void> = [];
  let cancelTimer: CancelTimer = () => {};
  const closedExternally = createEvent<void>((err) => log.error('penangan tutup layar pembuka gagal', { err }));

  const window = host.createWindow({
    kind: 'splash',
    title: APP_NAME,
    bounds: { x: bounds.x, y: bounds.y },
    contentSize: { width: bounds.width, height: bounds.height },
    background,
    isHidden: true,
    isFrameless: true,
    hasShadow: true,
    canFocus: false,
    canResize: false,
    canMove: false,
    canMinimize: false,
    canMaximize: false,
    canFullscreen: false,
    isInTaskbar: false,
    poster: html,
  });

  const visibleMs = () => (shownAt === null ? 0 : Math.round(timers.monotonicMs() - shownAt));

  function answerWaiters(isShown: boolean) {
    for (const answer of waiters.splice(0)) answer(isShown);
  }

  function destroy() {
    cancelTimer();
    try {
      window.destroy();
    } catch (err) {
      log.debug('layar pembuka gagal dihancurkan', { err });
    }
  }

  function dismiss(reason: SplashDismissal) {
    const { now, isFault }: { now?: true; isFault?: true } = DISMISSALS[reason];
    if (phase === 'gone') return;
    if (phase === 'leaving') {
      if (now) destroy();
      return;
    }
    const wasVisible = phase === 'visible';
    phase = 'leaving';
    answerWaiters(wasVisible);
    cancelTimer();
    log[isFault ? 'warn' : 'info']('layar pembuka ditutup', { reason, visible_ms: visibleMs() });
    if (reason !== 'shown' || !wasVisible) {
      destroy();
      return;
    }
    cancelTimer = timers.after(STAY_BEHIND_MAIN_WINDOW_MS, () => {
      try {
        window.hide();
      } catch (err) {
        log.debug('layar pembuka gagal disembunyikan', { err });
      }
      cancelTimer = timers.after(SPLASH_RETIRE_MS, destroy);
    });
  }

  cancelTimer = timers.after(LONGEST_LIFE_MS, () => dismiss('cap'));
  const stopWatchingQuit = host.app.onQuitting((request) => {
    quit = request;
    // Whoever may hold the quit back can be asked after us.
    queueMicrotask(() => {
      if (!request.isPrevented) dismiss('quit');
    });
  });

  window.onReadyToShow(() => {
    if (phase !== 'loading') return;
    try {
      window.showWithoutFocus();
    } catch (err) {
      log.warn('layar pembuka gagal ditampilkan', { err });
      dismiss('failed');
      return;
    }
    phase = 'visible';
    shownAt = timers.monotonicMs();
    const times = { ms: Math.round(host.app.uptimeMs), wait_ms: Math.round(shownAt - createdAt) };
    log.info('layar pembuka tampil', times);
    answerWaiters(true);
  });
  window.closing(() => {
    const isPartOfQuit = quit !== null && !quit.isPrevented;
    if (!isPartOfQuit) wasClosedExternally = true; // we ourselves never ask, we destroy
    return true;
  });
  window.onClosed(() => {
    stopWatchingQuit();
    cancelTimer();
    if (phase !== 'leaving') {
      const reason = wasClosedExternally ? 'closed' : 'destroyed';
      log.info('layar pembuka ditutup', { reason, visible_ms: visibleMs() });
    } else if (wasClosedExternally) {
      log.info('layar pembuka ditutup dari luar sesudah diganti jendela utama');
    }
    phase = 'gone';
    answerWaiters(false);
    if (wasClosedExternally) setImmediate(() => closedExternally.emit());
  });

  if (host.app.platform === 'win32') window.setBounds(bounds); // Windows moves new windows between scaled displays

  return Object.freeze({
    holdMs: () =>
      phase === 'visible' ? Math.max(0, Math.ceil(minimumVisibleMs - (timers.monotonicMs() - (shownAt ?? 0)))) : 0,
    dismiss,
    closedExternally: () => wasClosedExternally,
    onClosedExternally: (listener: () => void) => closedExternally.on(listener),
    whenShown(timeoutMs: number) {
      if (phase !== 'loading') return Promise.resolve(shownAt !== null && phase !== 'gone');
      return new Promise<boolean>((resolve) => {
        const cancelWait = timers.after(timeoutMs, () => {
          waiters = waiters.filter((waiter) => waiter !== answer);
          resolve(false);
        });
        const answer = (isShown: boolean) => {
          cancelWait();
          resolve(isShown);
        };
        waiters.push(answer);
      });
    },
  });
}
