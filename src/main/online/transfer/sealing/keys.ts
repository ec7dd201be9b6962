// X25519 keys as 32 raw bytes, their text form, and the fingerprint that people compare.
import { createHash, createPrivateKey, createPublicKey, diffieHellman, type KeyObject, randomBytes } from 'node:crypto';
import { attempt } from '../../../../shared/base/attempt';
import { DEVICE_KEY_FINGERPRINT_LABEL } from '../../../../shared/online/transfer-contract';
import { HpkeError } from './hpke-error';

const X25519_KEY_BYTES = 32;
/** The only spelling of 32 bytes: the last character has two bits to spare, and they are zero. */
export const B64URL_KEY = /^[A-Za-z0-9_-]{42}[AEIMQUYcgkosw048]$/;
/**
 * Node imports these keys as DER. For a key of fixed length the header never changes, so header
 * and raw bytes joined make a whole document.
 */
const SPKI_PREFIX = Buffer.from('302a300506032b656e032100', 'hex');
const PKCS8_PREFIX = Buffer.from('302e020100300506032b656e04220420', 'hex');
/**
 * One letter for each value of five bits; I, L, O and U are left out.
 */
const CROCKFORD = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const FIELD_PRIME = 2n ** 255n - 19n;

export const toBase64Url = (bytes: Buffer) => bytes.toString('base64url');
export const fromBase64Url = (text: string) => Buffer.from(text, 'base64url');
export const sha256Hex = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

function needKey(key: Buffer) {
  if (key.length !== X25519_KEY_BYTES) throw new HpkeError('invalid_key');
  return key;
}

function importPrivate(privateKey: Buffer): KeyObject {
  // This joined copy holds the secret as well, so it is wiped once Node has made its own key
  // object, or has failed to. The caller's buffer is untouched.
  const key = Buffer.concat([PKCS8_PREFIX, needKey(privateKey)]);
  try {
    return createPrivateKey({ key, format: 'der', type: 'pkcs8' });
  } finally {
    key.fill(0);
  }
}

export const publicKeyFromPrivate = (privateKey: Buffer): Buffer =>
  createPublicKey(importPrivate(privateKey)).export({ format: 'der', type: 'spki' }).subarray(-X25519_KEY_BYTES);

/** Any 32 random bytes are a private key. */
export function generateRawKeyPair() {
  const privateKey = randomBytes(X25519_KEY_BYTES);
  return { privateKey, publicKey: publicKeyFromPrivate(privateKey) };
}

export function x25519(privateKey: Buffer, publicKey: Buffer): Buffer {
  const key = Buffer.concat([SPKI_PREFIX, needKey(publicKey)]);
  const shared = attempt(
    () =>
      diffieHellman({
        privateKey: importPrivate(privateKey),
        publicKey: createPublicKey({ key, format: 'der', type: 'spki' }),
      }),
    () => null,
  );
  // Some points give a secret of zeros with whatever private key, so anyone could know it. They
  // end as 'invalid_key', like a key that Node refuses.
  if (!shared?.some((byte) => byte !== 0)) throw new HpkeError('invalid_key');
  return shared;
}

/** Null for all but the one spelling of a point that gives a real secret. */
export function parsePeerPublicKey(text: unknown): Buffer | null {
  if (typeof text !== 'string' || !B64URL_KEY.test(text)) return null;
  const key = fromBase64Url(text);
  // The bytes run from the lowest to the highest, so a copy is reversed to be read as a number;
  // reversing works in place, and `key` is still to be returned. Numbers from the prime upwards
  // are second spellings: the prime plus 9 means the same point as 9.
  if (BigInt(`0x${Buffer.from(key).reverse().toString('hex')}`) >= FIELD_PRIME) return null;
  // A trial exchange with a throwaway private key finds the points that give no secret.
  return attempt(
    () => x25519(randomBytes(X25519_KEY_BYTES), key) && key,
    () => null,
  );
}

/**
 * Takes the first 80 bits of the hash as 16 letters of five bits, from a shift of 75 down to 0.
 * Dashes part them into four groups of four, with none at the end.
 */
export function deviceKeyFingerprint(publicKey: Buffer): string {
  const digest = sha256Hex(Buffer.concat([Buffer.from(`${DEVICE_KEY_FINGERPRINT_LABEL}\0`), needKey(publicKey)]));
  const bits = BigInt(`0x${digest.slice(0, 20)}`);
  const letters = Array.from({ length: 16 }, (_, place) => CROCKFORD[Number((bits >> BigInt(75 - 5 * place)) & 31n)]);
  return letters.join('').replace(/(.{4})(?!$)/g, '$1-');
}
