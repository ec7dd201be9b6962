// The key of the engine's database. A key that cannot be opened now is never replaced: the history would be lost.
import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { errName } from '../../../../shared/base/error-name';
import { Sha256Hex } from '../../../../shared/chat/chat-forms';
import type { Logger } from '../../../base/logging/log';
import { DB_FILE, errorCodeOf, type Keyring, keyringWorks, readIfThere, writeSealed } from './chat-folder';

const DB_KEY_BYTES = 32;
/**
 * The 32 bytes are written as 64 hex digits, the length of a SHA-256 in hex, so that schema fits
 * the key too.
 */
const KeyFileSchema = v.object({ v: v.literal(1), key: Sha256Hex });

/**
 * Only 'ok' carries a key. `created` is true just for a key made in this very call.
 */
export type DbKey =
  | { readonly kind: 'ok'; readonly key: Buffer; readonly created: boolean }
  | { readonly kind: 'no_keyring' | 'key_unavailable' | 'key_corrupt' | 'key_missing' };

/**
 * Makes a new key only when there is neither a key file nor a database, and the keyring works.
 * Every other case ends in a kind that leaves the files as they are.
 */
export function loadDbKey(folder: string, secrets: Keyring, log: Logger): DbKey {
  const path = join(folder, 'db-key.bin');
  const hasKeyring = keyringWorks(secrets);
  let sealed: Buffer | null;
  try {
    sealed = readIfThere(path);
  } catch (error) {
    log.warn('berkas kunci HV Chat tidak terbaca', { err: errorCodeOf(error) });
    // A file that exists but cannot be read must not pass for a missing one, or a new key would be
    // made over it.
    return { kind: 'key_unavailable' };
  }
  // Without a keyring an existing key is merely out of reach; 'no_keyring' is kept for the case
  // where no key file exists.
  if (sealed) return hasKeyring ? openKey(sealed, secrets, log) : { kind: 'key_unavailable' };
  if (!hasKeyring) return { kind: 'no_keyring' };
  // A new key could not open the database that is already there.
  if (existsSync(join(folder, DB_FILE))) {
    log.warn('database HV Chat ada tanpa kunci; kunci baru tidak dibuat');
    return { kind: 'key_missing' };
  }
  return makeKey(path, secrets, log);
}

function openKey(sealed: Buffer, secrets: Keyring, log: Logger): DbKey {
  let text: string;
  try {
    text = secrets.decrypt(sealed);
  } catch (error) {
    log.warn('kunci HV Chat tidak bisa didekripsi; dicoba lagi nanti', { err: errName(error) });
    return { kind: 'key_unavailable' };
  }
  // The keyring has opened the file by now, so a failure from here on lies in the content, and
  // trying again would not help.
  try {
    const { key } = v.parse(KeyFileSchema, JSON.parse(text));
    return { kind: 'ok', key: Buffer.from(key, 'hex'), created: false };
  } catch {
    log.warn('berkas kunci HV Chat rusak; tidak ditimpa');
    return { kind: 'key_corrupt' };
  }
}

function makeKey(path: string, secrets: Keyring, log: Logger): DbKey {
  const key = randomBytes(DB_KEY_BYTES);
  try {
    const record = { v: 1, key: key.toString('hex') };
    // Seals and opens the record once before anything is written, so that no database is begun
    // with a key that could not be read back.
    const proof = secrets.decrypt(secrets.encrypt(JSON.stringify(record)));
    if (proof !== JSON.stringify(record)) throw new Error('the keyring cannot open what it has sealed');
    writeSealed(path, record, secrets);
  } catch (error) {
    // The key is not handed out on this path, so its bytes are overwritten.
    key.fill(0);
    log.warn('kunci HV Chat tidak bisa dibuat', { err: errorCodeOf(error) });
    return { kind: 'key_unavailable' };
  }
  log.info('kunci database HV Chat dibuat');
  return { kind: 'ok', key, created: true };
}
