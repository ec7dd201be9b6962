// What each computer derives from the group's secret. The hub learns the id and the `authKey`, never the `encKey`.
import { createHash, hkdfSync } from 'node:crypto';
import { crockfordEncode } from './crockford';
import { needSecret } from './sync-code';

export type SyncKeys = { readonly groupId: string; readonly authKey: Buffer; readonly encKey: Buffer };

/** Public, and part of the format: with another one no existing code finds its group. */
export const HKDF_SALT = 'mervantolik-pq-zr9x2';

export const hkdf = (ikm: Uint8Array, info: string, length: number) =>
  Buffer.from(hkdfSync('sha256', ikm, HKDF_SALT, info, length));

export function deriveSyncKeys(secret: Uint8Array): SyncKeys {
  needSecret(secret);
  return {
    groupId: hkdf(secret, 'group', 16).toString('hex'),
    authKey: hkdf(secret, 'auth', 32),
    encKey: hkdf(secret, 'enc', 32),
  };
}

/** Stands for the group on the screen and in the log. */
export function groupFingerprint(groupId: string): string {
  const text = crockfordEncode(createHash('sha256').update(groupId).digest());
  return `${text.slice(0, 3)}-${text.slice(3, 6)}`;
}

export const syncAuthorization = ({ authKey }: Pick<SyncKeys, 'authKey'>) => `Bearer ${authKey.toString('base64url')}`;
