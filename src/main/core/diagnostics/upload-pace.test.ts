/*
 * Checks how the outcome of an upload and the failures before it set the next pause, and whether
 * the batch is finished with. The rules are called directly with a fixed interval and random
 * value, so no clock or network is involved.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { UploadOutcome } from './telemetry-upload';
import { decideAfterUpload, resolveUploadInterval } from './upload-pace';

const MINUTE_MS = 60_000;
const unanswered = (retryAfterMs: number | null = null): UploadOutcome => ({ kind: 'unavailable', retryAfterMs });
const limited = (minutes: number): UploadOutcome => ({ kind: 'rate_limited', retryAfterMs: minutes * MINUTE_MS });

/**
 * Expected pauses are in minutes, and null means that none is asked for. With an interval of 15, a
 * wish for 1 minute is raised to 15 and one for 30 is kept.
 */
const cases: Array<[string, UploadOutcome, failures: number, isBatchDone: boolean, minutes: number | null]> = [
  ['taken in', { kind: 'accepted', dropped: 0 }, 3, true, 5],
  ['refused for good', { kind: 'rejected', status: 400 }, 0, true, 5],
  ['nobody is signed in', { kind: 'signed_out' }, 0, false, null],
  ['the token is not good', { kind: 'unauthorized' }, 0, false, 5],
  ['too often, a short wish', limited(1), 0, false, 15],
  ['too often, a long wish', limited(30), 0, false, 30],
  ['no answer', unanswered(), 0, false, 5],
  ['no answer again', unanswered(), 1, false, 15],
  ['no answer for long', unanswered(), 9, false, 60],
  ['no answer, but a wish', unanswered(90 * MINUTE_MS), 9, false, 90],
];
for (const [name, outcome, failures, isBatchDone, minutes] of cases) {
  test(name, () => {
    const after = decideAfterUpload(outcome, { intervalMs: 15 * MINUTE_MS, failures, random: 0.5 });
    // The `&&` lets null through, where a plain multiplication would turn it into 0.
    assert.deepEqual([after.isBatchDone, after.pauseMs], [isBatchDone, minutes && minutes * MINUTE_MS]);
  });
}

test('only a test may shorten the time between uploads', () => {
  const interval = (text: string, isTest = true) =>
    resolveUploadInterval({ environment: { HV_TEST_TELEMETRY_FLUSH_MS: text }, isTest });
  assert.deepEqual([interval('1000'), interval('999999'), interval('1000', false)], [1_000, 900_000, 900_000]);
});
