// What a backup file looks like: a header, and a sync document that is plain or encrypted.
import * as v from 'valibot';
import { wholeNumber } from '../../../../../shared/base/schema-rules';
import { canonicalJson } from '../../document/canonical-json';

export const BACKUP_FORMAT = 'halvana-backup';
export const BACKUP_VERSION = 1;
export const BACKUP_EXTENSION = 'hvbackup';
export const MAX_BACKUP_BYTES = 2_097_152;
export const MAX_BACKUP_PLAINTEXT = 33_554_432;

const Count = wholeNumber(0, 100_000);
const Integer = v.pipe(v.number(), v.integer());
const ShortText = v.pipe(v.string(), v.maxLength(64));
const Base64 = v.pipe(v.string(), v.maxLength(4_194_304), v.regex(/^[A-Za-z0-9+/]*={0,2}$/));

const SummarySchema = v.object({
  services: Count,
  workspaces: Count,
  networkProfiles: Count,
  includesNetworkSecrets: v.boolean(),
});

export const HeaderSchema = v.object({
  format: v.literal(BACKUP_FORMAT),
  version: v.pipe(Integer, v.minValue(1)),
  createdAt: ShortText,
  appVersion: ShortText,
  encrypted: v.boolean(),
  summary: v.optional(SummarySchema),
});

export const EncryptedSchema = v.object({
  ...HeaderSchema.entries,
  summary: SummarySchema,
  kdf: v.object({ name: v.literal('scrypt'), N: Integer, r: Integer, p: Integer, salt: Base64 }),
  cipher: v.object({ name: v.literal('aes-256-gcm'), nonce: Base64 }),
  ciphertext: Base64,
});

export type BackupHeader = v.InferOutput<typeof HeaderSchema>;
export type EncryptedBackup = v.InferOutput<typeof EncryptedSchema>;

/** Binds all other members to the ciphertext: a file whose header was edited opens no more. */
export const backupAad = (file: BackupHeader & Pick<EncryptedBackup, 'kdf' | 'cipher'>) =>
  `hv-backup-v1${canonicalJson({ ...file, ciphertext: undefined })}`;
