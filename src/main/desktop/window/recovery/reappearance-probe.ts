// Looks whether the UI page is alive and painted after its window came back. After a long time in the background, or
// when the GPU process was replaced meanwhile, a page can stay blank although nothing has crashed.
import type { Frame, Page, Window } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';

const UI_SHOW_PROBE_MS = 8_000;
const UI_VISIBILITY_RECHECK_MS = 2_000;
const REOPEN_LOG_MIN_MS = 5_000;
const PROBE_WORLD = 1_992; // apart from the page's own code

/** "painted" after the next frame of the visible page; "hidden" when the page still thinks that nobody sees it. */
const WAIT_FOR_PAINT = `new Promise((answer) => {
  const waitForFrame = () => requestAnimationFrame(() => answer('painted'));
  if (document.visibilityState === 'visible') return waitForFrame();
  document.addEventListener('visibilitychange', waitForFrame, { once: true });
  setTimeout(() => document.visibilityState === 'hidden' && answer('hidden'), 1500);
})`;

export type Reappearance = { via: 'show' | 'restore'; hiddenMs: number; hasNewGpuProcess: boolean };
export type ReappearanceProbeDeps = {
  window: Window;
  page: Page;
  timers: Timers;
  log: Logger;
  isShuttingDown(): boolean;
  repaint(): void;
  /** The page answered, perhaps long after `onSilence`. */
  onAnswer(): void;
  onSilence(): void;
};

export function createReappearanceProbe(deps: ReappearanceProbeDeps) {
  const { window, page, timers, log, repaint } = deps;
  let latestProbe = 0;
  let isRunning = false;
  let cancelTimer: CancelTimer | null = null;

  const canBeSeen = () => window.isVisible && !window.isMinimized && !page.isCrashed && !deps.isShuttingDown();

  function stop() {
    latestProbe++; // answers that are still on their way mean nothing now
    isRunning = false;
    cancelTimer?.();
    cancelTimer = null;
  }

  function start({ via, hiddenMs, hasNewGpuProcess }: Reappearance) {
    const frame = page.mainFrame;
    if (isRunning || page.isLoadingMainFrame || !frame) return;
    stop();
    const probe = latestProbe;
    const startedAt = timers.monotonicMs();
    let hasAnswered = false;
    isRunning = true;

    /** True once, for whoever comes first. */
    const settle = () => {
      if (probe !== latestProbe || !isRunning) return false;
      isRunning = false;
      cancelTimer?.();
      cancelTimer = null;
      return true;
    };

    const noteAnswer = () => {
      if (probe !== latestProbe) return;
      hasAnswered = true;
      deps.onAnswer();
    };
    frame.run('0').then(noteAnswer, noteAnswer); // an error is an answer too

    frame.runIsolated(PROBE_WORLD, WAIT_FOR_PAINT).then(
      (verdict) => {
        if (!settle()) return;
        if (verdict === 'hidden') {
          repaintIfSeen();
          return;
        }
        if (hasNewGpuProcess || hiddenMs >= REOPEN_LOG_MIN_MS) {
          const paintMs = Math.round(timers.monotonicMs() - startedAt);
          log.info('jendela dibuka lagi', { via, hidden_s: Math.round(hiddenMs / 1_000), paint_ms: paintMs });
        }
        cancelTimer = timers.after(UI_VISIBILITY_RECHECK_MS, () => void lookAgain(probe, frame));
      },
      () => void settle(),
    );

    cancelTimer = timers.after(UI_SHOW_PROBE_MS, () => {
      if (!settle() || !canBeSeen()) return;
      if (hasAnswered) {
        log.warn('antarmuka tidak menggambar sesudah jendela dibuka; jendela dicat ulang', { via });
        repaint();
      } else {
        log.warn('antarmuka tidak menjawab sesudah jendela dibuka; diteruskan ke penjaga macet', { via });
        deps.onSilence();
      }
    });
  }

  /** A page may paint once and then be taken for hidden again. */
  async function lookAgain(probe: number, frame: Frame) {
    if (probe !== latestProbe || !canBeSeen() || !window.isFocused) return;
    const visibility = await frame.runIsolated(PROBE_WORLD, 'document.visibilityState').catch(() => null);
    if (visibility === 'hidden' && probe === latestProbe) repaintIfSeen(UI_VISIBILITY_RECHECK_MS);
  }

  function repaintIfSeen(recheckMs?: number) {
    if (!canBeSeen() || !window.isFocused) return;
    log.warn(
      'halaman UI tersembunyi padahal jendela terlihat',
      recheckMs === undefined ? {} : { recheck_ms: recheckMs },
    );
    repaint();
  }

  return Object.freeze({ start, stop });
}
