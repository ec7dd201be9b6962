/*
 * Pins the session code to a known value for two made-up fingerprints, and checks which
 * descriptions yield a fingerprint at all.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { computeSas, extractSdpFingerprint } from './live-view-session-code';

const [desktop, viewer] = ['AB', '0C'].map((byte) => Array(32).fill(byte).join(':')) as [string, string];

test('both sides come to the same code, and to another with changed roles', async () => {
  assert.equal(await computeSas(desktop.toLowerCase(), viewer), '328976');
  assert.notEqual(await computeSas(viewer, desktop), '328976');
  assert.equal(await computeSas(desktop, null), null);
});

test('a description must have exactly one SHA-256 fingerprint', () => {
  const of = (...values: string[]) =>
    extractSdpFingerprint(values.map((value) => `a=fingerprint:${value}\r\n`).join(''));
  // Repeats that differ only in letter case and outer spaces count as one.
  assert.equal(of(`SHA-256 ${desktop.toLowerCase()} `, `sha-256 ${desktop}`), desktop);
  assert.equal(of(`sha-256 ${desktop}`, `sha-256 ${viewer}`), null);
  // A malformed second value spoils the result even though the first is good.
  assert.equal(of(`sha-256 ${desktop}`, 'sha-256 AB'), null);
  assert.equal(of('sha-1 AB:AB'), null);
});
