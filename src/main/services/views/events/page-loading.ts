// Brings the outcome of a page's loads to the service's state, its waiters and its retries.

import { effectiveNetworkProfileId } from '../../../../shared/services/service-options';
import { t } from '../../../base/texts/texts';
import { isPainted } from '../life/page-load';
import type { PageZoom } from '../life/page-zoom';
import type { ViewWaiters } from '../life/view-waiters';
import type { HookRecovery } from '../recovery/hook-recovery';
import type { PageRecovery } from '../recovery/page-recovery';
import type { SwitchHold } from '../screen/switch-hold';
import { serviceNameOf } from '../service-name';
import type { ViewEntry } from '../service-view';
import type { Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { HangWatchdog } from '../watchdog/hang-watchdog';
import { LOAD_REPLACED, loadErrorState } from './load-errors';
import type { NavState } from './nav-state';
import { whileOpen } from './while-open';

/** A page that committed a document but never finishes is shown after this time all the same. */
const REVEAL_FALLBACK_MS = 8_000;

export type PageLoadingDeps = {
  application: Pick<ViewsDeps, 'registry' | 'getDefinition' | 'settings' | 'lang' | 'log' | 'now' | 'notifyUser'>;
  navState: NavState;
  zoom: Pick<PageZoom, 'apply'>;
  waiters: Pick<ViewWaiters, 'resolve' | 'reject'>;
  switchHold: Pick<SwitchHold, 'armGrace' | 'release'>;
  stage: Pick<Stage, 'heldId'>;
  recovery: Pick<PageRecovery, 'succeeded' | 'nextAttempt' | 'scheduleNetworkRetry'>;
  hookRecovery: Pick<HookRecovery, 'clearHookRetry'>;
  watchdog: Pick<HangWatchdog, 'armWatchdog'>;
};

export function createPageLoading(deps: PageLoadingDeps) {
  const { application, waiters, switchHold, recovery } = deps;
  const { registry, settings, lang, log, now } = application;

  const viaProxy = (id: string) => effectiveNetworkProfileId(registry.get(id), settings.get()) !== null;

  function ready(view: ViewEntry) {
    waiters.resolve(view);
    switchHold.armGrace(view.id);
  }

  function finished(view: ViewEntry) {
    if (view.load.step === 'failed') return; // its end is reported too
    const { id } = view;
    deps.zoom.apply(view);
    recovery.succeeded(view);
    deps.hookRecovery.clearHookRetry(id);
    deps.navState(view);
    view.load.note('finished');
    ready(view);
    if (view.hangToastPending) {
      view.hangToastPending = false;
      const name = serviceNameOf(id, application);
      application.notifyUser({ kind: 'info', message: t(lang(), 'toast.hangRecovered', { name }) });
    }
    deps.watchdog.armWatchdog(view);
  }

  function failed(view: ViewEntry, code: number, description: string) {
    const { id } = view;
    const attempt = recovery.nextAttempt(view);
    const error = loadErrorState({ code, description, attempt, viaProxy: viaProxy(id), now: now(), lang: lang() });
    view.load.note({ type: 'failed', error });
    log.warn('halaman layanan gagal dimuat', { id, errorCode: code });
    waiters.reject(view, 'load_failed');
    if (deps.stage.heldId === id) switchHold.release();
    if (error.retryAt === null) {
      view.retries.cancel('net');
      return;
    }
    recovery.scheduleNetworkRetry(view);
  }

  return Object.freeze({
    follow(view: ViewEntry) {
      const { page } = view;
      page.onLoadFinished(whileOpen(view, () => finished(view)));
      page.onLoadFailed(
        whileOpen(view, ({ code, description, isMainFrame }) => {
          if (isMainFrame && code !== LOAD_REPLACED) failed(view, code, description);
        }),
      );
      // The page may also just stop loading, with a document that was there before.
      page.onLoadingStopped(
        whileOpen(view, () => {
          view.load.note('stopped');
          ready(view);
        }),
      );
    },
    committed(view: ViewEntry) {
      if (!isPainted(view.load)) view.delays.after(REVEAL_FALLBACK_MS, () => view.load.note('painted'));
    },
  });
}
