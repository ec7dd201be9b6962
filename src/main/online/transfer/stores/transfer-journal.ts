// Finished transfers, and the outgoing ones that are still open. It holds no secret.
import { join } from 'node:path';
import * as v from 'valibot';
import { isRecord } from '../../../../shared/base/identifiers';
import { matching } from '../../../../shared/base/schema-rules';
import { MAX_TRANSFER_SERVICES, TRANSFER_ERROR_CODES } from '../../../../shared/online/transfer-contract';
import {
  KNOWN_WARNINGS,
  TRANSFER_MODES,
  TRANSFER_PHASES,
  TRANSFER_REASONS,
  TRANSFER_STATES,
  type TransferHistoryEntry,
} from '../../../../shared/online/transfer-status';
import type { Logger } from '../../../base/logging/log';
import { ByteCount, Fingerprint, Hash, Id, Key, keepValid, LOCAL_ID_PATTERN, listOf, text } from '../value-rules';
import { openStore } from './open-store';

const HISTORY_FILE = 'history.json';
const MAX_HISTORY = 100;
export const MAX_OPEN_OUTGOING = 50;

const Time = text(0, 64);
const Mode = v.picklist(TRANSFER_MODES);
const State = v.picklist(TRANSFER_STATES);
/**
 * A missing reason reads as null, so later code meets one empty value and not two.
 */
const Reason = v.nullish(v.picklist(TRANSFER_REASONS), null);
const ErrorCode = v.picklist(TRANSFER_ERROR_CODES);

const HistoryEntrySchema = v.object({
  id: text(1, 64),
  direction: v.picklist(['incoming', 'outgoing']),
  mode: Mode,
  status: State,
  peerName: text(0, 200),
  serviceNames: listOf(text(0, 512), 0, MAX_TRANSFER_SERVICES),
  totalBytes: ByteCount,
  createdAt: Time,
  finishedAt: v.nullable(Time),
  reason: Reason,
  error: v.nullish(ErrorCode),
  sourceKept: v.nullish(v.boolean()),
});
const OutgoingServiceSchema = v.object({
  sourceId: text(1, 64),
  type: text(1, 64),
  name: text(0, 512),
  bytes: ByteCount,
  warnings: listOf(v.picklist(KNOWN_WARNINGS), 0, 4),
  wasAwake: v.boolean(),
});
/**
 * `id` and `status` may be null, so the journal finds, replaces and removes records by `localId`,
 * which is always there.
 */
const OutgoingRecordSchema = v.object({
  localId: matching(LOCAL_ID_PATTERN),
  id: v.nullable(Id),
  idempotencyKey: Id,
  to: v.object({ desktopClientId: Id, name: text(0, 200) }),
  targetFingerprint: Fingerprint,
  targetPublicKey: Key,
  mode: Mode,
  services: listOf(OutgoingServiceSchema, 1, MAX_TRANSFER_SERVICES),
  status: v.nullable(State),
  phase: v.picklist(TRANSFER_PHASES),
  totalBytes: ByteCount,
  createdAt: Time,
  expiresAt: v.nullable(Time),
  error: v.nullable(v.object({ code: ErrorCode, message: text(0, 500) })),
  /** "pending": the proof was right, and the source is being deleted. */
  cleanup: v.nullish(v.picklist(['pending', 'done']), null),
  reason: Reason,
  importProofSha256: v.nullish(Hash, null),
});
const HistoryFileSchema = v.object({
  v: v.optional(v.literal(1), 1),
  entries: v.optional(listOf(HistoryEntrySchema, 0, MAX_HISTORY), []),
  outgoing: v.optional(listOf(OutgoingRecordSchema, 0, MAX_OPEN_OUTGOING), []),
});
type HistoryFile = v.InferOutput<typeof HistoryFileSchema>;
export type OutgoingRecord = v.InferOutput<typeof OutgoingRecordSchema>;
export type TransferJournal = ReturnType<typeof createTransferJournal>;

/**
 * Rescues what it can from a file that does not fit the schema: each record is judged by itself,
 * so one broken entry does not cost the others. The lists are cut to their limits, which the
 * schema also sets. Anything but an object gives null, as there is nothing to rescue.
 */
const repair = (raw: unknown) =>
  isRecord(raw)
    ? {
        entries: keepValid(HistoryEntrySchema, raw['entries']).slice(0, MAX_HISTORY),
        outgoing: keepValid(OutgoingRecordSchema, raw['outgoing']).slice(0, MAX_OPEN_OUTGOING),
      }
    : null;

export function createTransferJournal({ folder, log }: { folder: string; log: Logger }) {
  const rules = { path: join(folder, HISTORY_FILE), schema: HistoryFileSchema, repair };
  const { store, clear } = openStore<HistoryFile>(rules, { v: 1, entries: [], outgoing: [] }, log);
  // Lays the given lists over the current state, so a change to the history leaves the outgoing
  // records as they are, and the other way round.
  const change = (changes: Partial<HistoryFile>) => store.set({ ...store.get(), ...changes });
  // Builds a new list and leaves the stored one alone. With an unknown id it holds every record,
  // so removing one that is not there does no harm.
  const outgoingBut = (localId: string) => store.get().outgoing.filter((record) => record.localId !== localId);

  return Object.freeze({
    /** The newest first. */
    history: (): TransferHistoryEntry[] => structuredClone(store.get().entries),
    addHistory(entry: TransferHistoryEntry) {
      // An earlier entry gives way only when both id and direction match. Adding a transfer again
      // thus updates it, while the same id may stand once as incoming and once as outgoing.
      const others = store
        .get()
        .entries.filter(({ id, direction }) => id !== entry.id || direction !== entry.direction);
      // The new entry goes first and the cut comes last, so with 100 others in the list the final
      // one, added longest ago, falls out.
      change({ entries: [entry, ...others].slice(0, MAX_HISTORY) });
    },
    // Callers get copies here, as from `history` and `getOutgoing`. Changing one does nothing to
    // the journal until it is given back through `putOutgoing`.
    outgoing: () => structuredClone(store.get().outgoing),
    getOutgoing: (localId: string) =>
      structuredClone(store.get().outgoing.find((record) => record.localId === localId)),
    // Replaces the whole record with the same `localId`, or adds it, and moves it to the end.
    // Fields left out are not merged from the old one, so pass a full record. The list is not cut
    // here as the history is: the caller has to keep to MAX_OPEN_OUTGOING.
    putOutgoing: (record: OutgoingRecord) => change({ outgoing: [...outgoingBut(record.localId), record] }),
    removeOutgoing: (localId: string) => change({ outgoing: outgoingBut(localId) }),
    clear,
    flush: () => store.flush(),
  });
}
