// A document as the hub keeps it: compressed, then encrypted and bound to its group.
import { randomBytes } from 'node:crypto';
import { gunzipSync, gzipSync } from 'node:zlib';
import { NONCE_BYTES, seal, TAG_BYTES, unseal } from './aes-gcm';
import { SyncCryptoError } from './sync-crypto-error';
import type { SyncKeys } from './sync-keys';

export type SyncPayload = { readonly ciphertext: Buffer; readonly nonce: Buffer };

export const MAX_SYNC_CIPHERTEXT = 262_144;
export const MAX_SYNC_PLAINTEXT = 16_777_216;

export const syncAad = (groupId: string) => Buffer.from(`hv-sync-v1${groupId}`);
const compress = (json: string) => gzipSync(json, { level: 9 });

/** What its ciphertext would weigh. */
export const sealedSize = (json: string) => compress(json).length + TAG_BYTES;

export function sealSyncBytes(plain: Uint8Array, { encKey, groupId }: SyncKeys, nonce: Uint8Array): Buffer {
  if (nonce.length !== NONCE_BYTES) throw new SyncCryptoError('invalid', 'nonce harus 12 byte');
  return seal(plain, { key: encKey, nonce, aad: syncAad(groupId) });
}

export function encryptSyncPayload(json: string, keys: SyncKeys): SyncPayload {
  const nonce = randomBytes(NONCE_BYTES);
  const ciphertext = sealSyncBytes(compress(json), keys, nonce);
  if (ciphertext.length > MAX_SYNC_CIPHERTEXT) {
    throw new SyncCryptoError('too_large', `data sinkron ${Math.ceil(ciphertext.length / 1_024)} KiB melebihi 256 KiB`);
  }
  return { ciphertext, nonce };
}

export function decryptSyncPayload(ciphertext: Uint8Array, nonce: Uint8Array, { encKey, groupId }: SyncKeys): string {
  if (nonce.length !== NONCE_BYTES || ciphertext.length < TAG_BYTES) {
    throw new SyncCryptoError('decrypt', 'data sinkron rusak');
  }
  const compressed = unseal(ciphertext, { key: encKey, nonce, aad: syncAad(groupId) });
  if (!compressed) throw new SyncCryptoError('decrypt', 'data sinkron tidak bisa dibuka dengan kunci ini');
  try {
    return gunzipSync(compressed, { maxOutputLength: MAX_SYNC_PLAINTEXT }).toString();
  } catch {
    throw new SyncCryptoError('decrypt', 'data sinkron rusak atau terlalu besar setelah dekompresi');
  }
}
