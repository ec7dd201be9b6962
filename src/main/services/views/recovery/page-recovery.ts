// Brings back pages that failed to load or whose process ended, without hammering a dead server and never behind the
// back of somebody who looks at the page.

import { isWithin } from '../../../base/limits/rate-gate';
import { t } from '../../../base/texts/texts';
import type { ViewWaiters } from '../life/view-waiters';
import type { ServiceView } from '../service-view';
import { isDrawn, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { PageReload } from './page-reload';
import {
  isoTime,
  networkRetryDelayMs,
  retriesCrashOnWake,
  retriesLoadOnWake,
  slowRetryDelayMs,
  staggeredRetryDelayMs,
} from './retry-schedule';

const ACTIVATION_RETRY_INTERVAL_MS = 5_000;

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

  const isAlive = (view: ServiceView) => !view.isClosing && !view.page.isDestroyed;
  /** Whether waking the failed page, or the crashed one, makes sense now. */
  const mayRetry = (view: ServiceView) =>
    isAlive(view) && view.load.step === 'failed' && retriesLoadOnWake(view.load.error);
  const mayRestart = (view: ServiceView) =>
    isAlive(view) && view.load.step === 'given_up' && retriesCrashOnWake(view.load.error);

  function reloadFailed(view: ServiceView) {
    const { page } = view;
    if (view.load.step !== 'failed' || view.isClosing || page.isDestroyed || page.isLoadingMainFrame) return;
    view.load.note('retried');
    void reloadPage(view);
  }

  function reloadCrashed(view: ServiceView, isFresh: boolean) {
    if (view.load.step !== 'given_up' || view.isClosing || view.page.isDestroyed) return;
    view.retries.cancel('giveUp');
    if (isFresh) view.crashes.reset();
    view.load.note('restarted');
    view.page.reload();
  }

  /** The person looks at the crashed service and decides alone when to reload it. */
  const isLookedAt = ({ id }: ServiceView) => stage.activeId === id && isDrawn(stage.window) && !stage.isAppLocked;

  function scheduleSlowRetry(view: ServiceView) {
    view.slowRetries++;
    view.retries.set('giveUp', slowRetryDelayMs(view.slowRetries), () => {
      const { error } = view.load;
      if (!error || !mayRestart(view)) return;
      if (isLookedAt(view)) {
        view.load.note({ type: 'given_up', error: { ...error, retryAt: null } });
        scheduleSlowRetry(view);
        return;
      }
      log.info('layanan yang berhenti dicoba lagi (jeda lambat)', { id: view.id, attempt: view.slowRetries });
      reloadCrashed(view, true);
    });
  }

  function retryNow(view: ServiceView): boolean {
    if (mayRestart(view)) {
      reloadCrashed(view, false);
      return true;
    }
    if (!mayRetry(view) || view.page.isLoadingMainFrame) return false;
    view.networkRetries = 0;
    view.retries.cancel('net');
    reloadFailed(view);
    return true;
  }

  return Object.freeze({
    reloadFailed,
    /** Its crashes still count. */
    reloadCrashed: (view: ServiceView) => reloadCrashed(view, false),
    retryNow,

    /** After a failed load that may be retried; `view.networkRetries` counts it already. */
    scheduleNetworkRetry(view: ServiceView) {
      view.retries.set('net', networkRetryDelayMs(view.networkRetries), () => reloadFailed(view));
    },

    /** The page crashed too often. */
    giveUp(view: ServiceView) {
      const retryAt = isLookedAt(view) ? null : isoTime(now() + slowRetryDelayMs(view.slowRetries + 1));
      const error = { code: 'crashed', message: t(lang(), 'load.crashed'), kind: 'crashed', retryAt } as const;
      view.load.note({ type: 'given_up', error });
      waiters.reject(view, 'crashed');
      scheduleSlowRetry(view);
    },

    /** The person opened a service that shows an error. */
    retryOnActivation(view: ServiceView) {
      if (isWithin(view.activationRetriedAt, ACTIVATION_RETRY_INTERVAL_MS, now()) || !retryNow(view)) return;
      view.activationRetriedAt = now();
      log.info('layanan bergalat dicoba lagi saat dibuka', { id: view.id });
    },

    /** The network is back, or the computer woke up. */
    retryAllSoon() {
      const failed = [...stage.views.values()].filter((view) => mayRetry(view) || mayRestart(view));
      for (const [index, view] of failed.entries()) {
        view.retries.set('now', staggeredRetryDelayMs(index, random()), () => void retryNow(view));
      }
    },

    /** The page loaded: all is forgotten except its crashes. */
    succeeded(view: ServiceView) {
      view.networkRetries = 0;
      view.slowRetries = 0;
      view.retries.cancelAll();
    },
  });
}
