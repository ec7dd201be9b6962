// Matches what this computer already has to the records of a group that it joins, so that nothing is doubled.
// A matched item takes the group's value. Only a network route that the group leaves empty is kept.
import type { EntityKind } from '../../../../shared/online/sync-status';
import { hashOf } from '../document/canonical-json';
import { isRouteKept } from '../document/kept-route';
import { DEFAULT_PROFILE_PATH } from '../document/settings-leaves';
import { ENTITY_KINDS, type EntityData, liveRecords, ORDER_KINDS, type SyncDoc } from '../document/sync-doc';
import type { LocalEntity } from '../local/local-store';
import { leavesOfBlock } from '../merge/merge-settings';
import { detectEntities } from './detect-entities';
import type { EngineContext } from './engine-context';
import { after } from './group-clock';

const plain = (value: unknown) => (typeof value === 'string' ? value.trim().toLocaleLowerCase() : '');

export function sameIdentity(kind: EntityKind, local: EntityData, remote: EntityData): boolean {
  if (plain(local.name) !== plain(remote.name)) return false;
  if (kind === 'services') return local.type === remote.type && plain(local.url) === plain(remote.url);
  return plain(local.name) !== '' && (kind === 'workspaces' || local.type === remote.type);
}

const yielding = (localHash: string) => ({ localHash, time: 0, isPending: false, groupHash: null });

function adoptEntities(
  { state, translator }: EngineContext,
  kind: EntityKind,
  list: readonly LocalEntity[],
  doc: SyncDoc,
) {
  const entries = state.entities[kind];
  const mapped = translator.localToKey(kind);
  const refs = translator.refMaps();
  const candidates = new Set(list.filter(({ localId }) => !mapped.has(localId)));

  function match(isSame: (entity: LocalEntity, key: string, data: EntityData) => boolean) {
    for (const [key, { data }] of liveRecords(doc, kind)) {
      const entity = !entries.get(key)?.localId && [...candidates].find((candidate) => isSame(candidate, key, data));
      if (!entity) continue;
      candidates.delete(entity);
      const hasOwnRoute = isRouteKept(entity.data.networkProfileId, data.networkProfileId ?? null);
      const agreed = yielding(translator.fingerprint(kind, entity, refs));
      entries.set(key, { ...agreed, localId: entity.localId, deletedAt: null, keepsRoute: hasOwnRoute || undefined });
    }
  }

  // Equal ids first, so that a mere namesake cannot take an entity away from its own record.
  match(({ localId }, key) => localId === key);
  match((entity, _, data) => sameIdentity(kind, entity.data, data));
}

/** Answers how many routes of the settings were kept. */
export function adopt(context: EngineContext, doc: SyncDoc): number {
  const { adapter, state, translator } = context;
  const snapshot = adapter.snapshot();
  const time = context.stamp();
  let routingKept = 0;

  for (const kind of ENTITY_KINDS) {
    adoptEntities(context, kind, snapshot[kind], doc);
    // The others get their keys now: what refers to them or lists them would later look edited, and beat the group.
    detectEntities(context, kind, snapshot[kind], time);
  }

  const local = translator.settingsToSync(snapshot.settings);
  for (const [path, theirs] of leavesOfBlock(doc.settings)) {
    if (!local.has(path)) continue;
    const entry = yielding(hashOf(local.get(path)));
    const keepsRoute = path === DEFAULT_PROFILE_PATH && isRouteKept(local.get(path), theirs.value);
    state.settings.set(path, keepsRoute ? { ...entry, time: after(theirs.time, time), isPending: true } : entry);
    if (keepsRoute) routingKept++;
  }

  for (const kind of ORDER_KINDS) {
    if (doc.order?.[kind]) state.order[kind] = yielding(hashOf(translator.orderToSync(kind, snapshot[kind])));
  }
  return routingKept;
}
