// HPKE (RFC 9180) in base mode with DHKEM(X25519, HKDF-SHA256), HKDF-SHA256 and AES-256-GCM. Libraries count the
// messages themselves; here the caller names each one's number, so any chunk can be opened by itself.
import { createCipheriv, createDecipheriv, createHmac } from 'node:crypto';
import { HpkeError } from './hpke-error';
import { generateRawKeyPair, publicKeyFromPrivate, x25519 } from './keys';

export type HpkeContext = ReturnType<typeof keySchedule>;

export const AEAD_TAG_BYTES = 16;
const NONCE_BYTES = 12;
const HASH_BYTES = 32;
const MAX_SEQ = 2 ** 32 - 1;
const EMPTY = Buffer.alloc(0);
const VERSION = Buffer.from('HPKE-v1');

/**
 * Writes a number as big-endian bytes of a fixed width, so 0x20 in two bytes becomes 00 20. A
 * value too large for the width throws.
 */
function i2osp(value: number, width: number) {
  const bytes = Buffer.alloc(width);
  bytes.writeUIntBE(value, 0, width);
  return bytes;
}

/**
 * The suite's ids go into each labeled hash, so keys derived for another suite would come out
 * different. Both sides must build these bytes alike.
 */
const SUITE_KEM = Buffer.concat([Buffer.from('KEM'), i2osp(0x20, 2)]);
const SUITE_HPKE = Buffer.concat([Buffer.from('HPKE'), i2osp(0x20, 2), i2osp(1, 2), i2osp(2, 2)]);

function hmac(key: Buffer, ...parts: Array<Buffer | string>) {
  const mac = createHmac('sha256', key);
  for (const part of parts) mac.update(part);
  return mac.digest();
}

function wipe(...secrets: Buffer[]) {
  for (const secret of secrets) secret.fill(0);
}

/**
 * An empty salt stands for 32 zero bytes, as HKDF has it.
 */
const labeledExtract = (suite: Buffer, salt: Buffer, label: string, ikm: Buffer) =>
  hmac(salt.length > 0 ? salt : Buffer.alloc(HASH_BYTES), VERSION, suite, label, ikm);

/**
 * Stretches one secret to the wanted length, in blocks of 32 bytes that each hash the block
 * before. For 70 bytes there are three rounds, and the last gives only 6. The length itself is
 * hashed too, so a short output is not the start of a longer one. The upper limit keeps the round
 * number, which starts at 1, within its single byte.
 */
function labeledExpand(suite: Buffer, prk: Buffer, label: string, info: Buffer, length: number) {
  if (!Number.isInteger(length) || length < 1 || length > 255 * HASH_BYTES) throw new HpkeError('seq');
  const result = Buffer.alloc(length);
  let block = EMPTY;
  for (let round = 0; round * HASH_BYTES < length; round++) {
    const next = hmac(prk, block, i2osp(length, 2), VERSION, suite, label, info, i2osp(round + 1, 1));
    next.copy(result, round * HASH_BYTES);
    // Only now may the old block go, for the new one was hashed from it.
    wipe(block);
    block = next;
  }
  wipe(block);
  return result;
}

/**
 * Derives the keys that both sides share. They agree only when the secret, both public keys and
 * the info are the same to the byte. It takes over `dh` and overwrites it, so the caller must not
 * use that buffer again.
 */
function keySchedule(dh: Buffer, kemContext: Buffer, info: Buffer) {
  const prk = labeledExtract(SUITE_KEM, EMPTY, 'eae_prk', dh);
  const shared = labeledExpand(SUITE_KEM, prk, 'shared_secret', kemContext, HASH_BYTES);
  const secret = labeledExtract(SUITE_HPKE, shared, 'secret', EMPTY);
  const context = Buffer.concat([
    i2osp(0, 1),
    labeledExtract(SUITE_HPKE, EMPTY, 'psk_id_hash', EMPTY),
    labeledExtract(SUITE_HPKE, EMPTY, 'info_hash', info),
  ]);
  const key = labeledExpand(SUITE_HPKE, secret, 'key', context, 32);
  const baseNonce = labeledExpand(SUITE_HPKE, secret, 'base_nonce', context, NONCE_BYTES);
  const exporterSecret = labeledExpand(SUITE_HPKE, secret, 'exp', context, HASH_BYTES);
  wipe(dh, prk, shared, secret);
  let isDestroyed = false;

  /** A key of zeros would work as well as any, and everybody knows it. */
  function needSecrets(code: HpkeError['code']) {
    if (isDestroyed) throw new HpkeError(code);
  }

  // Mixes the message's number into a copy of the base nonce, which must itself stay unchanged for
  // the next message. The number touches only the last four bytes, hence the upper limit.
  function nonceOf(seq: number) {
    if (!Number.isInteger(seq) || seq < 0 || seq > MAX_SEQ) throw new HpkeError('seq');
    const nonce = Buffer.from(baseNonce);
    // XOR gives a signed number in JavaScript, and writeUInt32BE refuses negative ones. Thus
    // 0x80000000 with number 1 gives -2147483647, which the shift turns into 2147483649.
    nonce.writeUInt32BE((nonce.readUInt32BE(NONCE_BYTES - 4) ^ seq) >>> 0, NONCE_BYTES - 4);
    return nonce;
  }

  return Object.freeze({
    /** Never seal two texts under one number. */
    seal(seq: number, aad: Buffer, plaintext: Uint8Array): Buffer {
      needSecrets('destroyed');
      const cipher = createCipheriv('aes-256-gcm', key, nonceOf(seq)).setAAD(aad);
      return Buffer.concat([cipher.update(plaintext), cipher.final(), cipher.getAuthTag()]);
    },
    open(seq: number, aad: Buffer, ciphertext: Uint8Array): Buffer {
      // A destroyed context reports the same code as a message that does not open, where sealing
      // and exporting say 'destroyed'.
      needSecrets('open_failed');
      const decipher = createDecipheriv('aes-256-gcm', key, nonceOf(seq), { authTagLength: AEAD_TAG_BYTES });
      try {
        // The tag is the last 16 bytes. A shorter input yields a shorter tag, which setAuthTag
        // refuses, and that too ends as 'open_failed'.
        decipher.setAAD(aad).setAuthTag(ciphertext.subarray(-AEAD_TAG_BYTES));
        const plaintext = decipher.update(ciphertext.subarray(0, -AEAD_TAG_BYTES));
        // Here the tag is checked. Until this call has passed, the plaintext is unproven and must
        // not leave the method.
        decipher.final();
        return plaintext;
      } catch {
        throw new HpkeError('open_failed');
      }
    },
    export(exporterContext: Buffer, length: number): Buffer {
      needSecrets('destroyed');
      return labeledExpand(SUITE_HPKE, exporterSecret, 'sec', exporterContext, length);
    },
    destroy() {
      isDestroyed = true;
      wipe(key, baseNonce, exporterSecret);
    },
  });
}

export function setupBaseSender(recipientPublicKey: Buffer, info: Buffer) {
  // A new key pair for each context: `enc`, its public half, must reach the receiver, who cannot
  // derive the keys without it.
  const { privateKey, publicKey: enc } = generateRawKeyPair();
  try {
    const dh = x25519(privateKey, recipientPublicKey);
    return { enc, context: keySchedule(dh, Buffer.concat([enc, recipientPublicKey]), info) };
  } finally {
    wipe(privateKey);
  }
}

/**
 * Joins the public keys in the sender's order, or the keys would differ. The private key stays the
 * caller's and is not wiped.
 */
export const setupBaseReceiver = (enc: Buffer, privateKey: Buffer, info: Buffer): HpkeContext =>
  keySchedule(x25519(privateKey, enc), Buffer.concat([enc, publicKeyFromPrivate(privateKey)]), info);
