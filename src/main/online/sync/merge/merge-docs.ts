// The three-way merge of the group's document, the shadow and the local state. It changes none of them.
import type { EntityKind } from '../../../../shared/online/sync-status';
import type { SettingsLeaves } from '../document/settings-leaves';
import {
  DOC_SCHEMA,
  docMaxTime,
  type EntityData,
  type EntityRecord,
  ORDER_KINDS,
  type OrderKind,
  type OrderRecord,
  perKind,
  type SyncDoc,
} from '../document/sync-doc';
import { needsApply, orderHash, recordHash } from './last-writer';
import { type Ageing, decideEntity, TOMBSTONE_LIFETIME_MS } from './merge-entity';
import { decideOrder } from './merge-order';
import { mergeSettings, type SettingOp } from './merge-settings';
import type { ShadowState } from './shadow';

/** The local state as a document would have it: by sync key, and with keys for references. */
export type LocalView = {
  entities: Record<EntityKind, ReadonlyMap<string, EntityData>>;
  settings: SettingsLeaves;
  order: Record<OrderKind, readonly string[]>;
};
export type EntityRef = { kind: EntityKind; key: string };
export type EntityOp = EntityRef & { record: EntityRecord };
export type OrderOp = { kind: OrderKind; record: OrderRecord; hash: string };

export type MergeResult = {
  doc: SyncDoc;
  // What the group has won, to be written here.
  entityOps: EntityOp[];
  settingOps: SettingOp[];
  orderOps: OrderOp[];
  /** What this computer has won. */
  pushed: { entities: EntityRef[]; settings: string[]; order: OrderKind[] };
  /** Tombstones past their lifetime. */
  pruned: EntityRef[];
  /** Shadow entries that no side holds any more. */
  dropped: EntityRef[];
};

export function mergeDocs(
  remote: SyncDoc | null,
  shadow: ShadowState,
  view: LocalView,
  now: number,
  { ttlNow = now, goneAfterSeen = false }: Partial<Ageing> = {},
): MergeResult {
  const settings = mergeSettings(remote?.settings, shadow.settings, view.settings, now);
  const result: Omit<MergeResult, 'doc'> = {
    entityOps: [],
    settingOps: settings.ops,
    orderOps: [],
    pushed: { entities: [], settings: settings.pushed, order: [] },
    pruned: [],
    dropped: [],
  };

  function mergeKind(kind: EntityKind) {
    const theirs = new Map(Object.entries(remote?.entities[kind] ?? {}));
    const merged = new Map<string, EntityRecord>();
    for (const key of new Set([...theirs.keys(), ...shadow.entities[kind].keys()])) {
      const entry = shadow.entities[kind].get(key);
      const sides = { remote: theirs.get(key), entry, local: view.entities[kind].get(key) };
      const verdict = decideEntity(kind, sides, { ttlNow, goneAfterSeen });
      if (!verdict) {
        result.dropped.push({ kind, key });
        continue;
      }
      const { record, winner } = verdict;
      if (record.deletedAt !== undefined && ttlNow - record.deletedAt > TOMBSTONE_LIFETIME_MS) {
        result.pruned.push({ kind, key });
        if (winner !== 'local' && entry?.localId) result.entityOps.push({ kind, key, record });
        continue;
      }
      merged.set(key, record);
      if (winner === 'local') result.pushed.entities.push({ kind, key });
      if (winner === 'group' && needsApply(entry, recordHash(record))) result.entityOps.push({ kind, key, record });
    }
    return merged;
  }
  const records = perKind(mergeKind);

  const order = { ...remote?.order };
  for (const kind of ORDER_KINDS) {
    const liveKeys = new Set(
      [...records[kind]].flatMap(([key, { deletedAt }]) => (deletedAt === undefined ? key : [])),
    );
    const [theirs, entry] = [order[kind], shadow.order[kind]];
    const record = decideOrder({ remote: theirs, entry, localKeys: view.order[kind], liveKeys }, now);
    if (!record) continue;
    order[kind] = record;
    const hash = orderHash(record);
    if (record !== theirs) result.pushed.order.push(kind);
    else if (needsApply(entry, hash)) result.orderOps.push({ kind, record, hash });
  }

  const { maxTime: _time, order: _order, ...carriedOver } = remote ?? {};
  const doc: SyncDoc = {
    ...carriedOver,
    schema: DOC_SCHEMA,
    entities: { ...remote?.entities, ...perKind((kind) => Object.fromEntries(records[kind])) },
    settings: settings.block,
    ...(Object.keys(order).length > 0 && { order }),
  };
  const maxTime = Math.max(docMaxTime(remote), docMaxTime(doc));
  return { ...result, doc: maxTime > 0 ? { ...doc, maxTime } : doc };
}
