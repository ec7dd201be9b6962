// The lock's secret as it is kept: an scrypt record, from which nobody can get it back.
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { isWeakPinPattern, PASSWORD_MIN_CHARS, PIN_PATTERN } from '../../../shared/privacy/lock-rules';
import type { LockMethod } from '../../../shared/privacy/lock-status';

export const LOCK_SCRYPT = Object.freeze({ N: 32_768, r: 8, p: 1 });
export const SALT_BYTES = 16;
export const HASH_BYTES = 32;

type ScryptCost = { N: number; r: number; p: number };
export type SecretRecord = ScryptCost & { method: LockMethod; algo: 'scrypt'; salt: string; hash: string };

export const STRENGTH_KEYS = {
  pin_format: 'lock.pinFormat',
  pin_weak: 'lock.pinWeak',
  password_short: 'lock.passwordShort',
  password_weak: 'lock.passwordWeak',
} as const;

/** Keyboards differ in whether they compose an accent with its letter. */
export const normalizeSecret = (secret: string) => secret.normalize('NFC');

export function checkSecretStrength(method: LockMethod, secret: string): keyof typeof STRENGTH_KEYS | null {
  const text = normalizeSecret(secret);
  if (method === 'pin') {
    if (!PIN_PATTERN.test(text)) return 'pin_format';
    return isWeakPinPattern(text) ? 'pin_weak' : null;
  }
  if ([...text].length < PASSWORD_MIN_CHARS) return 'password_short';
  return new Set(text).size === 1 ? 'password_weak' : null;
}

export const pinLengthOf = (method: LockMethod, secret: string): number | null =>
  method === 'pin' && PIN_PATTERN.test(secret) ? secret.length : null;

/** Node's own reader skips what is not base64, so the text is checked first. */
export function decodeB64(text: string | null, byteCount: number): Buffer | null {
  if (text === null || !/^[A-Za-z0-9+/]+={0,2}$/.test(text)) return null;
  const bytes = Buffer.from(text, 'base64');
  return bytes.length === byteCount ? bytes : null;
}

function derive(secret: string, salt: Buffer, { N, r, p }: ScryptCost): Promise<Buffer> {
  const maxmem = 256 * N * r + 16 * 1024 * 1024; // Node's default is just too small for our cost
  return new Promise((resolve, reject) =>
    scrypt(normalizeSecret(secret), salt, HASH_BYTES, { N, r, p, maxmem }, (error, key) =>
      error ? reject(error) : resolve(key),
    ),
  );
}

export async function createSecretRecord(method: LockMethod, secret: string): Promise<SecretRecord> {
  const salt = randomBytes(SALT_BYTES);
  const hash = await derive(secret, salt, LOCK_SCRYPT);
  return { method, algo: 'scrypt', ...LOCK_SCRYPT, salt: salt.toString('base64'), hash: hash.toString('base64') };
}

export async function verifySecret(secret: string, record: SecretRecord): Promise<boolean> {
  const salt = decodeB64(record.salt, SALT_BYTES);
  const hash = decodeB64(record.hash, HASH_BYTES);
  return salt !== null && hash !== null && timingSafeEqual(await derive(secret, salt, record), hash);
}
