// Decides one service, workspace or network profile between the group, the shadow and this computer.
import type { EntityKind } from '../../../../shared/online/sync-status';
import { unknownFields } from '../document/entity-data';
import { type EntityData, type EntityRecord, versionOf } from '../document/sync-doc';
import { lww, recordHash } from './last-writer';
import type { ShadowEntry } from './shadow';

export const TOMBSTONE_LIFETIME_MS = 90 * 24 * 60 * 60 * 1_000;

export type EntitySides = { remote?: EntityRecord; entry?: ShadowEntry; local?: EntityData };
export type Ageing = {
  /** The time against which deletions age. */
  ttlNow: number;
  /** A key that the document lacks was deleted by the group. Never true of a document that was rolled back. */
  goneAfterSeen: boolean;
};
/** An `outdated` record stays in the document, and is never written here. */
export type EntityVerdict = { record: EntityRecord; winner: 'local' | 'group' | 'outdated' };

const tombstone = ({ time, deletedAt }: ShadowEntry): EntityRecord => ({
  data: null,
  updatedAt: time,
  deletedAt: deletedAt ?? time,
});

export function localRecord(
  kind: EntityKind,
  entry: ShadowEntry,
  local?: EntityData,
  remote?: EntityRecord,
): EntityRecord {
  if (entry.deletedAt !== null || !local) return tombstone(entry);
  return { data: { ...unknownFields(kind, remote?.data ?? null), ...local }, updatedAt: entry.time };
}

/** Null when no side holds it any more. */
export function decideEntity(kind: EntityKind, sides: EntitySides, ageing: Ageing): EntityVerdict | null {
  const { remote, entry } = sides;
  if (!entry) return remote ? { record: remote, winner: 'group' } : null;
  const local = entry.localId === null ? undefined : sides.local;
  const own = () => ({ record: localRecord(kind, entry, local, remote), winner: 'local' }) as const;
  const hasOwn = local !== undefined || entry.deletedAt !== null;

  if (entry.isPending && (entry.localId === null || local)) {
    const mine = own();
    const isContested = remote && recordHash(remote) !== entry.groupHash;
    return isContested && lww(mine.record, remote) === remote ? { record: remote, winner: 'group' } : mine;
  }
  if (remote) {
    const isRolledBack = versionOf(remote) < Math.max(entry.time, entry.deletedAt ?? 0);
    if (!isRolledBack) return { record: remote, winner: 'group' };
    return hasOwn ? own() : { record: remote, winner: 'outdated' };
  }
  // Its tombstone may have come and gone while this computer was away.
  const isLongGone =
    ageing.goneAfterSeen && entry.groupHash !== null && ageing.ttlNow - entry.time > TOMBSTONE_LIFETIME_MS;
  if (local && isLongGone) return { record: tombstone(entry), winner: 'group' };
  return hasOwn ? own() : null;
}
