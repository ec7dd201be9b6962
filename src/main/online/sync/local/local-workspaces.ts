// Reads and writes workspaces for sync and backup.
import * as v from 'valibot';
import { DEFAULT_WORKSPACE_ICON, type Workspace, WorkspaceIdSchema } from '../../../../shared/services/workspace';
import type { Logger } from '../../../base/logging/log';
import type { WorkspaceService } from '../../../services/workspaces/workspace-service';
import { ApplyError, errorCode } from '../document/apply-error';
import { workspaceData } from '../document/entity-data';
import { sanitize, WorkspaceFieldSchemas, type WorkspaceFields } from '../document/field-rules';
import type { LocalEntity, LocalStore } from './local-store';

export type LocalWorkspacesDeps = {
  workspaces: Pick<WorkspaceService, 'list' | 'get' | 'add' | 'update' | 'upsert' | 'remove'>;
  log: Logger;
  now: () => number;
};

const UNLESS_TOLD = { icon: DEFAULT_WORKSPACE_ICON, color: '#7c3aed', muted: false };

const entityOf = (workspace: Workspace): LocalEntity => ({ localId: workspace.id, data: workspaceData(workspace) });

export function createLocalWorkspaces({ workspaces, log, now }: LocalWorkspacesDeps): LocalStore {
  function setOneByOne(id: string, fields: WorkspaceFields) {
    for (const [field, value] of Object.entries(fields)) {
      try {
        workspaces.update(id, { [field]: value });
      } catch (error) {
        log.debug('field workspace dari sinkron dilewati', { field, error: errorCode(error) });
      }
    }
  }

  return {
    list: () => workspaces.list().map(entityOf),
    get(id) {
      const workspace = workspaces.get(id);
      return workspace && entityOf(workspace);
    },

    create(data, preferredId) {
      const { name, ...others } = sanitize(data, WorkspaceFieldSchemas);
      if (name === undefined) throw new ApplyError('invalid_workspace');
      if (v.is(WorkspaceIdSchema, preferredId) && !workspaces.get(preferredId)) {
        try {
          const createdAt = new Date(now()).toISOString();
          return workspaces.upsert({ ...UNLESS_TOLD, ...others, id: preferredId, name, createdAt }).id;
        } catch (error) {
          if (errorCode(error) !== 'invalid_argument') throw error;
          log.debug('upsert workspace ditolak; memakai add()');
        }
      }
      const { id } = workspaces.add({ name });
      setOneByOne(id, others);
      return id;
    },

    update(id, data) {
      const current = workspaces.get(id);
      if (!current) throw new ApplyError('not_found');
      const fields = sanitize(data, WorkspaceFieldSchemas);
      try {
        workspaces.upsert({ ...current, ...fields });
      } catch {
        log.debug('upsert workspace ditolak; memakai update() per field');
        setOneByOne(id, fields);
      }
    },

    remove: (id) => workspaces.remove(id, { moveServicesTo: null }),
  };
}
