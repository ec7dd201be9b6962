// Makes the text of a backup file.
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { canonicalJson } from '../../document/canonical-json';
import type { SyncDoc } from '../../document/sync-doc';
import { BACKUP_KDF, drawSaltAndNonce, encryptBackupPayload } from './backup-cipher';
import {
  BACKUP_FORMAT,
  BACKUP_VERSION,
  type BackupHeader,
  backupAad,
  MAX_BACKUP_BYTES,
  MAX_BACKUP_PLAINTEXT,
} from './backup-format';

type BackupFacts = Required<Pick<BackupHeader, 'createdAt' | 'appVersion' | 'summary'>>;

/**
 * Salt and nonce are drawn once here and used twice, as base64 in the header and as raw bytes in
 * the encryption, so that the file names exactly what it was encrypted with.
 */
export async function encryptBackup(header: BackupHeader, json: string, passphrase: string) {
  const drawn = drawSaltAndNonce();
  // Has to be complete before the encryption, because `backupAad` takes it with salt and nonce
  // already in place.
  const file = {
    ...header,
    kdf: { ...BACKUP_KDF, salt: drawn.salt.toString('base64') },
    cipher: { name: 'aes-256-gcm', nonce: drawn.nonce.toString('base64') } as const,
  };
  // Compression comes first, since encrypted bytes hardly shrink.
  const compressed = await promisify(gzip)(json, { level: 9 });
  const { ciphertext } = await encryptBackupPayload(compressed, passphrase, backupAad(file), drawn);
  return { ...file, ciphertext: ciphertext.toString('base64') };
}

/** Null: it would be too large to be read again. */
export async function formatBackup(data: SyncDoc, facts: BackupFacts, passphrase: string | null) {
  const { createdAt, appVersion, summary } = facts;
  const encrypted = passphrase !== null;
  const header = { format: BACKUP_FORMAT, version: BACKUP_VERSION, createdAt, appVersion, encrypted, summary } as const;
  const json = canonicalJson(data);
  // Counts UTF-8 bytes, where "é" is two, and stands before gzip and encryption so that too large
  // a document costs neither.
  if (Buffer.byteLength(json) > MAX_BACKUP_PLAINTEXT) return null;
  const text = JSON.stringify(encrypted ? await encryptBackup(header, json, passphrase) : { ...header, data }, null, 2);
  // The finished text has its own limit: base64 makes four characters of three bytes, and
  // indentation adds to a plain file.
  return Buffer.byteLength(text) > MAX_BACKUP_BYTES ? null : text;
}
