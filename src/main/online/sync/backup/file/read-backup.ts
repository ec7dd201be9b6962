// The door for backup files, which anybody may have written.
import { readFile, stat } from 'node:fs/promises';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import * as v from 'valibot';
import { attempt } from '../../../../../shared/base/attempt';
import type { Logger } from '../../../../base/logging/log';
import { errorCode } from '../../document/apply-error';
import { parseSyncDoc, parseSyncDocValue } from '../../document/parse-doc';
import type { SyncDoc } from '../../document/sync-doc';
import type { SyncTextKey } from '../../sync-texts';
import { decryptBackupPayload, supportedKdf } from './backup-cipher';
import {
  BACKUP_VERSION,
  type BackupHeader,
  backupAad,
  type EncryptedBackup,
  EncryptedSchema,
  HeaderSchema,
  MAX_BACKUP_BYTES,
  MAX_BACKUP_PLAINTEXT,
} from './backup-format';

/** `data` is missing while an encrypted file is still locked. */
export type BackupFile = { readonly header: BackupHeader; readonly encrypted?: EncryptedBackup; data?: SyncDoc };
type Refusal = { ok: false; problem: SyncTextKey };
type ReadResult = { ok: true; file: BackupFile } | Refusal;

const refuse = (problem: SyncTextKey): Refusal => ({ ok: false, problem });

/**
 * Checks in layers, header first, because the version and the encrypted flag decide how the rest
 * is read. Text that is not JSON becomes null, fails the header schema and is refused as corrupt.
 */
function parseBackup(text: string): ReadResult {
  const raw = attempt(
    () => JSON.parse(text),
    () => null,
  );
  const checked = v.safeParse(HeaderSchema, raw);
  if (!checked.success) return refuse('backup.err.corrupt');
  const header = checked.output;
  // Comes before the other members are checked, so a version 2 file with a different layout is
  // reported as newer, not as corrupt.
  if (header.version > BACKUP_VERSION) return refuse('backup.err.newer');

  if (header.encrypted) {
    const encrypted = v.safeParse(EncryptedSchema, raw);
    if (!encrypted.success) return refuse('backup.err.corrupt');
    if (!supportedKdf(encrypted.output.kdf)) return refuse('backup.err.kdfUnsupported');
    return { ok: true, file: { header, encrypted: encrypted.output } };
  }
  // Taken from raw, since the header schema does not list data and its output therefore lacks it.
  const parsed = parseSyncDocValue(raw.data);
  if (parsed.ok) return { ok: true, file: { header, data: parsed.doc } };
  return refuse(parsed.reason === 'newer' ? 'backup.err.newer' : 'backup.err.corrupt');
}

/**
 * A file over 2 MiB is turned away by its size before it is read into memory. Errors of stat and
 * readFile end as a refusal, not as a rejection.
 */
export async function readBackup(path: string, log: Logger): Promise<ReadResult> {
  try {
    const found = await stat(path);
    if (!found.isFile()) return refuse('backup.err.unreadable'); // a device or pipe has no size, and may have no end
    if (found.size > MAX_BACKUP_BYTES) return refuse('backup.err.tooLarge');
    return parseBackup(await readFile(path, 'utf8'));
  } catch (error) {
    log.warn('berkas cadangan tidak terbaca', { error: errorCode(error) });
    return refuse('backup.err.unreadable');
  }
}

/**
 * Goes from base64 to bytes, then through decryption, gunzip and parsing. The aad is computed from
 * the file's other members, so a changed createdAt or count makes decryption fail even with the
 * right passphrase.
 */
export async function decryptBackup(
  file: EncryptedBackup,
  passphrase: string,
): Promise<{ ok: true; doc: SyncDoc } | Refusal> {
  const bytes = (text: string) => Buffer.from(text, 'base64');
  const { kdf, cipher, ciphertext } = file;
  try {
    const payload = { salt: bytes(kdf.salt), nonce: bytes(cipher.nonce), ciphertext: bytes(ciphertext), kdf };
    const compressed = await decryptBackupPayload(payload, passphrase, backupAad(file));
    // A small compressed content can grow enormously, so gunzip fails once its output passes
    // 33,554,432 bytes (32 MiB).
    const json = await promisify(gunzip)(compressed, { maxOutputLength: MAX_BACKUP_PLAINTEXT });
    const parsed = parseSyncDoc(json.toString());
    return parsed.ok ? parsed : refuse('backup.err.wrongPassphrase');
  } catch (error) {
    // Only the 'kdf' code keeps its own message; failed decryption and gunzip share the answer
    // that a failed parse gets above.
    return refuse(errorCode(error) === 'kdf' ? 'backup.err.kdfUnsupported' : 'backup.err.wrongPassphrase');
  }
}
