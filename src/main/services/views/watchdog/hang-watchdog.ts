// Finds hidden pages that hang, where nobody would notice, and ends their process so that they load again. A page that
// somebody looks at is only marked: the person decides.
import { t } from '../../../base/texts/texts';
import { isHung, isUsable } from '../life/page-load';
import { isoTime } from '../recovery/retry-schedule';
import { isWorkedIn, type LeaseUse, type RemoteUse } from '../service-use';
import type { ViewEntry } from '../service-view';
import { isCurrent, isShown, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

const WATCHDOG_INTERVAL_MIN_MS = 30_000;
/** Spreads the checks of many services. */
const CHECK_SPREAD_MS = 30_000;
const WATCHDOG_SUSPECT_RECHECK_MS = 10_000;
export const WATCHDOG_TIMEOUT_MS = 20_000;
const WATCHDOG_FAILS_TO_HANG = 2;

export type PingOutcome = 'ok' | 'timeout' | 'skip';
export type HangVerdict = 'skip' | 'ok' | 'suspect' | 'hung';

export type HangWatchdog = ReturnType<typeof createHangWatchdog>;
export type HangWatchdogDeps = {
  application: Pick<ViewsDeps, 'lang' | 'log' | 'now' | 'random' | 'timers'>;
  stage: Stage;
  leases: Pick<LeaseUse, 'isLeased'>;
  remote: Pick<RemoteUse, 'isWatched' | 'isControlled'>;
};

export function createHangWatchdog(deps: HangWatchdogDeps) {
  const { application, stage } = deps;
  const { lang, log, now, random, timers } = application;
  /** Pings in a row that a service's page has not answered. */
  const misses = new Map<string, number>();

  /** Somebody or something waits in the page, so its silence may be well founded. */
  const isExcused = (view: ViewEntry) =>
    isWorkedIn(view, deps) ||
    view.popups.size > 0 ||
    view.pageDialogSenders.size > 0 ||
    view.dialogPendingUntil > now();

  const isPingable = (view: ViewEntry) => {
    const { page } = view;
    return (
      !view.isClosing &&
      !page.isDestroyed &&
      !page.isCrashed &&
      isUsable(view.load) &&
      !page.isLoadingMainFrame &&
      !page.hasOpenDeveloperTools &&
      !isShown(stage, view) &&
      !isExcused(view)
    );
  };

  function pingView(view: ViewEntry, timeoutMs: number): Promise<PingOutcome> {
    const frame = isPingable(view) ? view.page.mainFrame : null;
    if (!frame) return Promise.resolve('skip');
    return new Promise((resolve) => {
      const cancel = timers.after(Math.max(1, timeoutMs), () => resolve('timeout'));
      const end = (outcome: PingOutcome) => {
        cancel();
        resolve(outcome);
      };
      frame.run('0').then(
        () => {
          end('ok');
          if (isCurrent(stage, view)) markResponsive(view); // also when the answer comes late
        },
        () => end('skip'),
      );
    });
  }

  function count(id: string, outcome: PingOutcome): HangVerdict {
    if (outcome === 'skip') return 'skip';
    const missed = outcome === 'ok' ? 0 : (misses.get(id) ?? 0) + 1;
    if (missed === 0 || missed >= WATCHDOG_FAILS_TO_HANG) misses.delete(id);
    else misses.set(id, missed);
    if (missed === 0) return 'ok';
    return missed >= WATCHDOG_FAILS_TO_HANG ? 'hung' : 'suspect';
  }

  function markUnresponsive(view: ViewEntry) {
    const { load } = view;
    const since = (isHung(load) && load.error?.since) || isoTime(now());
    const error = { code: 'unresponsive', message: t(lang(), 'load.unresponsive'), retryAt: null, since } as const;
    load.note({ type: 'unresponsive', error: { ...error, kind: 'unresponsive' } });
  }
  const markResponsive = ({ load }: ViewEntry) => load.note('responsive');

  /** False when there was nothing to end. The page's end then brings it back. */
  function forceCrashHung(view: ViewEntry, by: 'watchdog' | 'user'): boolean {
    const { id, page } = view;
    if (view.isClosing || page.isDestroyed || page.isCrashed) return false;
    if (by === 'user') view.crashes.reset();
    else markUnresponsive(view);
    view.forcedCrash = by;
    log.warn('halaman layanan macet: renderer dimatikan untuk dipulihkan', { id, by });
    try {
      page.endProcess();
      return true;
    } catch (error) {
      view.forcedCrash = null;
      log.error('renderer macet tidak bisa dimatikan', { id, err: error });
      return false;
    }
  }

  async function watchdogRound(view: ViewEntry, timeoutMs = WATCHDOG_TIMEOUT_MS): Promise<HangVerdict> {
    const outcome = await pingView(view, timeoutMs);
    if (!isCurrent(stage, view)) return 'skip';
    if (isExcused(view)) {
      misses.delete(view.id);
      return 'skip';
    }
    const verdict = count(view.id, outcome);
    if (verdict === 'suspect') log.warn('halaman layanan tidak menjawab penjaga macet', { id: view.id });
    if (verdict === 'hung') {
      if (isShown(stage, view)) markUnresponsive(view);
      else forceCrashHung(view, 'watchdog');
    }
    return verdict;
  }

  function armWatchdog(view: ViewEntry, lastVerdict: HangVerdict | null = null) {
    if (view.watchdogBusy || !isCurrent(stage, view)) return;
    view.watchdogBusy = true;
    const fraction = random();
    const spread = Number.isFinite(fraction) ? Math.min(1, Math.max(0, fraction)) : 0.5;
    const delayMs =
      lastVerdict === 'suspect'
        ? WATCHDOG_SUSPECT_RECHECK_MS
        : Math.round(WATCHDOG_INTERVAL_MIN_MS + spread * CHECK_SPREAD_MS);
    view.delays.after(delayMs, async () => {
      const verdict = await watchdogRound(view).catch(() => 'skip' as const);
      view.watchdogBusy = false;
      armWatchdog(view, verdict);
    });
  }

  const reset = (id: string) => void misses.delete(id);
  stage.closing.on(({ id }) => reset(id));

  return Object.freeze({
    /** Checks the view now and then, for as long as it lives. */
    armWatchdog,
    watchdogRound,
    markUnresponsive,
    markResponsive,
    forceCrashHung,
    /** Whether the last ping was not answered. */
    isSuspect: (id: string) => misses.has(id),
    reset,
  });
}
