/*
 * Pins down the transfer contract where plain text carries meaning: an error that must survive
 * being wrapped in another message, service types looked up by name, and the form of a key
 * fingerprint.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import {
  DEVICE_KEY_FINGERPRINT_PATTERN,
  encodeTransferError,
  parseTransferError,
  warningsForServiceType,
} from './transfer-contract';

test('a failure keeps its code on the way to the page', () => {
  // The quotes in the message show that JSON escaping survives the trip.
  const error = { code: 'disk_full', message: 'Tidak ada ruang "lagi"' } as const;
  const sent = encodeTransferError(error);

  assert.deepEqual(parseTransferError(new Error(`Error invoking 'transfer:send': ${sent}`)), error);
  assert.equal(parseTransferError(encodeTransferError({ ...error, message: 'x'.repeat(600) }))?.message.length, 500);
  // In turn: no prefix, text after the JSON, an unlisted code, JSON that is null, and no string at
  // all.
  for (const other of [
    'Tidak ada ruang',
    `${sent}.`,
    sent.replace('disk_full', 'toString'),
    'TRANSFER_ERROR null',
    7,
  ]) {
    assert.equal(parseTransferError(other), null, String(other));
  }
});

test('warns of the services that notice a second computer', () => {
  assert.deepEqual(warningsForServiceType('whatsapp-business'), ['whatsapp_single_session']);
  // A plain object as lookup table would find an inherited member under this name.
  assert.deepEqual(warningsForServiceType('constructor'), []);
});

test('a fingerprint has four groups without letters that look like others', () => {
  const cases: Array<[string, boolean]> = [
    ['0123-4567-89AB-WXYZ', true],
    ['0123-4567-89ab-WXYZ', false],
    ['0123-4567-89AI-WXYZ', false],
    ['0123-4567-89AU-WXYZ', false],
    ['0123-4567-89AB', false],
  ];
  for (const [text, valid] of cases) assert.equal(DEVICE_KEY_FINGERPRINT_PATTERN.test(text), valid, text);
});
