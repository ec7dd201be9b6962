// What the transfer's endpoints take and answer. A field with a fallback may be damaged; any other spoils the answer.
import * as v from 'valibot';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { TRANSFER_CHUNK_BYTES, TRANSFER_MAX_CHUNKS } from '../../../../shared/online/transfer-contract';
import {
  TRANSFER_MODES,
  TRANSFER_PLATFORMS,
  TRANSFER_REASONS,
  TRANSFER_STATES,
  type TransferMode,
} from '../../../../shared/online/transfer-status';
import { DeviceKeySchema } from '../../account/api/wire-formats';
import { Fingerprint, Hash, Id, Key, Label, listOf, text } from '../value-rules';

const Time = v.pipe(
  text(1, 64),
  v.check((time) => !Number.isNaN(Date.parse(time))),
);
const Platform = v.picklist(TRANSFER_PLATFORMS);
const PartySchema = v.object({ desktop_client_id: Id, name: Label, platform: Platform });

const PeerSchema = v.object({
  id: Id,
  name: Label,
  platform: Platform,
  app_version: text(1, 40),
  last_seen_at: Time,
  online: v.nullable(v.boolean()),
  key: v.nullable(DeviceKeySchema),
});
export const PeersSchema = v.object({ items: listOf(PeerSchema, 0, 100) });
export type Peer = v.InferOutput<typeof PeerSchema>;

const EnvelopeSchema = v.object({
  enc: Key,
  manifest: matching(/^[\w-]{23,87382}$/),
  chunk_sha256: listOf(Hash, 1, TRANSFER_MAX_CHUNKS),
});
export const TransferSchema = v.object({
  id: Id,
  direction: v.picklist(['incoming', 'outgoing']),
  status: v.picklist(TRANSFER_STATES),
  status_reason: v.fallback(v.nullable(v.picklist(TRANSFER_REASONS)), null),
  mode: v.picklist(TRANSFER_MODES),
  sender: PartySchema,
  target: PartySchema,
  target_key_fingerprint: Fingerprint,
  total_bytes: wholeNumber(17, TRANSFER_MAX_CHUNKS * TRANSFER_CHUNK_BYTES),
  chunk_count: wholeNumber(1, TRANSFER_MAX_CHUNKS),
  chunk_bytes: v.literal(TRANSFER_CHUNK_BYTES),
  uploaded_chunks: wholeNumber(0, TRANSFER_MAX_CHUNKS),
  /** Null means all; an empty list, none. */
  missing_chunks: v.nullable(listOf(wholeNumber(0, TRANSFER_MAX_CHUNKS - 1), 0, TRANSFER_MAX_CHUNKS)),
  envelope: v.nullable(EnvelopeSchema),
  created_at: Time,
  ready_at: v.nullable(Time),
  accepted_at: v.nullable(Time),
  finished_at: v.nullable(Time),
  expires_at: Time,
  import_proof: v.fallback(v.nullable(Key), null),
});
export const MAX_LISTED_TRANSFERS = 50;
export const TransfersSchema = v.object({ items: listOf(TransferSchema, 0, MAX_LISTED_TRANSFERS) });
export type Transfer = v.InferOutput<typeof TransferSchema>;

export type Creation = v.InferOutput<typeof EnvelopeSchema> & {
  target_desktop_client_id: string;
  target_key_fingerprint: string;
  mode: TransferMode;
  total_bytes: number;
  chunk_count: number;
  chunk_bytes: number;
};
export type FailureReason = 'decrypt_failed' | 'incompatible' | 'import_failed';
export type Outcome =
  | { outcome: 'accepted' }
  | { outcome: 'failed'; reason: FailureReason }
  | { outcome: 'imported'; import_proof: string };
