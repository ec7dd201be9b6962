// Callers that wait until a service's page can be used.
import type { Lang } from '../../../../shared/base/language';
import type { ManagerDuties } from '../manager-duties';
import type { ServiceView } from '../service-view';
import { isUsable } from './page-load';
import { type ViewErrorCode, viewError } from './view-errors';

export type ViewWaiters = ReturnType<typeof createViewWaiters>;

export function createViewWaiters({
  lang,
  sleep,
}: {
  lang: () => Lang;
  sleep: Pick<ManagerDuties['sleep'], 'isClosingPage'>;
}) {
  const isReady = (view: ServiceView) =>
    !view.isClosing &&
    !sleep.isClosingPage(view) &&
    isUsable(view.load) &&
    !view.page.isDestroyed &&
    !view.page.isCrashed &&
    !view.page.isLoadingMainFrame;

  function takeAll({ waiters }: ServiceView) {
    const all = [...waiters];
    waiters.clear();
    return all;
  }

  return Object.freeze({
    isReady,
    /** Lets them go on when the page is ready now. */
    resolve(view: ServiceView) {
      if (isReady(view)) for (const waiter of takeAll(view)) waiter.resolve(view.page);
    },
    reject(view: ServiceView, code: ViewErrorCode) {
      for (const waiter of takeAll(view)) waiter.reject(viewError(code, lang()));
    },
  });
}
