// The one data format of sync and backup. Members that this version does not know stay where they are.
import type { EntityKind } from '../../../../shared/online/sync-status';

export const DOC_SCHEMA = 1;
export const MAX_ENTITIES_PER_KIND = 5_000;

/** What others refer to comes first. */
export const ENTITY_KINDS = ['networkProfiles', 'workspaces', 'services'] as const satisfies readonly EntityKind[];
export const ORDER_KINDS = ['workspaces', 'services'] as const;
export type OrderKind = (typeof ORDER_KINDS)[number];

export type EntityData = Readonly<Record<string, unknown>>;
/** With `deletedAt` it is a tombstone. All times are milliseconds since 1970. */
export type EntityRecord = {
  readonly data: EntityData | null;
  readonly updatedAt: number;
  readonly deletedAt?: number;
};
export type LiveRecord = EntityRecord & { readonly data: EntityData };
export type OrderRecord = { readonly ids: readonly string[]; readonly updatedAt: number };
export type SettingsBlock = {
  readonly data: Readonly<Record<string, unknown>>;
  readonly updatedAt: number;
  /** The time of each leaf, by its path. */
  readonly fields: Readonly<Record<string, number>>;
};

export type SyncDoc = {
  readonly schema: typeof DOC_SCHEMA;
  /** The highest time that it ever held, also in records that were pruned since. */
  readonly maxTime?: number;
  /** By sync key. "constructor" is a valid one, so look a key up with `recordOf`. */
  readonly entities: Readonly<Record<EntityKind, Readonly<Record<string, EntityRecord>>>>;
  readonly settings: SettingsBlock | null;
  readonly order?: { readonly [Kind in OrderKind]?: OrderRecord };
};

export const perKind = <T>(make: (kind: EntityKind) => T): Record<EntityKind, T> => ({
  networkProfiles: make('networkProfiles'),
  workspaces: make('workspaces'),
  services: make('services'),
});

export const isLive = (record: EntityRecord | undefined): record is LiveRecord =>
  record !== undefined && record.deletedAt === undefined && record.data !== null;

export const versionOf = ({ updatedAt, deletedAt = 0 }: EntityRecord) => Math.max(updatedAt, deletedAt);

export const recordOf = ({ entities }: SyncDoc, kind: EntityKind, key: string) =>
  Object.hasOwn(entities[kind], key) ? entities[kind][key] : undefined;

/** In the document's order. */
export const liveRecords = (doc: SyncDoc, kind: EntityKind) =>
  Object.entries(doc.entities[kind]).filter((entry): entry is [string, LiveRecord] => isLive(entry[1]));

export const leafTime = ({ fields, updatedAt }: SettingsBlock, path: string) =>
  Object.hasOwn(fields, path) ? fields[path]! : updatedAt;

export function docMaxTime(doc: SyncDoc | null): number {
  if (!doc) return 0;
  const times = [
    doc.maxTime ?? 0,
    ...ENTITY_KINDS.flatMap((kind) => Object.values(doc.entities[kind]).map(versionOf)),
    doc.settings?.updatedAt ?? 0,
    ...Object.values(doc.settings?.fields ?? {}),
    ...ORDER_KINDS.map((kind) => doc.order?.[kind]?.updatedAt ?? 0),
  ];
  return times.reduce((highest, time) => Math.max(highest, time));
}
