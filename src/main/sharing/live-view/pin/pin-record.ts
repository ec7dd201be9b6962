// A PIN as it is kept: an scrypt record, from which nobody can read it.
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import * as v from 'valibot';
import { DateTimeSchema } from '../../../../shared/base/date-time';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';

export const LIVE_VIEW_PIN_SCRYPT = Object.freeze({ N: 32_768, r: 8, p: 1, keyBytes: 32, saltBytes: 16 });
const MAX_MEMORY_BYTES = 96 * 1_024 * 1_024;
const MIN_SALT_BYTES = 8;
const MIN_HASH_BYTES = 16;

const base64 = (maxChars: number) => v.pipe(matching(/^[A-Za-z0-9+/]+={0,2}$/), v.maxLength(maxChars));
export const PinRecordSchema = v.strictObject({
  salt: base64(64),
  hash: base64(128),
  N: wholeNumber(2 ** 14, 2 ** 20),
  r: wholeNumber(1, 32),
  p: wholeNumber(1, 16),
  setAt: DateTimeSchema,
});
export type PinRecord = v.InferOutput<typeof PinRecordSchema>;
export type PinScryptParams = Pick<PinRecord, 'N' | 'r' | 'p'>;

const derive = (pin: string, salt: Buffer, bytes: number, { N, r, p }: PinScryptParams) =>
  new Promise<Buffer>((resolve, reject) => {
    scrypt(pin, salt, bytes, { N, r, p, maxmem: MAX_MEMORY_BYTES }, (error, key) =>
      error ? reject(error) : resolve(key),
    );
  });

export async function hashPin(
  pin: string,
  now: () => number,
  { N, r, p }: PinScryptParams = LIVE_VIEW_PIN_SCRYPT,
): Promise<PinRecord> {
  const salt = randomBytes(LIVE_VIEW_PIN_SCRYPT.saltBytes);
  const hash = await derive(pin, salt, LIVE_VIEW_PIN_SCRYPT.keyBytes, { N, r, p });
  return {
    salt: salt.toString('base64'),
    hash: hash.toString('base64'),
    N,
    r,
    p,
    setAt: new Date(now()).toISOString(),
  };
}

/** With the record's own cost. A record that cannot be checked matches nothing. */
export async function verifyPinRecord(pin: string, record: PinRecord): Promise<boolean> {
  const salt = Buffer.from(record.salt, 'base64');
  const hash = Buffer.from(record.hash, 'base64');
  if (salt.length < MIN_SALT_BYTES || hash.length < MIN_HASH_BYTES) return false;
  const derived = await derive(pin, salt, hash.length, record).catch(() => null);
  return derived !== null && timingSafeEqual(derived, hash);
}
