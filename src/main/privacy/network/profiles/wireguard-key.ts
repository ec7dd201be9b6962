// WireGuard's keys: 32 bytes of X25519, written in base64.
import { createPrivateKey, createPublicKey } from 'node:crypto';

export const KEY_RE = /^[A-Za-z0-9+/]{42}[AEIMQUYcgkosw048]=$/;
export const ZERO_KEY = `${'A'.repeat(43)}=`;

const KEY_BYTES = 32;
/** Node takes a private key only inside this envelope (RFC 8410). */
const X25519_PKCS8_PREFIX = Buffer.from('302e020100300506032b656e04220420', 'hex');

export function wireguardPublicKey(privateKey: string): string | null {
  const bytes = Buffer.from(privateKey, 'base64');
  if (bytes.length !== KEY_BYTES) return null;
  const key = createPrivateKey({ key: Buffer.concat([X25519_PKCS8_PREFIX, bytes]), format: 'der', type: 'pkcs8' });
  return createPublicKey(key).export({ format: 'der', type: 'spki' }).subarray(-KEY_BYTES).toString('base64');
}
