/*
 * Checks typed snooze times and the "tomorrow" preset against fixed local times, so the results do
 * not hang on the day of the run.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { parseSnoozeUntil, snoozePresetTime, toDateTimeLocal } from './snooze';

/**
 * Months count from zero: this is 31 January, half an hour before midnight, so the next day is
 * also the next month.
 */
const now = new Date(2026, 0, 31, 23, 30);

const typed: Array<[text: string, end: string]> = [
  [' 2026-02-01T09:15 ', '2026-02-01T09:15'],
  ['2027-02-01T23:30', '2027-02-01T23:30'], // 366 days ahead
  ['2027-02-01T23:31', 'tooFar'],
  ['2026-01-31T23:30', 'past'],
  ['2026-02-30T10:00', 'invalid'],
  ['2026-02-01T09:15:30', 'invalid'],
  ['', 'invalid'],
];
for (const [text, expected] of typed) {
  test(`"${text}" snoozes: ${expected}`, () => {
    const end = parseSnoozeUntil(text, now);
    // A string is the problem found; a date is written back in the field's format to be compared.
    assert.equal(typeof end === 'string' ? end : toDateTimeLocal(end), expected);
  });
}

test('tomorrow morning is the next calendar day, also shortly after midnight and over the end of a month', () => {
  assert.equal(toDateTimeLocal(snoozePresetTime('tomorrow', now)), '2026-02-01T08:00');
  assert.equal(toDateTimeLocal(snoozePresetTime('tomorrow', new Date(2026, 1, 1, 0, 10))), '2026-02-02T08:00');
});
