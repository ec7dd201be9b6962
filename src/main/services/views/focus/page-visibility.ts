// Tells service pages whether they are seen, as a browser would tell a tab in the same place.
import type { Page } from '../../../../host/api';
import { createEvent } from '../../../../shared/base/event';
import type { PageVisibility } from '../../../../shared/services/page-messages';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { ManagerDuties } from '../manager-duties';
import type { ServiceView } from '../service-view';
import { isDrawn, isInFront, isShown, livingView, type Stage } from '../stage';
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

export type PageVisibilitySync = ReturnType<typeof createPageVisibilitySync>;
export type PageVisibilitySyncDeps = Pick<ViewsDeps, 'log' | 'now'> & {
  stage: Stage;
  remote: Pick<ManagerDuties['remote'], 'isWatched' | 'isControlled'>;
  /** Whether the service's page hears of it at all. */
  isSynced: (serviceId: string) => boolean;
};

export function createPageVisibilitySync({ stage, remote, log, now, ...deps }: PageVisibilitySyncDeps) {
  const quietLog = createQuietLog(log, now);
  const changed = createEvent<{ id: string; visibility: PageVisibility }>((error) =>
    log.warn('pendengar visibilitas halaman gagal', { err: error }),
  );
  const known = new Map<string, PageVisibility>();

  function isSynced(id: string): boolean {
    try {
      return deps.isSynced(id) === true;
    } catch (error) {
      quietLog.debug(`sync:${id}`, 'keputusan sinkron visibilitas gagal; dimatikan', { id, err: error });
      return false;
    }
  }

  const visibilityOf = (view: ServiceView) =>
    decidePageVisibility({
      isShown: isShown(stage, view),
      isWindowDrawn: isDrawn(stage.window),
      isWindowFocused: isInFront(stage.window),
      isDriven: view.automation !== null || remote.isControlled(view.id),
      isWatched: remote.isWatched(view.id),
    });

  function record({ id, page }: ServiceView, visibility: PageVisibility, isPushed: boolean) {
    const last = known.get(id);
    if (last?.visible === visibility.visible && last.focused === visibility.focused) return;
    known.set(id, visibility);
    if (isPushed && isSynced(id)) page.send('svc:page-visibility', visibility);
    changed.emit({ id, visibility });
  }

  return Object.freeze({
    /** After anything changed that may count. */
    update() {
      for (const view of stage.views.values()) {
        if (!view.isClosing && !view.page.isDestroyed) record(view, visibilityOf(view), true);
      }
    },
    of(id: string): PageVisibility | null {
      const view = livingView(stage, id);
      return view && visibilityOf(view);
    },
    /** The answer to the page's own question, which is not sent to it a second time. */
    answer(page: Page): PageVisibility | null {
      const view = [...stage.views.values()].find((candidate) => !candidate.isClosing && candidate.page === page);
      if (!view || page.isDestroyed || !isSynced(view.id)) return null;
      const visibility = visibilityOf(view);
      record(view, visibility, false);
      return visibility;
    },
    isSynced,
    onChange: changed.on,
    /** The next document of the service starts anew. */
    forget: (id: string) => void known.delete(id),
  });
}
