// Who wins when both sides have changed the same thing. On a full tie it is `a`, which is always this computer.
import { hashOf } from '../document/canonical-json';
import { type EntityRecord, type OrderRecord, versionOf } from '../document/sync-doc';
import type { ShadowEntry } from './shadow';

export type Leaf = { readonly value: unknown; readonly time: number };

export const recordHash = (record: EntityRecord) => hashOf(record);
export const leafHash = ({ value, time }: Leaf) => hashOf({ v: value, t: time });
export const orderHash = (record: OrderRecord) => hashOf(record);

/** `lead` is how far the first is ahead. Without one the contents decide, in the same way on every computer. */
const isFirst = (lead: number, first: unknown, second: unknown) =>
  lead === 0 ? hashOf(first) >= hashOf(second) : lead > 0;

export function lww(a: EntityRecord, b: EntityRecord): EntityRecord {
  const deletionLead = Number(a.deletedAt !== undefined) - Number(b.deletedAt !== undefined);
  return isFirst(versionOf(a) - versionOf(b) || deletionLead, a.data, b.data) ? a : b;
}

export const lwwLeaf = (a: Leaf, b: Leaf) => (isFirst(a.time - b.time, a.value, b.value) ? a : b);

export const lwwOrder = (a: OrderRecord, b: OrderRecord) => (isFirst(a.updatedAt - b.updatedAt, a.ids, b.ids) ? a : b);

export const needsApply = (entry: Pick<ShadowEntry, 'groupHash' | 'isUnapplied'> | null | undefined, hash: string) =>
  !entry || entry.groupHash !== hash || entry.isUnapplied === true;
