// The messages in which a browser speaks with its relay: those of STUN (RFC 8489) that TURN (RFC 8656) is made of.
import { createHmac, timingSafeEqual } from 'node:crypto';

export const METHOD = { allocate: 3, refresh: 4, send: 6, data: 7, permit: 8, bindChannel: 9 } as const;
/** Added to the method. */
export const KIND = { request: 0x000, indication: 0x010, success: 0x100, error: 0x110 } as const;
export const FIELD = {
  username: 0x06,
  signature: 0x08,
  errorCode: 0x09,
  channel: 0x0c,
  lifetime: 0x0d,
  peer: 0x12,
  data: 0x13,
  realm: 0x14,
  nonce: 0x15,
  relayed: 0x16,
  mapped: 0x20,
} as const;

export type Address = { address: string; port: number };
export type Field = readonly [type: number, value: Buffer];
export type TurnMessage = {
  /** Method and kind. */
  type: number;
  transaction: Buffer;
  fields: ReadonlyMap<number, Buffer>;
  isSignedWith(key: Buffer): boolean;
};

const COOKIE = 0x2112a442;
const HEAD_BYTES = 20;
const FIELD_HEAD_BYTES = 4;
const SIGNED_BYTES = FIELD_HEAD_BYTES + 20;
const IPV4 = 1;

const padding = (length: number) => -length & 3;

/** Null for anything else that may arrive at an open port. What follows the signature does not count. */
export function parseTurnMessage(bytes: Buffer): TurnMessage | null {
  if (bytes.length < HEAD_BYTES || bytes.readUInt32BE(4) !== COOKIE) return null;
  if (bytes.readUInt16BE(2) !== bytes.length - HEAD_BYTES) return null;
  const fields = new Map<number, Buffer>();
  let at = HEAD_BYTES;
  while (at < bytes.length && !fields.has(FIELD.signature)) {
    if (at + FIELD_HEAD_BYTES > bytes.length) return null;
    const [type, length] = [bytes.readUInt16BE(at), bytes.readUInt16BE(at + 2)];
    const start = at + FIELD_HEAD_BYTES;
    if (start + length > bytes.length) return null;
    if (!fields.has(type)) fields.set(type, bytes.subarray(start, start + length));
    at = start + length + padding(length);
  }
  const signature = fields.get(FIELD.signature);

  return {
    type: bytes.readUInt16BE(0),
    transaction: bytes.subarray(8, HEAD_BYTES),
    fields,
    isSignedWith(key) {
      if (signature?.length !== SIGNED_BYTES - FIELD_HEAD_BYTES) return false;
      return timingSafeEqual(signature, sign(bytes.subarray(0, at - SIGNED_BYTES), key));
    },
  };
}

/** Signed when there is a key. */
export function writeTurnMessage(type: number, transaction: Buffer, fields: readonly Field[], key?: Buffer): Buffer {
  const body = fields.map(([name, value]) => writeField(name, value));
  const head = Buffer.alloc(8);
  head.writeUInt16BE(type, 0);
  head.writeUInt32BE(COOKIE, 4);
  const message = Buffer.concat([head, transaction, ...body]);
  message.writeUInt16BE(message.length - HEAD_BYTES, 2);
  if (!key) return message;
  const signed = Buffer.concat([message, writeField(FIELD.signature, sign(message, key))]);
  signed.writeUInt16BE(signed.length - HEAD_BYTES, 2);
  return signed;
}

/** The length in the head counts the signature, too, and nothing after it. */
function sign(message: Buffer, key: Buffer) {
  const whole = Buffer.from(message);
  whole.writeUInt16BE(message.length - HEAD_BYTES + SIGNED_BYTES, 2);
  return createHmac('sha1', key).update(whole).digest();
}

const writeField = (type: number, value: Buffer) =>
  Buffer.concat([writeWords(type, value.length), value, Buffer.alloc(padding(value.length))]);

/** Each of two bytes. */
export function writeWords(...words: number[]) {
  const bytes = Buffer.alloc(2 * words.length);
  for (const [index, word] of words.entries()) bytes.writeUInt16BE(word, 2 * index);
  return bytes;
}

export const readWords = (bytes: Buffer = Buffer.alloc(0)) =>
  Array.from({ length: bytes.length >> 1 }, (_, index) => bytes.readUInt16BE(2 * index));

export function writeNumber(value: number) {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

/** Hidden from routers that would rewrite an address which they recognise. */
export function writeAddress({ address, port }: Address) {
  const host = Buffer.from(address.split('.').map(Number)).readUInt32BE();
  return Buffer.concat([writeWords(IPV4, port ^ (COOKIE >>> 16)), writeNumber((host ^ COOKIE) >>> 0)]);
}

export function readAddress(value?: Buffer): Address | null {
  if (value?.length !== 8 || value[1] !== IPV4) return null;
  const host = writeNumber((value.readUInt32BE(4) ^ COOKIE) >>> 0);
  return { address: host.join('.'), port: value.readUInt16BE(2) ^ (COOKIE >>> 16) };
}
