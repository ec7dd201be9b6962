import { randomBytes } from 'node:crypto';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { crockfordEncode } from './crockford';
import { formatSyncCode, parseSyncCode } from './sync-code';
import { deriveSyncKeys, groupFingerprint } from './sync-keys';
import { decryptSyncPayload, encryptSyncPayload, MAX_SYNC_PLAINTEXT, sealSyncBytes } from './sync-payload';

const SECRET = Buffer.from(Array.from({ length: 20 }, (_, index) => index));
const CODE = 'HVS1-000G-40R4-0M30-E209-185G-R38E-1W81-24GK';
const keys = deriveSyncKeys(SECRET);

test('a code, and the group that it leads to, never change', () => {
  expect([crockfordEncode(Buffer.from('abc')), formatSyncCode(SECRET)]).toEqual(['C5H66', CODE]);
  expect([keys.groupId, groupFingerprint(keys.groupId)]).toEqual(['686a1a5910cf4f03cfdaf3e3711667ca', 'ZTH-FF8']);
});

test.each<[string, string, boolean]>([
  ['in lower case, with spaces', CODE.toLowerCase().replaceAll('-', '\u00a0 '), true],
  ['with the dashes of a word processor', CODE.replaceAll('-', '\u2013'), true],
  ['with letters for digits', CODE.replaceAll('0', 'O').replaceAll('1', 'l'), true],
  ['without its prefix', CODE.slice(5), true],
  ['with another prefix', CODE.replace('HVS1', 'HVS2'), false],
  ['with a U', CODE.replace('G', 'U'), false],
  ['one character too long', `${CODE}0`, false],
  ['in too much white space', CODE.padEnd(201), false],
])('a code %s', (_, typed, isRead) => expect(parseSyncCode(typed)).toEqual(isRead ? SECRET : null));

test('a payload opens only for its own group, and only to a bounded size', () => {
  const { ciphertext, nonce } = encryptSyncPayload('{"é":1}', keys);
  expect(decryptSyncPayload(ciphertext, nonce, keys)).toBe('{"é":1}');

  const other = deriveSyncKeys(randomBytes(20));
  const bomb = sealSyncBytes(gzipSync(Buffer.alloc(MAX_SYNC_PLAINTEXT + 1)), keys, nonce);
  for (const open of [
    () => decryptSyncPayload(ciphertext, nonce, { ...keys, encKey: other.encKey }),
    () => decryptSyncPayload(ciphertext, nonce, { ...keys, groupId: other.groupId }),
    () => decryptSyncPayload(ciphertext.subarray(0, 15), nonce, keys),
    () => decryptSyncPayload(bomb, nonce, keys),
  ]) {
    expect(open).toThrow(expect.objectContaining({ code: 'decrypt' }));
  }
});
