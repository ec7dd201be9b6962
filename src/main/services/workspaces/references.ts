// Finds references to workspaces, services and network profiles that do not exist.

import type { SettingsPatch } from '../../../shared/app/settings';
import type { ServiceInstance, ServicePatch } from '../../../shared/services/service';

export type SettingsReferences = {
  networkProfileExists: (id: string) => boolean;
  workspaceExists: (id: string) => boolean;
  serviceExists: (id: string) => boolean;
};
export type GuardedPatch = { ok: true; patch: SettingsPatch } | { ok: false; field: string };

/** What the settings screen may change. The lock has requests of its own, which ask for the PIN. */
export function guardSettingsPatch(patch: SettingsPatch, refs: SettingsReferences): GuardedPatch {
  const references: Array<[field: string, id: string | null | undefined, exists: (id: string) => boolean]> = [
    ['network.defaultProfileId', patch.network?.defaultProfileId, refs.networkProfileExists],
    ['workspaces.activeId', patch.workspaces?.activeId, refs.workspaceExists],
    ['session.lastServiceId', patch.session?.lastServiceId, refs.serviceExists],
  ];
  const dangling = references.find(([, id, exists]) => typeof id === 'string' && !exists(id));
  if (dangling) return { ok: false, field: dangling[0] };

  const { lock, ...others } = patch;
  const { enabled: _, ...lockPatch } = lock ?? {};
  return { ok: true, patch: Object.keys(lockPatch).length > 0 ? { ...others, lock: lockPatch } : others };
}

export type KnownIds = { workspaces?: ReadonlySet<string>; networkProfiles?: ReadonlySet<string> };
export type DanglingReference = { id: string; patch: Pick<ServicePatch, 'workspaceId' | 'networkProfileId'> };

/** The patches that clear them. A kind of reference without known ids is left alone. */
export function danglingRefs(
  services: readonly Pick<ServiceInstance, 'id' | 'workspaceId' | 'networkProfileId'>[],
  { workspaces, networkProfiles }: KnownIds,
): DanglingReference[] {
  const isDangling = (id: string | null, known?: ReadonlySet<string>) => id !== null && known?.has(id) === false;
  return services.flatMap(({ id, workspaceId, networkProfileId }) => {
    const patch = {
      ...(isDangling(workspaceId, workspaces) && { workspaceId: null }),
      ...(isDangling(networkProfileId, networkProfiles) && { networkProfileId: null }),
    };
    return Object.keys(patch).length > 0 ? [{ id, patch }] : [];
  });
}
