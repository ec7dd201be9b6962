// Tells service pages whether they are seen, as a browser would tell a tab in the same place.
import type { Page } from '../../../../host/api';
import type { PageVisibility, ToldVisibility } from '../../../../shared/services/page-messages';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { RemoteUse } from '../service-use';
import type { ViewEntry } from '../service-view';
import { isInFront, isShown, livingView, type Stage, windowDrawn } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type PageVisibilityFacts = {
  isShown: boolean;
  isWindowDrawn: boolean;
  isWindowFocused: boolean;
  /** Automation or a remote viewer works in the page, which must go on as if it were in front. */
  isDriven: boolean;
  isWatched: boolean;
};

export function decidePageVisibility(facts: PageVisibilityFacts): PageVisibility {
  const isSeenHere = facts.isShown && facts.isWindowDrawn;
  const focused = facts.isDriven || (isSeenHere && facts.isWindowFocused);
  return { visible: focused || facts.isWatched || isSeenHere, focused };
}

const isSame = (last: ToldVisibility | undefined, next: ToldVisibility) =>
  last?.visible === next.visible && last.focused === next.focused;

export type PageVisibilitySync = ReturnType<typeof createPageVisibilitySync>;
export type PageVisibilitySyncDeps = {
  application: Pick<ViewsDeps, 'log' | 'now'>;
  stage: Stage;
  remote: Pick<RemoteUse, 'isWatched' | 'isControlled'>;
  /** Whether the service's page sees itself as a tab. Any other is only told that it is visible, unless throttled. */
  pageVisibilitySync: (serviceId: string) => boolean;
};

export function createPageVisibilitySync({ application, stage, remote, ...deps }: PageVisibilitySyncDeps) {
  const quietLog = createQuietLog(application.log, application.now);
  const told = new Map<string, ToldVisibility>();

  function isSynced(id: string): boolean {
    try {
      return deps.pageVisibilitySync(id) === true;
    } catch (error) {
      quietLog.debug(`sync:${id}`, 'keputusan sinkron visibilitas gagal; dimatikan', { id, err: error });
      return false;
    }
  }

  const pageVisibilityOf = (view: ViewEntry) =>
    decidePageVisibility({
      isShown: isShown(stage, view),
      isWindowDrawn: windowDrawn(stage.window),
      isWindowFocused: isInFront(stage.window),
      isDriven: view.automation !== null || remote.isControlled(view.id),
      isWatched: remote.isWatched(view.id),
    });

  /** Answers what the page is to see. */
  function record(view: ViewEntry, isPushed: boolean): ToldVisibility {
    const { id, page } = view;
    const visibility = pageVisibilityOf(view);
    const forPage = isSynced(id) ? visibility : { visible: visibility.visible || !view.isThrottled };
    if (isPushed && !isSame(told.get(id), forPage)) page.send('svc:page-visibility', forPage);
    told.set(id, forPage);
    return forPage;
  }

  return Object.freeze({
    /** After anything changed that may count. */
    update() {
      for (const view of stage.views.values()) {
        if (!view.isClosing && !view.page.isDestroyed) record(view, true);
      }
    },
    of(id: string): PageVisibility | null {
      const view = livingView(stage, id);
      return view && pageVisibilityOf(view);
    },
    /** The answer to the page's own question, which is not sent to it a second time. */
    answer(page: Page): ToldVisibility | null {
      const view = [...stage.views.values()].find((candidate) => !candidate.isClosing && candidate.page === page);
      return view && !page.isDestroyed ? record(view, false) : null;
    },
    /** The next document of the service starts anew. */
    forget: (id: string) => void told.delete(id),
  });
}
