// Closes the view of a service. Its pieces end with it; `stage.closing` tells everybody else.

import type { ViewEntry } from '../service-view';
import type { RememberedPages } from '../sessions/remembered-pages';
import { liveWindow, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { ViewWaiters } from './view-waiters';

/**
 * "hibernate" is sleep, "transfer" a session on its way to another computer, "hook" a failed feature, "owner" somebody
 * else's account, "gone" a page that vanished by itself. The others are what the user does to the service.
 */
export type CloseReason = 'hibernate' | 'transfer' | 'hook' | 'disable' | 'remove' | 'clear' | 'owner' | 'gone';

const KEEPS_ADDRESS: ReadonlySet<CloseReason> = new Set(['hook', 'transfer', 'owner']);

export type DestroyEntry = (view: ViewEntry, reason: CloseReason) => void;
export type ViewClosingDeps = {
  application: Pick<ViewsDeps, 'runtime' | 'hooks' | 'log'>;
  stage: Stage;
  pages: Pick<RememberedPages, 'rememberAddress'>;
  waiters: Pick<ViewWaiters, 'reject'>;
};

export function createViewClosing({ application, stage, pages, waiters }: ViewClosingDeps): DestroyEntry {
  const { runtime, hooks, log } = application;
  return (view, reason) => {
    if (view.isClosing) return;
    const { id, page, isAttached } = view;
    if (KEEPS_ADDRESS.has(reason)) pages.rememberAddress(view);

    stage.inOneGo(() => {
      view.isClosing = true;
      stage.views.delete(id);
      view.sleepAttempt = null;
      view.delays.cancelAll();
      waiters.reject(view, 'removed');
      if (view.automation) runtime.patch(id, { aiBusy: null });
      stage.changeView(view, { isAttached: false, automation: null });
      const unread = view.titleUnread.flush();
      if (unread !== null && reason !== 'remove') runtime.patch(id, { unread });
      stage.closing.emit(view);
      stage.recheck(); // there is one view less
    });

    for (const { window } of [...view.popups]) if (!window.isDestroyed) window.destroy();
    if (isAttached) liveWindow(stage)?.removeView(view.view);
    if (!page.isDestroyed) page.close();
    log.info('view layanan ditutup', { id, reason });
    hooks.viewDestroyed(id);
  };
}
