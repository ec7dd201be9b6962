// Puts a service to sleep by itself, but never at the cost of somebody's work: the page may object, its sign-in has to
// survive, and any sign of use on the way ends the attempt.
import { errName } from '../../../../shared/base/error-name';
import { createEvent } from '../../../../shared/base/event';
import type { CancelTimer } from '../../../base/timing/timers';
import type { SnapshotProblem } from '../../sessions/page-session-rules';
import type { DestroyEntry } from '../life/view-closing';
import type { ViewWaiters } from '../life/view-waiters';
import { isWorkedIn, type LeaseUse, type RemoteUse } from '../service-use';
import type { ViewEntry } from '../service-view';
import type { PageCapture } from '../sessions/page-capture';
import type { RememberedPages } from '../sessions/remembered-pages';
import { contentBlocked, isCurrent, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { hasOpenWork } from './unload-check';

const SLEEP_ATTEMPT_TIMEOUT_MS = 10_000;
/** After a page objected or did not answer. */
const SLEEP_BLOCK_MS = 10 * 60_000;

export type AutoSleepReason = 'idle' | 'memory';
export type FallenAsleep = { readonly id: string; readonly why: AutoSleepReason };
type HoldCause = 'probe' | 'probe_failed' | 'session' | 'prompt';
export type SleepAttempt = {
  readonly why: AutoSleepReason;
  readonly startedAt: number;
  /** "late": the page is slow to close, and others may use it until it does. */
  phase: 'probe' | 'close' | 'late';
  cancelTimeout: CancelTimer;
  capture: PageCapture | null;
};

export type SleepAttempts = ReturnType<typeof createSleepAttempts>;
export type SleepAttemptsDeps = {
  application: Pick<ViewsDeps, 'runtime' | 'log' | 'now' | 'sessionEvent'>;
  stage: Stage;
  destroyEntry: DestroyEntry;
  waiters: Pick<ViewWaiters, 'resolve'>;
  pages: Pick<RememberedPages, 'isCapturable' | 'capture' | 'commit' | 'rememberAddress'>;
  leases: LeaseUse;
  remote: Pick<RemoteUse, 'isWatched' | 'isControlled'>;
};

/** The last sign of the person at the computer. */
export const localInputAt = ({ input }: ViewEntry): number | null => {
  const times = [input.gestureAt, input.localAt].filter((at) => at !== null);
  return times.length > 0 ? Math.max(...times) : null;
};

export function createSleepAttempts(deps: SleepAttemptsDeps) {
  const { application, stage, destroyEntry, pages } = deps;
  const { runtime, log, now } = application;
  const asleep = createEvent<FallenAsleep>((error) => log.error('tidur layanan gagal dicatat', { err: error }));
  /** Not before then; infinite when the page asked its user whether to leave. */
  const blockedUntil = new WeakMap<ViewEntry, number>();
  const closedForSleep = new WeakSet<ViewEntry>();

  /** Automation, a remote viewer or a feature needs the page. */
  const isHeld = (view: ViewEntry) => isWorkedIn(view, deps) || deps.leases.isHeldAwake(view.id);

  const isBlocked = (view: ViewEntry) => (blockedUntil.get(view) ?? 0) > now();
  const isRunning = (view: ViewEntry, attempt: SleepAttempt) =>
    view.sleepAttempt === attempt && isCurrent(stage, view) && !view.page.isDestroyed;

  function isUsedSince(view: ViewEntry, since: number): boolean {
    const { page, popups } = view;
    return (
      stage.activeId === view.id ||
      isHeld(view) ||
      page.isAudible ||
      popups.size > 0 ||
      page.isLoadingMainFrame ||
      view.lastUse.at() > since ||
      (localInputAt(view) ?? 0) > since
    );
  }

  function end(view: ViewEntry) {
    const attempt = view.sleepAttempt;
    if (!attempt) return;
    view.sleepAttempt = null;
    attempt.cancelTimeout();
    deps.waiters.resolve(view);
  }

  function hold(view: ViewEntry, cause: HoldCause) {
    const { id } = view;
    blockedUntil.set(view, cause === 'prompt' ? Number.POSITIVE_INFINITY : now() + SLEEP_BLOCK_MS);
    log.info('tidur otomatis ditahan halaman', { id, why: view.sleepAttempt?.why, cause });
    end(view);
  }

  function holdForSession(view: ViewEntry, problem: SnapshotProblem) {
    application.sessionEvent({ kind: 'sleep_held', svc: view.id, reason: problem });
    hold(view, 'session');
  }

  /** Whether somebody began to use the service; the attempt is over then. */
  function givesWay(view: ViewEntry, { why, startedAt }: SleepAttempt): boolean {
    if (!isUsedSince(view, startedAt)) return false;
    log.debug('percobaan tidur dibatalkan: layanan dipakai lagi', { id: view.id, why });
    end(view);
    return true;
  }

  function timedOut(view: ViewEntry, attempt: SleepAttempt) {
    const { why, phase } = attempt;
    blockedUntil.set(view, now() + SLEEP_BLOCK_MS);
    log.info('percobaan tidur otomatis dibatalkan: halaman tidak menjawab', { id: view.id, why, phase });
    if (phase === 'probe') {
      end(view);
      return;
    }
    attempt.phase = 'late';
    deps.waiters.resolve(view);
  }

  function complete(view: ViewEntry, { why, capture, cancelTimeout }: SleepAttempt) {
    cancelTimeout();
    if (capture) pages.commit(view, capture);
    closedForSleep.add(view);
    destroyEntry(view, 'hibernate');
    asleep.emit({ id: view.id, why });
  }

  function closePage(view: ViewEntry, attempt: SleepAttempt) {
    const { id } = view;
    const { why } = attempt;
    if (!attempt.capture) pages.rememberAddress(view);
    if (contentBlocked(stage, id)) {
      // Nobody could see the question that the page may ask, and the page has just been asked without one.
      log.debug('percobaan tidur: isi layanan tertutup gerbang, ditutup tanpa beforeunload asli', { id });
      complete(view, attempt);
      return;
    }
    attempt.phase = 'close';
    try {
      view.page.close({ askPage: true }); // goes on in `pageDestroyed` or `pageObjects`
    } catch (error) {
      log.warn('percobaan tidur gagal dijalankan', { id, why, err: error });
      end(view);
    }
  }

  /** Null: the attempt is over. */
  async function captureFor(view: ViewEntry, attempt: SleepAttempt): Promise<PageCapture | null> {
    const { id } = view;
    let capture: PageCapture | null = null;
    try {
      capture = await pages.capture(view);
    } catch (error) {
      log.debug('keadaan sesi gagal ditangkap sebelum tidur', { id, errName: errName(error) });
    }
    if (!isRunning(view, attempt)) return null;
    const problem = capture ? capture.problem : 'capture_failed';
    // Without a sign-in there is none to lose.
    if (problem && (!capture || runtime.get(id)?.loggedIn !== false)) {
      holdForSession(view, problem);
      return null;
    }
    return givesWay(view, attempt) ? null : capture;
  }

  async function run(view: ViewEntry, attempt: SleepAttempt) {
    const { id, page } = view;
    if (page.isCrashed || view.load.step === 'failed') {
      closePage(view, attempt);
      return;
    }
    const answer = await hasOpenWork(page).catch((error: unknown) => {
      log.debug('uji kering beforeunload gagal', { id, err: error });
      return 'failed' as const;
    });
    if (!isRunning(view, attempt)) return;
    if (answer !== false) {
      hold(view, answer === 'failed' ? 'probe_failed' : 'probe');
      return;
    }
    if (givesWay(view, attempt)) return;
    if (pages.isCapturable(view)) {
      attempt.capture = await captureFor(view, attempt);
      if (!attempt.capture) return;
    }
    closePage(view, attempt);
  }

  return Object.freeze({
    isHeld,
    /** The view is closed, and its service asleep from now on. */
    onAsleep: asleep.on,

    documentCommitted: end,
    /** True lets the page stay. Only a page that is put to sleep may. */
    pageObjects(view: ViewEntry): boolean {
      const phase = view.sleepAttempt?.phase;
      if (phase !== 'close' && phase !== 'late') return false;
      hold(view, 'prompt');
      return true;
    },
    processGone(view: ViewEntry) {
      if (view.sleepAttempt?.phase === 'probe') end(view);
    },
    /** True: the page was closed for sleep, which is complete now. */
    pageDestroyed(view: ViewEntry): boolean {
      const attempt = view.sleepAttempt;
      if (!attempt) return false;
      if (attempt.phase === 'probe') {
        end(view);
        return false;
      }
      complete(view, attempt);
      return true;
    },
    /** False when the service is in use, or its page objected a short while ago. */
    start(view: ViewEntry, why: AutoSleepReason): boolean {
      const { id } = view;
      const startedAt = now();
      if (view.isClosing || view.page.isDestroyed || view.sleepAttempt || isBlocked(view)) return false;
      if (isUsedSince(view, startedAt)) return false;
      const cancelTimeout = view.delays.after(SLEEP_ATTEMPT_TIMEOUT_MS, () => timedOut(view, attempt));
      const attempt: SleepAttempt = { why, startedAt, phase: 'probe', cancelTimeout, capture: null };
      view.sleepAttempt = attempt;
      log.debug('mencoba menidurkan layanan', { id, why });
      run(view, attempt).catch((error) => {
        log.warn('percobaan tidur gagal dijalankan', { id, why, err: error });
        if (view.sleepAttempt === attempt) end(view);
      });
      return true;
    },
    /** An attempt is under way, or was refused a short while ago. */
    isPending: (view: ViewEntry) => view.sleepAttempt !== null || isBlocked(view),
    /** The view was closed by an attempt, so whoever waits for the service may open it again. */
    wasClosedForSleep: (view: ViewEntry) => closedForSleep.has(view),
    blockedUntil: (view: ViewEntry) => blockedUntil.get(view) ?? 0,
    /** Development builds: as if the block were older. */
    ageBlock(view: ViewEntry, ms: number) {
      blockedUntil.set(view, Math.max(0, (blockedUntil.get(view) ?? 0) - ms));
    },
  });
}
