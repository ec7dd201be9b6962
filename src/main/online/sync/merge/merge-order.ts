// Decides the order of the services, or of the workspaces, as a whole.
import type { OrderRecord } from '../document/sync-doc';
import { lwwOrder, orderHash } from './last-writer';
import type { ShadowLeaf } from './shadow';

export type OrderSides = {
  remote: OrderRecord | undefined;
  entry: ShadowLeaf | null;
  localKeys: readonly string[];
  /** Of the merged document. */
  liveKeys: ReadonlySet<string>;
};

/** Answers `remote` itself when the group wins. */
export function decideOrder({ remote, entry, localKeys, liveKeys }: OrderSides, now: number): OrderRecord | undefined {
  const isLive = (key: string) => liveKeys.has(key);
  // What is not here yet keeps a place at the end.
  const ids = [...new Set([...localKeys, ...(remote?.ids ?? liveKeys)])].filter(isLive);

  if (entry?.isPending) {
    const mine = { ids, updatedAt: entry.time };
    return !remote || orderHash(remote) === entry.groupHash ? mine : lwwOrder(mine, remote);
  }
  if (remote) return entry && remote.updatedAt < entry.time ? { ids, updatedAt: entry.time } : remote;
  return localKeys.some(isLive) ? { ids, updatedAt: entry?.time || now } : undefined;
}
