// The one view through which sync and backup read and write the user's data. It holds no state of its own.
import { attemptAsync } from '../../../../shared/base/attempt';
import { createEndings } from '../../../../shared/base/endings';
import type { EntityKind } from '../../../../shared/online/sync-status';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { WorkspaceService } from '../../../services/workspaces/workspace-service';
import { errorCode } from '../document/apply-error';
import { type SettingsLeaves, settingsLeaves, unflattenLeaves } from '../document/settings-leaves';
import { type EntityData, type OrderKind, perKind } from '../document/sync-doc';
import { createLocalProfiles, type ProfileOwner } from './local-profiles';
import { createLocalServices, type LocalServicesDeps } from './local-services';
import type { LocalEntity, LocalStore } from './local-store';
import { createLocalWorkspaces, type LocalWorkspacesDeps } from './local-workspaces';

type Listed = 'reorder' | 'onChange' | 'loadProblem';
export type LocalOwners = {
  registry: LocalServicesDeps['registry'] & Pick<ServiceRegistry, Listed>;
  workspaces: LocalWorkspacesDeps['workspaces'] & Pick<WorkspaceService, Listed>;
  network: ProfileOwner;
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange' | 'loadProblem'>;
};
export type LocalAdapterOptions = Pick<LocalServicesDeps, 'localOnlyCustomJs' | 'localOnlyLargeIcons'>;
export type LocalAdapterDeps = LocalOwners & LocalAdapterOptions & Pick<LocalServicesDeps, 'isInCall' | 'log' | 'now'>;
export type LocalAdapter = ReturnType<typeof createLocalAdapter>;
/** Each kind in its store's order. */
export type LocalSnapshot = Readonly<Record<EntityKind, readonly LocalEntity[]>> & {
  readonly settings: SettingsLeaves;
};

export const SYNC_ADAPTER_OPTIONS: LocalAdapterOptions = { localOnlyCustomJs: true, localOnlyLargeIcons: true };

export function createLocalAdapter(deps: LocalAdapterDeps) {
  const { registry, workspaces, network, settings, log, now } = deps;
  const stores: Record<EntityKind, LocalStore> = {
    services: createLocalServices(deps),
    workspaces: createLocalWorkspaces({ workspaces, log, now }),
    networkProfiles: createLocalProfiles({ network, log }),
  };

  function trySettings(leaves: ReadonlyArray<readonly [string, unknown]>): boolean {
    try {
      settings.update(unflattenLeaves(leaves));
      return true;
    } catch {
      return false;
    }
  }

  return Object.freeze({
    snapshot: (): LocalSnapshot => ({
      ...perKind((kind) => stores[kind].list()),
      settings: settingsLeaves(settings.get()),
    }),
    entity: (kind: EntityKind, localId: string) => stores[kind].get(localId),
    loadProblems: () => ({
      services: registry.loadProblem(),
      workspaces: workspaces.loadProblem(),
      networkProfiles: network.loadProblem(),
      settings: settings.loadProblem(),
    }),

    create: async (kind: EntityKind, data: EntityData, preferredId?: string) => stores[kind].create(data, preferredId),
    update: async (kind: EntityKind, localId: string, data: EntityData) => stores[kind].update(localId, data),
    remove: async (kind: EntityKind, localId: string) => stores[kind].remove(localId),
    /** Takes the ids of all of that kind. */
    reorder: (kind: OrderKind, localIds: readonly string[]) =>
      (kind === 'services' ? registry : workspaces).reorder(localIds),

    /** Answers the paths that were refused. Each group goes in as one change, and only failing that leaf by leaf. */
    applySettings(leaves: SettingsLeaves): string[] {
      const groupOf = (path: string) => path.split('.')[0];
      return [...new Set([...leaves.keys()].map(groupOf))].flatMap((name) => {
        const group = [...leaves].filter(([path]) => groupOf(path) === name);
        return trySettings(group) ? [] : group.filter((leaf) => !trySettings([leaf])).map(([path]) => path);
      });
    },

    /** Null when they cannot be read. */
    exportSecrets: (profileId: string) =>
      attemptAsync(
        () => network.exportSecrets(profileId),
        (error) => {
          log.warn('rahasia profil jaringan tidak bisa dibaca', { error: errorCode(error) });
          return null;
        },
      ),

    onChange: (listener: () => void) =>
      createEndings([registry, workspaces, network, settings].map((owner) => owner.onChange(() => listener()))).endAll,
  });
}
