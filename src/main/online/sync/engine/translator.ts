// Between local ids and sync keys. They look alike and mostly are equal, but only the shadow knows.
import type { EntityKind } from '../../../../shared/online/sync-status';
import { hashOf } from '../document/canonical-json';
import { KIND_FIELDS, pickFields } from '../document/entity-data';
import { DEFAULT_PROFILE_PATH, type SettingsLeaves } from '../document/settings-leaves';
import { type EntityData, type OrderKind, perKind } from '../document/sync-doc';
import type { LocalSnapshot } from '../local/local-adapter';
import type { LocalEntity } from '../local/local-store';
import type { LocalView } from '../merge/merge-docs';
import type { ShadowEntry, ShadowState } from '../merge/shadow';

export type Translator = ReturnType<typeof createTranslator>;
type RefMaps = Record<'workspaces' | 'networkProfiles', ReadonlyMap<string, string>>;

/** A profile that has no key is never sent as null: that would come back, and let its services load directly. */
const profileKey = (id: unknown, refs: RefMaps) =>
  typeof id === 'string' ? (refs.networkProfiles.get(id) ?? `${id}~gone`) : null;

function toSync(kind: EntityKind, data: EntityData, refs: RefMaps): EntityData {
  if (kind !== 'services') return data;
  const workspaceId = typeof data.workspaceId === 'string' ? refs.workspaces.get(data.workspaceId) : null;
  return { ...data, workspaceId: workspaceId ?? null, networkProfileId: profileKey(data.networkProfileId, refs) };
}

export function createTranslator({ entities }: ShadowState, includeSecrets: () => boolean) {
  function localToKey(kind: EntityKind, keepsFormerId: (entry: ShadowEntry) => boolean = () => false) {
    const keys = new Map<string, string>();
    for (const [key, entry] of entities[kind]) {
      const { localId, formerId } = entry;
      if (localId !== null) keys.set(localId, key);
      else if (formerId !== undefined && !keys.has(formerId) && keepsFormerId(entry)) keys.set(formerId, key);
    }
    return keys;
  }

  const keyToLocal = (kind: EntityKind, key: unknown) =>
    (typeof key === 'string' && entities[kind].get(key)?.localId) || null;

  const refMaps = (): RefMaps => ({
    workspaces: localToKey('workspaces', ({ deletedAt }) => deletedAt === null), // one that is about to come back keeps its services
    networkProfiles: localToKey('networkProfiles', () => true),
  });

  const settingsToSync = (leaves: SettingsLeaves): SettingsLeaves =>
    new Map(leaves).set(DEFAULT_PROFILE_PATH, profileKey(leaves.get(DEFAULT_PROFILE_PATH), refMaps()));

  function orderToSync(kind: OrderKind, list: readonly LocalEntity[]): string[] {
    const keys = localToKey(kind);
    return list.flatMap(({ localId }) => keys.get(localId) ?? []);
  }

  return Object.freeze({
    localToKey,
    keyToLocal,
    refMaps,
    settingsToSync,
    orderToSync,

    toLocal(kind: EntityKind, data: EntityData): Record<string, unknown> {
      const local = pickFields(data, KIND_FIELDS[kind]);
      if ('workspaceId' in local) local.workspaceId = keyToLocal('workspaces', local.workspaceId);
      if ('networkProfileId' in local) local.networkProfileId = keyToLocal('networkProfiles', local.networkProfileId);
      return local;
    },

    /** A profile also counts as changed when its secrets have, or whether they are sent. */
    fingerprint: (kind: EntityKind, { data, marker }: LocalEntity, refs = refMaps()) =>
      hashOf(
        kind === 'networkProfiles'
          ? { data, marker: marker ?? null, secrets: includeSecrets() }
          : toSync(kind, data, refs),
      ),

    localView(snapshot: LocalSnapshot): LocalView {
      const refs = refMaps();
      function byKey(kind: EntityKind) {
        const keys = localToKey(kind);
        const mapped = snapshot[kind].filter(({ localId }) => keys.has(localId));
        return new Map(mapped.map(({ localId, data }) => [keys.get(localId)!, toSync(kind, data, refs)]));
      }
      const view = perKind(byKey);
      return {
        entities: view,
        settings: settingsToSync(snapshot.settings),
        order: { services: [...view.services.keys()], workspaces: [...view.workspaces.keys()] },
      };
    },
  });
}
