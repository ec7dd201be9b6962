// Loads a service's page again, after the features have had their chance to make it reachable.
import type { ViewEntry } from '../service-view';
import type { ServiceSessions } from '../sessions/service-sessions';
import { isCurrent, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type PageReload = ReturnType<typeof createPageReload>;
export type PageReloadDeps = {
  application: Pick<ViewsDeps, 'registry' | 'hooks'>;
  stage: Stage;
  sessions: Pick<ServiceSessions, 'sessionCtx'>;
};

export function createPageReload({ application, stage, sessions }: PageReloadDeps) {
  const { registry, hooks } = application;
  return async (view: ViewEntry): Promise<void> => {
    const { id, page } = view;
    const service = registry.get(id);
    let isElsewhere = false; // the person had no patience, and went home
    const stopListening = page.onNavigationStarted(({ isMainFrame, isSameDocument }) => {
      if (isMainFrame && !isSameDocument) isElsewhere = true;
    });
    if (service) await hooks.reload({ ...sessions.sessionCtx(service, page.session), page });
    stopListening();
    if (isCurrent(stage, view) && !page.isDestroyed && !isElsewhere) page.reload();
  };
}
