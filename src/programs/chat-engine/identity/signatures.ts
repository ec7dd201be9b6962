// Ed25519 over texts, with keys in hex: the public one raw, the private one as PKCS #8.
import * as crypto from 'node:crypto';
import { attempt } from '../../../shared/base/attempt';

export type KeyPair = { publicKey: string; privateKey: string };

export const newId = () => crypto.randomBytes(16).toString('hex');
export const sha256 = (data: string | Uint8Array) => crypto.createHash('sha256').update(data).digest('hex');
/**
 * Hashes the bytes of the key, not its hex text; the two give different digests.
 */
export const fingerprintOf = (identityKey: string) => sha256(Buffer.from(identityKey, 'hex'));

export function newKeyPair(): KeyPair {
  const { publicKey, privateKey } = crypto.generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs8', format: 'der' },
  });
  // The SPKI form of an Ed25519 key ends with the 32 raw bytes, and the part before them is the
  // same for each key.
  return { publicKey: publicKey.subarray(-32).toString('hex'), privateKey: privateKey.toString('hex') };
}

/**
 * The algorithm is null because Ed25519 does its own hashing.
 */
export const sign = ({ privateKey }: KeyPair, text: string) =>
  crypto
    .sign(null, Buffer.from(text), { key: Buffer.from(privateKey, 'hex'), type: 'pkcs8', format: 'der' })
    .toString('hex');

export function isSigned(publicKey: string, text: string, signature: string) {
  // A JWK takes the raw public key as it is, so the SPKI header need not be put back.
  const key = { kty: 'OKP', crv: 'Ed25519', x: Buffer.from(publicKey, 'hex').toString('base64url') };
  // A malformed key makes `verify` throw, which counts as not signed.
  return attempt(
    () => crypto.verify(null, Buffer.from(text), { key, format: 'jwk' }, Buffer.from(signature, 'hex')),
    () => false,
  );
}
