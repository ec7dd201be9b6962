// The secret that a group is built on, and the form in which a person carries it to the next computer.
import { randomBytes } from 'node:crypto';
import { crockfordDecode, crockfordEncode } from './crockford';
import { SyncCryptoError } from './sync-crypto-error';

export const SYNC_SECRET_BYTES = 20;
export const SYNC_CODE_PREFIX = 'HVS1';
const BODY_CHARS = 32;
const MAX_INPUT_CHARS = 200;
const SEPARATORS = /[\s\p{White_Space}_.\u2010-\u2015\u2212-]/gu;

export const generateSyncSecret = () => randomBytes(SYNC_SECRET_BYTES);

export function needSecret(secret: Uint8Array): void {
  if (secret.length !== SYNC_SECRET_BYTES) throw new SyncCryptoError('invalid', 'rahasia sinkron harus 20 byte');
}

export function formatSyncCode(secret: Uint8Array): string {
  needSecret(secret);
  return [SYNC_CODE_PREFIX, ...crockfordEncode(secret).match(/.{4}/g)!].join('-');
}

/** Forgives how people type and paste: case, separators, letters that look like digits, a missing prefix. */
export function parseSyncCode(input: unknown): Buffer | null {
  if (typeof input !== 'string' || input.length > MAX_INPUT_CHARS) return null;
  const text = input.toUpperCase().replace(SEPARATORS, '').replace(/[IL]/g, '1').replace(/O/g, '0');
  const body = text.slice(-BODY_CHARS);
  const isWhole = body.length === BODY_CHARS && (text === body || text === SYNC_CODE_PREFIX + body);
  return isWhole ? crockfordDecode(body) : null;
}
