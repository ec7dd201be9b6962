// The cipher of sync and backup: AES-256-GCM, with the tag after the ciphertext.
import { createCipheriv, createDecipheriv } from 'node:crypto';

export const NONCE_BYTES = 12;
export const TAG_BYTES = 16;

export type Seal = { key: Uint8Array; nonce: Uint8Array; aad: Uint8Array };

export function seal(plain: Uint8Array, { key, nonce, aad }: Seal): Buffer {
  const cipher = createCipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES }).setAAD(aad);
  return Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()]);
}

/** Null when the key is another one, or anything was changed. */
export function unseal(sealed: Uint8Array, { key, nonce, aad }: Seal): Buffer | null {
  try {
    const cipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES }).setAAD(aad);
    cipher.setAuthTag(sealed.subarray(-TAG_BYTES));
    return Buffer.concat([cipher.update(sealed.subarray(0, -TAG_BYTES)), cipher.final()]);
  } catch {
    return null;
  }
}
