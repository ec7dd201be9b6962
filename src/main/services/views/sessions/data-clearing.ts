// Deletes all that a service has stored, which signs the user out of it.
import { CoreError } from '../../../../shared/base/core-error';
import { t } from '../../../base/texts/texts';
import { WITHOUT_PAGE } from '../../registry/runtime';
import { clearSession } from '../../sessions/clear-session';
import type { DestroyEntry } from '../life/view-closing';
import type { OpenView } from '../life/view-opening';
import type { ViewManagerDeps } from '../manager/manager-deps';
import type { HookRecovery } from '../recovery/hook-recovery';
import { livingView, type Stage } from '../stage';
import type { RememberedPages } from './remembered-pages';
import type { ServiceSessions } from './service-sessions';

export type DataClearingDeps = {
  application: Pick<ViewManagerDeps, 'registry' | 'runtime' | 'storage' | 'lang' | 'log'>;
  stage: Stage;
  destroyEntry: DestroyEntry;
  sessions: Pick<ServiceSessions, 'of'>;
  hookRecovery: Pick<HookRecovery, 'clearHookRetry'>;
  pages: Pick<RememberedPages, 'drop'>;
  openView: OpenView;
};

export function createDataClearing(deps: DataClearingDeps) {
  const { application, stage } = deps;
  const { registry, runtime, storage, log } = application;

  async function clearStored(id: string) {
    const session = deps.sessions.of(id);
    storage.onStorageClearing(id);
    try {
      // A session that does not exist yet need not be made for this.
      await (session ? clearSession(session) : storage.purgePartitionDir(id));
    } finally {
      storage.onStorageCleared(id);
    }
  }

  /** Fails when something may be left; the service then opens again all the same. */
  return async (id: string): Promise<void> => {
    if (!registry.get(id)) throw new CoreError('not_found', t(application.lang(), 'err.notFound'));
    const view = livingView(stage, id);
    const wasAlive = view !== null || stage.activeId === id;
    deps.pages.drop(id);
    if (view) deps.destroyEntry(view, 'clear');
    deps.hookRecovery.clearHookRetry(id);
    try {
      await clearStored(id);
      log.info('data layanan dihapus (keluar dari akun)', { id });
    } finally {
      const woken = livingView(stage, id);
      // Somebody opened the service meanwhile: its page may have loaded with what is deleted now.
      if (woken && woken.load.step !== 'new') woken.page.reload();
      if (!woken && registry.get(id)) runtime.patch(id, { ...WITHOUT_PAGE, loggedIn: null });
      if (wasAlive) deps.openView(id);
    }
  };
}
