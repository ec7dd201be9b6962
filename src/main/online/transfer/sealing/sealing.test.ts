import { Aes256Gcm, CipherSuite, DhkemX25519HkdfSha256, HkdfSha256 } from '@hpke/core';
import { expect, test } from 'vitest';
import { setupBaseReceiver, setupBaseSender } from './hpke';
import { generateRawKeyPair, parsePeerPublicKey, toBase64Url } from './keys';

const suite = new CipherSuite({ kem: new DhkemX25519HkdfSha256(), kdf: new HkdfSha256(), aead: new Aes256Gcm() });
/**
 * Copies into a buffer of its own: a small Buffer may be a view into a shared pool, and its
 * `.buffer` would then be the whole pool.
 */
const own = (bytes: Buffer) => new Uint8Array(bytes).buffer;
const [info, aad, label] = [Buffer.from('info'), Buffer.from('aad'), Buffer.from('label')];
/**
 * The numbers run to 257, past what one byte holds, so the second-lowest byte of the nonce is
 * tried too.
 */
const texts = Array.from({ length: 258 }, (_, seq) => Buffer.from(`message ${seq}`));

test('another implementation opens what is sealed here, and exports the same', async () => {
  const { privateKey, publicKey } = generateRawKeyPair();
  const { enc, context } = setupBaseSender(publicKey, info);
  const recipientKey = await suite.kem.deserializePrivateKey(own(privateKey));
  const other = await suite.createRecipientContext({ recipientKey, enc: own(enc), info: own(info) });
  for (const [seq, text] of texts.entries())
    expect(Buffer.from(await other.open(own(context.seal(seq, aad, text)), own(aad)))).toEqual(text);
  // 70 bytes need three rounds of expansion, the last one cut short.
  expect(Buffer.from(await other.export(own(label), 70))).toEqual(context.export(label, 70));
});

test('opens what another implementation has sealed, in any order and only in its place', async () => {
  const { privateKey, publicKey } = generateRawKeyPair();
  const recipientPublicKey = await suite.kem.deserializePublicKey(own(publicKey));
  const other = await suite.createSenderContext({ recipientPublicKey, info: own(info) });
  // Its result is dropped; it only moves the library's count on, so that the next message gets
  // number 1.
  await other.seal(own(texts[0]!), own(aad));
  const second = Buffer.from(await other.seal(own(texts[1]!), own(aad)));
  const context = setupBaseReceiver(Buffer.from(other.enc), privateKey, info);

  expect(context.open(1, aad, second)).toEqual(texts[1]);
  // In turn a wrong number, wrong bound data, and a text shorter than a tag.
  expect(() => context.open(0, aad, second)).toThrow('open_failed');
  expect(() => context.open(1, label, second)).toThrow('open_failed');
  expect(() => context.open(1, aad, second.subarray(0, 15))).toThrow('open_failed');
  context.destroy();
  expect(() => context.seal(0, aad, second)).toThrow('destroyed');
});

test('takes only the one spelling of a key that gives a secret', () => {
  const { publicKey } = generateRawKeyPair();
  const good = toBase64Url(publicKey);
  const ofHex = (hex: string) => toBase64Url(Buffer.from(hex, 'hex'));
  expect(parsePeerPublicKey(good)).toEqual(publicKey);
  // In turn: padding, spare bits that are not zero, the point zero, a point of small order, a
  // number above the prime, and 9 with the top bit set.
  const bad = [
    `${good}=`,
    `${good.slice(0, 42)}B`,
    ofHex('00'.repeat(32)),
    ofHex('e0eb7a7c3b41b8ae1656e3faf19fc46ada098deb9c32b1fd866205165f49b800'), // of order 8
    ofHex(`f6${'ff'.repeat(30)}7f`), // 9, plus the prime
    ofHex(`09${'00'.repeat(30)}80`),
  ];
  expect(bad.filter(parsePeerPublicKey)).toEqual([]);
});
