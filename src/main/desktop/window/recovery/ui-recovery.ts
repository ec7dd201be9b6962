// Brings the UI page back when its process ends, when it stops answering, or when it did not load. The services behind
// it live on; they are hidden meanwhile, so that they do not cover the question to the user or the recovering page.
import type { Page, Window } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import { createFailureQuestion, type FailureKind, type FailureQuestionDeps } from './failure-question';
import { createReappearanceProbe, type Reappearance } from './reappearance-probe';
import { createUiFailurePolicy } from './ui-failure-policy';

const UI_RECOVERY_GRACE_MS = 15_000;
const EXPECTED_KILL_GRACE_MS = 5_000;
const REPLACED_LOAD = -3; // a newer load took its place

export type UiRecoveryDeps = FailureQuestionDeps & {
  window: Window;
  page: Page;
  /** What the page loads when its first load failed. */
  rendererUrl: string;
  timers: Timers;
  log: Logger;
  isShuttingDown: () => boolean;
  /** Hides every service, or shows them again. */
  suspendViews: (on: boolean) => void;
  requestQuit: () => void;
};

export function createUiRecovery(deps: UiRecoveryDeps) {
  const { window, page, timers, log, isShuttingDown, suspendViews } = deps;
  const question = createFailureQuestion(deps);
  const policy = createUiFailurePolicy({ timers, onHang, onRecovered });
  const probe = createReappearanceProbe({
    window,
    page,
    timers,
    log,
    isShuttingDown,
    repaint,
    onSilence() {
      isSilentAfterShow = true;
      policy.noteSilence();
    },
    onAnswer: endSilenceAfterShow,
  });

  let hasLoadFailed = false;
  let hasThisLoadFailed = false;
  /** The engine reports the end of its own hangs. This one was seen by the probe, so its end is for us to notice. */
  let isSilentAfterShow = false;
  let expectedEndUntil: number | null = null;
  let reloadedAt: number | null = null;
  let cancelReload: CancelTimer | null = null;
  let hiddenSince: number | null = null;
  let gpuGoneAt: number | null = null;

  const isOver = () => window.isDestroyed || isShuttingDown();
  const isReloading = () => reloadedAt !== null && timers.monotonicMs() - reloadedAt < UI_RECOVERY_GRACE_MS;

  function repaint() {
    try {
      window.repaint();
    } catch (err) {
      log.debug('jendela gagal dicat ulang', { err });
    }
  }

  function loadAgain() {
    // Without a document there is nothing to reload; and only a reload revives a crashed page.
    if (hasLoadFailed && !page.isCrashed)
      void page.load(deps.rendererUrl).catch(() => {}); // reported by `onLoadFailed`
    else page.reload();
  }

  function reload({ isHung = false, forgetsCrashes = false } = {}) {
    if (window.isDestroyed) return;
    if (forgetsCrashes) policy.reset();
    else policy.forgetHang();
    stopWaiting();
    question.dismiss();
    reloadedAt = timers.monotonicMs();
    if (isHung && !page.isCrashed) {
      expectedEndUntil = timers.monotonicMs() + EXPECTED_KILL_GRACE_MS;
      page.endProcess();
    }
    loadAgain();
  }

  function stopWaiting() {
    isSilentAfterShow = false;
    probe.stop();
    cancelReload?.();
    cancelReload = null;
  }

  async function askUser(kind: FailureKind) {
    if (isShuttingDown()) return;
    const hangNumber = policy.hangNumber();
    const answer = await question.ask(kind);
    if (answer === null || isShuttingDown()) return;
    if (answer === 'quit') deps.requestQuit();
    if (answer === 'reload') {
      log.info('antarmuka dimuat ulang atas pilihan pengguna', { kind });
      reload({ isHung: kind === 'hang', forgetsCrashes: true });
    }
    if (answer === 'wait' && !window.isDestroyed && !page.isCrashed) {
      suspendViews(false);
      policy.keepWaiting(hangNumber);
    }
  }

  function onHang() {
    if (isOver()) return;
    log.error('antarmuka tidak merespons > 10 dtk; view disembunyikan dan pengguna ditanya');
    suspendViews(true);
    void askUser('hang');
  }

  function onRecovered() {
    log.info('antarmuka merespons lagi');
    question.dismiss();
    suspendViews(false);
  }

  function endSilenceAfterShow() {
    if (!isSilentAfterShow) return;
    isSilentAfterShow = false;
    policy.noteAnswer();
  }

  page.onProcessGone(({ reason, exitCode }) => {
    const isExpected = expectedEndUntil !== null && timers.monotonicMs() <= expectedEndUntil;
    expectedEndUntil = null;
    if (isExpected) {
      if (!isOver()) loadAgain(); // the reload may have reached the old process
      return;
    }
    log.error('renderer UI berhenti', { reason, exitCode });
    question.dismiss();
    stopWaiting();
    reloadedAt = null;
    if (isOver()) return;
    const delayMs = policy.noteCrash();
    if (delayMs !== null) {
      cancelReload = timers.after(delayMs, () => {
        cancelReload = null;
        if (!isOver()) loadAgain();
      });
      return;
    }
    log.error('renderer UI crash berulang; view disembunyikan dan pengguna ditanya');
    suspendViews(true);
    void askUser('crash');
  });
  page.onUnresponsive(policy.noteSilence);
  page.onResponsive(() => {
    isSilentAfterShow = false;
    policy.noteAnswer();
  });
  page.onLoadingStarted(() => {
    hasThisLoadFailed = false;
    probe.stop();
  });
  page.onLoadFailed(({ code, description, isMainFrame }) => {
    if (!isMainFrame || code === REPLACED_LOAD) return;
    log.error('renderer UI gagal dimuat', { errorCode: code, description });
    hasLoadFailed = true; // the next show tries again
    hasThisLoadFailed = true;
    reloadedAt = null;
  });
  page.onLoadFinished(() => {
    if (hasThisLoadFailed) return; // what has finished is the browser's own error page
    hasLoadFailed = false;
    expectedEndUntil = null;
    reloadedAt = null;
    endSilenceAfterShow();
    if (policy.isHung()) return;
    question.dismiss();
    suspendViews(false);
  });
  window.onClosed(() => {
    stopWaiting();
    policy.reset();
    question.dismiss();
  });

  /** Loads a page again that crashed or never loaded. Crashes keep counting, so a broken page ends with a question. */
  function reviveIfDead(via: Reappearance['via'], hiddenMs: number): boolean {
    if (isOver() || isReloading() || !(page.isCrashed || hasLoadFailed)) return false;
    const cause = page.isCrashed ? 'crashed' : 'load_failed';
    log.warn('antarmuka dimuat ulang saat jendela dibuka', { cause, via, hidden_s: Math.round(hiddenMs / 1_000) });
    reload();
    return true;
  }

  return Object.freeze({
    reviveIfDead,

    noteWindowHidden() {
      hiddenSince ??= timers.monotonicMs();
      // Nobody waits for a hidden window, so a silence that only the probe saw ends here.
      if (!isSilentAfterShow || policy.isHung()) return;
      isSilentAfterShow = false;
      policy.forgetHang();
    },

    noteWindowVisible(via: Reappearance['via']) {
      const since = hiddenSince;
      hiddenSince = null;
      if (isOver()) return;
      const hiddenMs = since === null ? 0 : timers.monotonicMs() - since;
      if (reviveIfDead(via, hiddenMs) || since === null) return;
      const hasNewGpuProcess = gpuGoneAt !== null && gpuGoneAt >= since;
      if (hasNewGpuProcess) log.warn('proses GPU berganti selama jendela tersembunyi; jendela dicat ulang');
      repaint();
      if (!isReloading()) probe.start({ via, hiddenMs, hasNewGpuProcess });
    },

    noteGpuProcessGone() {
      gpuGoneAt = timers.monotonicMs();
    },
  });
}
