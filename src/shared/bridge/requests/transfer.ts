// Requests that move or copy services to another computer of the user.
import * as v from 'valibot';
import { matching } from '../../base/schema-rules';
import { DEVICE_KEY_FINGERPRINT_PATTERN, MAX_TRANSFER_SERVICES } from '../../online/transfer-contract';
import type {
  IncomingTransfer,
  OutgoingTransfer,
  TransferHistoryEntry,
  TransferPeer,
  TransferProgress,
  TransferStatus,
} from '../../online/transfer-status';
import { InstanceIdSchema } from '../../services/service';
import { noArguments, type RequestArguments, UuidSchema } from './argument-rules';

export const DeviceKeyFingerprintSchema = matching(DEVICE_KEY_FINGERPRINT_PATTERN);
/** A transfer that the vendor knows, or one that has not got so far. */
export const TransferRefSchema = v.union([UuidSchema, matching(/^tl-[0-9a-f]{16}$/)]);

export const TransferSendInputSchema = v.strictObject({
  serviceIds: v.pipe(v.array(InstanceIdSchema), v.minLength(1), v.maxLength(MAX_TRANSFER_SERVICES)),
  targetDesktopClientId: UuidSchema,
  mode: v.picklist(['move', 'copy']),
  includeNetworkSecrets: v.boolean(),
});
export const TransferImportTargetSchema = v.variant('kind', [
  v.strictObject({ kind: v.literal('new') }),
  v.strictObject({ kind: v.literal('replace'), instanceId: InstanceIdSchema }),
]);
export const TransferAcceptInputSchema = v.strictObject({
  /** By the id that each service has on the other computer. */
  targets: v.pipe(
    v.record(InstanceIdSchema, TransferImportTargetSchema),
    v.check((targets) => Object.keys(targets).length <= MAX_TRANSFER_SERVICES, 'terlalu banyak layanan'),
  ),
  confirmReplace: v.optional(v.boolean()),
});

export type TransferSendInput = v.InferOutput<typeof TransferSendInputSchema>;
export type TransferAcceptInput = v.InferOutput<typeof TransferAcceptInputSchema>;

export const transferArguments = {
  'transfer:status': noArguments,
  'transfer:peers': noArguments,
  'transfer:incoming': noArguments,
  'transfer:history': noArguments,
  /** The user has compared the fingerprint with the one on the other screen. */
  'transfer:trustPeer': v.strictTuple([UuidSchema, DeviceKeyFingerprintSchema]),
  'transfer:send': v.strictTuple([TransferSendInputSchema]),
  'transfer:accept': v.strictTuple([UuidSchema, TransferAcceptInputSchema]),
  'transfer:reject': v.strictTuple([UuidSchema]),
  'transfer:cancel': v.strictTuple([TransferRefSchema]),
} satisfies RequestArguments<'transfer'>;

export type TransferAnswers = {
  'transfer:status': TransferStatus;
  'transfer:peers': TransferPeer[];
  'transfer:incoming': IncomingTransfer[];
  'transfer:history': TransferHistoryEntry[];
  'transfer:trustPeer': TransferPeer;
  'transfer:send': OutgoingTransfer;
  'transfer:accept': IncomingTransfer;
  'transfer:reject': void;
  'transfer:cancel': void;
};

export type TransferEvents = {
  'transfer:changed': TransferStatus;
  'transfer:progress': TransferProgress;
};
