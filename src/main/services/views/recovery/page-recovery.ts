// Brings back pages that failed to load or whose process ended, without hammering a dead server and never behind the
// back of somebody who looks at the page.

import { isWithin } from '../../../base/limits/rate-gate';
import { t } from '../../../base/texts/texts';
import type { ViewWaiters } from '../life/view-waiters';
import type { ViewEntry } from '../service-view';
import { type Stage, windowDrawn } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { PageReload } from './page-reload';
import {
  giveUpRetryDelay,
  isoTime,
  networkRetryDelay,
  retriesCrashOnWake,
  retriesLoadOnWake,
  retryNowDelay,
} from './retry-schedule';

const ACTIVATE_RETRY_MIN_MS = 5_000;

/** How often a page was tried again since it last loaded. */
type Attempts = {
  failed: number;
  /** After it crashed too often. */
  givenUp: number;
  /** The last time because the person opened the service. */
  whenShownAt: number | null;
};

export type PageRecovery = ReturnType<typeof createPageRecovery>;
export type PageRecoveryDeps = {
  application: Pick<ViewsDeps, 'lang' | 'log' | 'now' | 'random'>;
  stage: Stage;
  waiters: Pick<ViewWaiters, 'reject'>;
  reloadPage: PageReload;
};

export function createPageRecovery(deps: PageRecoveryDeps) {
  const { application, stage, waiters, reloadPage } = deps;
  const { lang, log, now, random } = application;

  const attempts = new WeakMap<ViewEntry, Attempts>();

  function attemptsOf(view: ViewEntry): Attempts {
    const known = attempts.get(view) ?? { failed: 0, givenUp: 0, whenShownAt: null };
    attempts.set(view, known);
    return known;
  }

  const isAlive = (view: ViewEntry) => !view.isClosing && !view.page.isDestroyed;
  /** Whether waking the failed page, or the crashed one, makes sense now. */
  const mayRetry = (view: ViewEntry) =>
    isAlive(view) && view.load.step === 'failed' && retriesLoadOnWake(view.load.error);
  const mayRestart = (view: ViewEntry) =>
    isAlive(view) && view.load.step === 'given_up' && retriesCrashOnWake(view.load.error);

  function autoReload(view: ViewEntry) {
    const { page } = view;
    if (view.load.step !== 'failed' || view.isClosing || page.isDestroyed || page.isLoadingMainFrame) return;
    view.load.note('retried');
    void reloadPage(view);
  }

  function retryCrashed(view: ViewEntry, isFresh: boolean) {
    if (view.load.step !== 'given_up' || view.isClosing || view.page.isDestroyed) return;
    view.retries.cancel('giveUp');
    if (isFresh) view.crashes.reset();
    view.load.note('restarted');
    view.page.reload();
  }

  /** The person looks at the crashed service and decides alone when to reload it. */
  const giveUpDeferred = ({ id }: ViewEntry) =>
    stage.activeId === id && windowDrawn(stage.window) && !stage.isAppLocked;

  function scheduleGiveUpRetry(view: ViewEntry) {
    const attempt = ++attemptsOf(view).givenUp;
    view.retries.set('giveUp', giveUpRetryDelay(attempt), () => {
      const { error } = view.load;
      if (!error || !mayRestart(view)) return;
      if (giveUpDeferred(view)) {
        view.load.note({ type: 'given_up', error: { ...error, retryAt: null } });
        scheduleGiveUpRetry(view);
        return;
      }
      log.info('layanan yang berhenti dicoba lagi (jeda lambat)', { id: view.id, attempt });
      retryCrashed(view, true);
    });
  }

  function retryLoad(view: ViewEntry) {
    attemptsOf(view).failed = 0;
    view.retries.cancel('net');
    autoReload(view);
  }

  function retryFailedNow(view: ViewEntry): boolean {
    if (mayRestart(view)) {
      retryCrashed(view, false);
      return true;
    }
    if (!mayRetry(view) || view.page.isLoadingMainFrame) return false;
    retryLoad(view);
    return true;
  }

  return Object.freeze({
    autoReload,
    /** What made it fail may be mended. */
    retryLoad,
    /** Its crashes still count. */
    retryCrashed: (view: ViewEntry) => retryCrashed(view, false),

    /** The number of the attempt that would follow a failed load. */
    nextAttempt: (view: ViewEntry) => attemptsOf(view).failed + 1,
    scheduleNetworkRetry(view: ViewEntry) {
      const attempt = ++attemptsOf(view).failed;
      view.retries.set('net', networkRetryDelay(attempt), () => autoReload(view));
    },

    /** The page crashed too often. */
    giveUp(view: ViewEntry) {
      const retryAt = giveUpDeferred(view) ? null : isoTime(now() + giveUpRetryDelay(attemptsOf(view).givenUp + 1));
      const error = { code: 'crashed', message: t(lang(), 'load.crashed'), kind: 'crashed', retryAt } as const;
      view.load.note({ type: 'given_up', error });
      waiters.reject(view, 'crashed');
      scheduleGiveUpRetry(view);
    },

    /** The person opened a service that shows an error. */
    retryOnActivate(view: ViewEntry) {
      if (isWithin(attemptsOf(view).whenShownAt, ACTIVATE_RETRY_MIN_MS, now()) || !retryFailedNow(view)) return;
      attemptsOf(view).whenShownAt = now();
      log.info('layanan bergalat dicoba lagi saat dibuka', { id: view.id });
    },

    /** The network is back, or the computer woke up. */
    retryAllSoon() {
      const failed = [...stage.views.values()].filter((view) => mayRetry(view) || mayRestart(view));
      for (const [index, view] of failed.entries()) {
        view.retries.set('now', retryNowDelay(index, random()), () => void retryFailedNow(view));
      }
    },

    /** The page loaded: all is forgotten except its crashes. */
    succeeded(view: ViewEntry) {
      Object.assign(attemptsOf(view), { failed: 0, givenUp: 0 });
      view.retries.cancelAll();
    },
    /** It is about to be loaded anew, by the person or after a change of the service. */
    startAfresh(view: ViewEntry) {
      view.crashes.reset();
      attemptsOf(view).failed = 0;
      view.retries.cancelAll();
    },
  });
}
