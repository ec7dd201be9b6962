// Tidies the list of services: references to workspaces that are gone, and snoozes that have run out.
import type { ServicePatch } from '../../../shared/services/service';
import type { Logger } from '../../base/logging/log';
import { expiredSnoozes } from '../../services/registry/expired-snoozes';
import type { ServiceRegistry } from '../../services/registry/registry';
import { danglingRefs } from '../../services/workspaces/references';
import type { WorkspaceService } from '../../services/workspaces/workspace-service';
import type { LostLists } from './lost-lists';

export type ListSweepsDeps = {
  registry: Pick<ServiceRegistry, 'list' | 'update' | 'loadedCleanly'>;
  workspaces: Pick<WorkspaceService, 'list' | 'loadProblem'>;
  lostLists: Pick<LostLists, 'isTrusted'>;
  log: Pick<Logger, 'warn'>;
  /** The time of day. */
  now?: () => number;
};

export function createListSweeps({ registry, workspaces, lostLists, log, now = Date.now }: ListSweepsDeps) {
  function update(id: string, patch: ServicePatch) {
    try {
      registry.update(id, patch);
    } catch (err) {
      log.warn('layanan gagal dirapikan', { id, err });
    }
  }

  return Object.freeze({
    async sweepDanglingWorkspaces(): Promise<void> {
      const find = () => danglingRefs(registry.list(), { workspaces: new Set(workspaces.list().map(({ id }) => id)) });
      if (find().length === 0 || !registry.loadedCleanly()) return;
      if (!(await lostLists.isTrusted('workspaces.json', workspaces.loadProblem()))) return;
      for (const { id, patch } of find()) {
        log.warn('rujukan workspace yatim dibersihkan', { id });
        update(id, patch);
      }
    },

    sweepSnoozes(): void {
      for (const id of expiredSnoozes(registry.list(), now())) update(id, { snoozeUntil: null });
    },
  });
}
