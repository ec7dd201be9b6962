/*
 * Runs the chat's text helpers on fixed inputs and compares the results with node's strict
 * assertions: days and times, monograms and ring colours, names, typed usernames and labels, digit
 * groups. Several tests are tables of input and expected output, so a new case is a new row. Times
 * given without a zone are local ones, which keeps the expected days true wherever the tests run;
 * one test sets the zone itself.
 */
import assert from 'node:assert/strict';
import { onTestFinished, test, vi } from 'vitest';
import { dayLabel, listTime } from './chat-dates';
import { conversationTitle, displayNameOf, hueOf, MONOGRAM_HUES, monogramOf } from './chat-names';
import { isReservedLabel } from './reserved-label';
import { groupDigits, normalizeUsername, sanitizeLabelInput, usernameProblem } from './typed-names';

const words = { today: 'Today', yesterday: 'Yesterday' };
/**
 * A text with a time but no offset is read as local time, one that ends in Z as UTC.
 */
const at = (text: string) => new Date(text).getTime();

test('names the days', () => {
  // One minute past midnight, so that 23:59, only two minutes earlier, must already count as
  // yesterday.
  const now = at('2026-01-05T00:01');
  const cases: Array<[time: string, label: string, inList: string]> = [
    ['2026-01-05T00:00', 'Today', '12:00 AM'],
    ['2026-01-04T23:59', 'Yesterday', 'Yesterday'],
    ['2026-01-01T10:00', 'Thursday', 'Thu'],
    ['2025-12-28T10:00', 'December 28, 2025', 'Dec 28'],
    ['2026-01-09T10:00', 'January 9', '10:00 AM'], // a clock was wrong
  ];
  for (const [time, label, inList] of cases) {
    assert.equal(dayLabel('en', at(time), now, words), label);
    // Some ICU versions put a narrow no-break space before AM; with a plain one instead, the
    // expected text fits either way.
    assert.equal(listTime('en', at(time), now, words.yesterday).replace('\u202f', ' '), inList);
  }
  // A time that is no number gives an empty text and must not throw.
  assert.equal(listTime('en', Number.NaN, now, words.yesterday), '');
});

test('whoever travels reads the days of where they are', () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  // 03:00 UTC is 10:00 in Jakarta, the same day as now, but 23:00 of the day before in New York. A
  // formatter kept from the first zone would fail the second.
  const labelIn = (zone: string) => {
    vi.stubEnv('TZ', zone);
    return dayLabel('en', at('2026-05-20T03:00Z'), at('2026-05-20T05:00Z'), words);
  };
  assert.deepEqual(['Asia/Jakarta', 'America/New_York'].map(labelIn), ['Today', 'Yesterday']);
});

test('short signs for people', () => {
  assert.deepEqual(['sari wulandari dewi', ' budi ', ' ', '\u202eeka'].map(monogramOf), ['SD', 'B', '?', 'E']);
  assert.equal(hueOf('a'), hueOf('a'));
  // The hash of this text is the lowest 32-bit number, which has no positive twin.
  assert.ok(MONOGRAM_HUES.some((hue) => hue === hueOf('polygenelubricants')));
});

test('names of people and conversations hide nothing', () => {
  // The first name hides a zero-width space, the second consists of a filler that shows as a
  // blank.
  const users = {
    a: { account_id: 'a', username: null, display_name: 'Sa\u200bri' },
    b: { account_id: 'b', username: null, display_name: '\u3164' },
  };
  const fallbacks = { group: 'Group', person: 'Somebody' };
  const titled = (title: string | null, peer: string | null) =>
    conversationTitle({ kind: peer ? 'direct' : 'group', title, peer_account_id: peer }, users, fallbacks);
  assert.deepEqual(
    [displayNameOf(users, 'a', '?'), displayNameOf(users, 'b', '?'), displayNameOf(users, null, '?')],
    ['Sari', '?', '?'],
  );
  assert.deepEqual(
    [titled(' Ke\u202eluarga ', null), titled('  ', null), titled(null, 'a'), titled(null, 'c')],
    ['Keluarga', 'Group', 'Sari', 'Somebody'],
  );
});

test('usernames are taken as they were meant, and judged', () => {
  assert.equal(normalizeUsername('@@Sari Wulan'), 'sariwulan');
  // Lengths just outside 3 to 30, then a hyphen, a leading digit and a leading underscore, which
  // is allowed.
  const problems = ['ab', 'a'.repeat(31), 'ab-c', '1abc', '_abc'].map(usernameProblem);
  assert.deepEqual(problems, ['too_short', 'too_long', 'bad_chars', 'bad_start', null]);
});

test('a label stays clean and short while it is typed', () => {
  // Eleven euro signs are 33 bytes in UTF-8, so one is cut although they are far fewer than 32
  // characters.
  const cases: Array<[typed: string, kept: string]> = [
    ['  Work   chat ', 'Work chat '],
    ['   ', ''],
    ['a\u202eb\u200bc', 'abc'],
    ['x'.repeat(40), 'x'.repeat(32)],
    ['€'.repeat(11), '€'.repeat(10)],
  ];
  for (const [typed, kept] of cases) assert.equal(sanitizeLabelInput(typed), kept);
});

test('labels that pose as the product or its team', () => {
  const posing = ['HV Chat Support', 'h4lvana', 'Keamanan Akun', 'verify-me', '0fficial'];
  assert.deepEqual(
    posing.map(isReservedLabel),
    posing.map(() => true),
  );
  assert.deepEqual(['Budi', 'Work 2', ''].map(isReservedLabel), [false, false, false]);
});

test('long numbers are read in groups of five', () => {
  assert.deepEqual(groupDigits('12345 67890\n123'), ['12345', '67890', '123']);
});
