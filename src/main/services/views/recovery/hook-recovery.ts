// Stops the view of a service whose features could not be set up, and opens it again later. Its page must never load
// without its network route, so there is no view at all in between.
import { createEvent } from '../../../../shared/base/event';
import { t } from '../../../base/texts/texts';
import type { CancelTimer } from '../../../base/timing/timers';
import { HookFailure } from '../hooks/feature-hook';
import type { DestroyEntry } from '../life/view-closing';
import type { ViewWaiters } from '../life/view-waiters';
import { livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { isoTime, networkRetryDelay } from './retry-schedule';

export type HookRecovery = ReturnType<typeof createHookRecovery>;
export type HookRecoveryDeps = {
  application: Pick<ViewsDeps, 'runtime' | 'registry' | 'lang' | 'log' | 'now' | 'timers'>;
  stage: Stage;
  destroyEntry: DestroyEntry;
  waiters: Pick<ViewWaiters, 'reject'>;
};

export function createHookRecovery(deps: HookRecoveryDeps) {
  const { application, stage, destroyEntry, waiters } = deps;
  const { runtime, registry, lang, now, log, timers } = application;
  const retryDue = createEvent<string>((error) => log.error('layanan gagal dibuka lagi', { err: error }));
  /** By service; they outlive the view. */
  const retries = new Map<string, { attempts: number; cancel: CancelTimer }>();

  function clearHookRetry(id: string) {
    retries.get(id)?.cancel();
    retries.delete(id);
  }

  function retryHookNow(id: string, failureCode: string) {
    if (stage.isDisposed || stage.views.has(id) || !registry.get(id)?.enabled) return;
    if (runtime.get(id)?.error?.code !== failureCode) return; // something newer happened
    retryDue.emit(id);
  }

  function errorOf(failure: HookFailure, retryAt: string) {
    const code = failure.failureCode;
    const { kind } = failure;
    const message = kind === 'proxy' ? t(lang(), 'load.proxy') : t(lang(), 'load.hook', { code });
    return { code, kind, message, retryAt };
  }

  function failWithHook(id: string, failure: HookFailure) {
    const view = livingView(stage, id);
    if (view) {
      waiters.reject(view, 'load_failed');
      destroyEntry(view, 'hook');
    }
    if (stage.isDisposed) return;

    const last = retries.get(id);
    last?.cancel();
    const attempts = (last?.attempts ?? 0) + 1;
    const delayMs = networkRetryDelay(attempts);
    const error = errorOf(failure, isoTime(now() + delayMs));
    runtime.patch(id, { status: 'error', canGoBack: false, canGoForward: false, error });
    retries.set(id, { attempts, cancel: timers.after(delayMs, () => retryHookNow(id, failure.failureCode)) });
  }

  return Object.freeze({
    failWithHook,
    /** The service's view is to be opened again. */
    onRetryDue: retryDue.on,
    clearHookRetry,
    clearAll() {
      for (const id of [...retries.keys()]) clearHookRetry(id);
    },
    /** Does not wait for the timer: something changed that may have healed the failure. */
    retryNow(id: string) {
      const error = runtime.get(id)?.error;
      if (!retries.has(id) || !error) return;
      retries.get(id)?.cancel();
      retryHookNow(id, error.code);
    },
    /** Services without a view that wait for their features. */
    waiting: () => [...retries.keys()].filter((id) => !stage.views.has(id)),

    /** A feature lost the network route while the page was running. */
    failClosedByNetwork(id: string, networkCode: string) {
      if (stage.isDisposed || !registry.get(id) || !livingView(stage, id)) return;
      failWithHook(id, new HookFailure('network', 'proxy', 'change', networkCode));
    },
  });
}
