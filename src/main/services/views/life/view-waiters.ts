// Callers that wait until a service's page can be used.
import type { ViewEntry } from '../service-view';
import type { ViewsDeps } from '../views-deps';
import { isUsable } from './page-load';
import { type ViewErrorCode, viewError } from './view-errors';

export type ViewWaiters = ReturnType<typeof createViewWaiters>;

export type ViewWaitersDeps = { application: Pick<ViewsDeps, 'lang'> };

export function createViewWaiters({ application }: ViewWaitersDeps) {
  const isReadyNow = (view: ViewEntry) =>
    !view.isClosing &&
    view.sleepAttempt?.phase !== 'close' && // nobody may start to use it
    isUsable(view.load) &&
    !view.page.isDestroyed &&
    !view.page.isCrashed &&
    !view.page.isLoadingMainFrame;

  function takeAll({ waiters }: ViewEntry) {
    const all = [...waiters];
    waiters.clear();
    return all;
  }

  return Object.freeze({
    isReadyNow,
    /** Lets them go on when the page is ready now. */
    resolve(view: ViewEntry) {
      if (isReadyNow(view)) for (const waiter of takeAll(view)) waiter.resolve(view.page);
    },
    reject(view: ViewEntry, code: ViewErrorCode) {
      for (const waiter of takeAll(view)) waiter.reject(viewError(code, application.lang()));
    },
  });
}
