import assert from 'node:assert/strict';
import { test } from 'vitest';
import { closeReasonCode, fullJitter, isAbrupt, parseRetryAfter } from './hub-contract';

test('finds the code in a close reason', () => {
  const cases: Array<[string, string | null]> = [
    [' account_deleted ', 'account_deleted'],
    ['Revoked', null],
    ['4x', null],
    ['', null],
    ['a'.repeat(48), 'a'.repeat(48)],
    ['a'.repeat(49), null],
  ];
  for (const [reason, code] of cases) assert.equal(closeReasonCode(reason), code, reason);
});

test('tells a broken link from a closed one', () => {
  assert.equal(isAbrupt({ kind: 'close', code: 1_006 }), true);
  assert.equal(isAbrupt({ kind: 'close', code: 1_001 }), false);
  assert.equal(isAbrupt({ kind: 'watchdog' }), true);
  assert.equal(isAbrupt({ kind: 'http', code: 1_006 }), false);
});

test('waits longer after each attempt, up to the maximum', () => {
  const range = (attempt: number) => [0, 1].map((chance) => fullJitter(attempt, 1_000, 60_000, () => chance));
  assert.deepEqual(range(0), [250, 1_000]);
  assert.deepEqual(range(3), [2_000, 8_000]);
  assert.deepEqual(range(2_000), [15_000, 60_000]);
});

test('reads seconds and dates of a Retry-After header', () => {
  const now = Date.parse('2026-01-02T03:04:05Z');
  const cases: Array<[string | null, number | null]> = [
    ['120', 120_000],
    ['Fri, 02 Jan 2026 03:05:05 GMT', 60_000],
    ['Fri, 02 Jan 2026 03:00:00 GMT', 0],
    ['soon', null],
    ['  ', null],
    [null, null],
  ];
  for (const [header, delay] of cases) assert.equal(parseRetryAfter(header, now), delay, String(header));
});
