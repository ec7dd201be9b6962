// Brings the services or the workspaces into the group's order.
import { errorCode } from '../document/apply-error';
import { isLive, type OrderKind, recordOf } from '../document/sync-doc';
import type { OrderOp } from '../merge/merge-docs';
import type { Outcome, Pass } from './pass';

export function applyOrder(pass: Pass, { kind, record, hash }: OrderOp): Outcome {
  const { adapter, translator, expected } = pass;
  const current = adapter.snapshot()[kind].map(({ localId }) => localId);
  if (expected.isReordered(kind, current)) return 'left_to_user';
  const wanted = record.ids.flatMap((key) => translator.keyToLocal(kind, key) ?? []);
  const full = [...new Set([...wanted.filter((id) => current.includes(id)), ...current])];
  let outcome: Outcome = 'nothing_to_do';
  try {
    if (full.some((id, place) => id !== current[place])) {
      adapter.reorder(kind, full);
      expected.wroteOrder(kind, full);
      outcome = 'updated';
    }
  } catch (error) {
    outcome = 'failed';
    pass.log.warn('urutan dari sinkron gagal diterapkan', { kind, error: errorCode(error) });
  }
  // The rebase that follows takes its hash.
  pass.state.order[kind] = {
    localHash: null,
    time: record.updatedAt,
    isPending: false,
    groupHash: hash,
    writtenInRun: pass.session,
  };
  return outcome;
}

/**
 * Entities that the group's order does not name would stand differently on each computer, so this one sends its order.
 * Its time is the least that will do: any order that a person has made since wins. Answers whether there is one to send.
 */
export function completeOrder(pass: Pass, kind: OrderKind): boolean {
  const [entry, record] = [pass.state.order[kind], pass.doc.order?.[kind]];
  if (!entry || !record || entry.isPending || entry.groupHash === null) return false;
  const named = new Set(record.ids);
  const keys = [...pass.translator.localToKey(kind).values()];
  if (!keys.some((key) => !named.has(key) && isLive(recordOf(pass.doc, kind, key)))) return false;
  Object.assign(entry, { isPending: true, time: record.updatedAt + 1 });
  return true;
}
