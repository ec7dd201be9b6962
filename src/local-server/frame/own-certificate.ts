// A certificate that says no more than whose key it is: whoever connects knows the key, and trusts no name. Node reads
// certificates but makes none, and the libraries that do would weigh more than the rest of the server.
import { type KeyObject, sign } from 'node:crypto';
import { publicPartOf } from './server-key';

/** One element of DER, the encoding of certificates. */
function element(tag: number, ...parts: Uint8Array[]): Buffer {
  const content = Buffer.concat(parts);
  const { length } = content;
  return Buffer.concat([Buffer.from(length < 0x80 ? [tag, length] : [tag, 0x82, length >> 8, length & 0xff]), content]);
}
const sequence = (...parts: Uint8Array[]) => element(0x30, ...parts);
const number = (value: number) => element(0x02, Buffer.from([value]));
const identifier = (hex: string) => element(0x06, Buffer.from(hex, 'hex'));
const time = (text: string) => element(0x18, Buffer.from(text));

const ECDSA_WITH_SHA256 = sequence(identifier('2a8648ce3d040302'));
const COMMON_NAME = identifier('550403');
const VERSION_3 = element(0xa0, number(2));

export function certify(key: KeyObject): string {
  const name = sequence(element(0x31, sequence(COMMON_NAME, element(0x0c, Buffer.from('Local server')))));
  const validity = sequence(time('20000101000000Z'), time('99991231235959Z')); // also where the clock is wrong
  const facts = sequence(VERSION_3, number(1), ECDSA_WITH_SHA256, name, validity, name, publicPartOf(key));
  const signature = element(0x03, Buffer.from([0]), sign('sha256', facts, key));
  const certificate = sequence(facts, ECDSA_WITH_SHA256, signature).toString('base64');
  return `-----BEGIN CERTIFICATE-----\n${certificate.replace(/.{64}/g, '$&\n')}\n-----END CERTIFICATE-----\n`;
}
