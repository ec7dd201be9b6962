// Encrypts the content of a backup with a key that is derived from a passphrase, off the event loop.
import { randomBytes, scrypt } from 'node:crypto';
import { NONCE_BYTES, seal, TAG_BYTES, unseal } from '../../group/aes-gcm';
import { SyncCryptoError } from '../../group/sync-crypto-error';

/**
 * Turns a passphrase and a salt into a scrypt key, and seals or opens the backup content with it.
 * The payload carries salt, nonce and cost parameters beside the ciphertext, because decryption
 * has to derive the same key from them. The aad must be the same string both times. Refused
 * parameters and failed decryption are thrown as SyncCryptoError, whose 'kdf' code decryptBackup
 * tells apart.
 */
export type KdfParams = { readonly name: string; readonly N: number; readonly r: number; readonly p: number };
export type BackupPayload = { salt: Buffer; nonce: Buffer; ciphertext: Buffer; kdf: KdfParams };

export const BACKUP_KDF = Object.freeze({ name: 'scrypt', N: 131_072, r: 8, p: 1 } as const);
const ACCEPTED_SCRYPT_N = [32_768, 65_536, 131_072];
const BACKUP_SALT_BYTES = 16;
const MAX_SALT_BYTES = 64;
const KEY_BYTES = 32;

/** A file names its own cost, so only known ones are paid. */
export const supportedKdf = ({ name, N, r, p }: KdfParams) =>
  name === 'scrypt' && ACCEPTED_SCRYPT_N.includes(N) && r === 8 && p === 1;

export const drawSaltAndNonce = () => ({ salt: randomBytes(BACKUP_SALT_BYTES), nonce: randomBytes(NONCE_BYTES) });

export async function deriveBackupKey(passphrase: string, salt: Uint8Array, params: KdfParams): Promise<Buffer> {
  // Reading accepts salts of 16 to 64 bytes, while encryptBackupPayload insists on exactly 16.
  if (!supportedKdf(params) || salt.length < BACKUP_SALT_BYTES || salt.length > MAX_SALT_BYTES) {
    throw new SyncCryptoError('kdf', 'parameter kata sandi cadangan tidak didukung');
  }
  const { N, r, p } = params;
  // scrypt needs about 128 * N * r bytes, which is 128 MiB for N = 131072 and r = 8 and above
  // Node's default limit of 32 MiB. This allows twice the need plus 1 MiB, here 257 MiB.
  const options = { N, r, p, maxmem: 256 * N * r * p + 1_048_576 };
  // NFC gives the same key whether an accented letter was typed as one code point or as two.
  return new Promise((resolve, reject) =>
    scrypt(passphrase.normalize('NFC'), salt, KEY_BYTES, options, (error, key) =>
      error ? reject(new SyncCryptoError('kdf', 'turunan kunci cadangan gagal')) : resolve(key),
    ),
  );
}

export async function encryptBackupPayload(
  plaintext: Uint8Array,
  passphrase: string,
  aad: string,
  { salt, nonce } = drawSaltAndNonce(),
): Promise<BackupPayload> {
  if (salt.length !== BACKUP_SALT_BYTES || nonce.length !== NONCE_BYTES) {
    throw new SyncCryptoError('invalid', 'salt/nonce cadangan tidak valid');
  }
  const key = await deriveBackupKey(passphrase, salt, BACKUP_KDF);
  return { salt, nonce, ciphertext: seal(plaintext, { key, nonce, aad: Buffer.from(aad) }), kdf: { ...BACKUP_KDF } };
}

export async function decryptBackupPayload(payload: BackupPayload, passphrase: string, aad: string): Promise<Buffer> {
  const { salt, nonce, ciphertext, kdf } = payload;
  // A ciphertext shorter than the tag cannot hold one, and checking first saves the costly
  // derivation.
  if (nonce.length !== NONCE_BYTES || ciphertext.length < TAG_BYTES) {
    throw new SyncCryptoError('decrypt', 'berkas cadangan rusak');
  }
  const key = await deriveBackupKey(passphrase, salt, kdf);
  const plaintext = unseal(ciphertext, { key, nonce, aad: Buffer.from(aad) });
  if (!plaintext) throw new SyncCryptoError('decrypt', 'kata sandi salah atau berkas cadangan rusak');
  return plaintext;
}
