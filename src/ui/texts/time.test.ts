import assert from 'node:assert/strict';
import { onTestFinished, test, vi } from 'vitest';
import {
  formatCountdown,
  formatDate,
  formatDuration,
  formatRelative,
  formatTimeOrDate,
  formatUntil,
  secondsUntil,
} from './time-format';
import { parseClockTime } from './time-of-day';

const NOW = new Date(2026, 4, 20, 12, 0).getTime();
const SECOND = 1_000;
const HOUR = 3_600 * SECOND;

test('relative times change their unit at the right moments', () => {
  const cases: Array<[distance: number, expected: string]> = [
    [-44 * SECOND, 'just'],
    [-45 * SECOND, '1 menit yang lalu'],
    [59 * SECOND, 'just'],
    [60 * SECOND, 'dalam 1 menit'],
    [-30 * HOUR, 'kemarin'],
    [-8 * 24 * HOUR, '12 Mei 2026'],
  ];
  for (const [distance, expected] of cases) {
    assert.equal(formatRelative(NOW + distance, NOW, 'id', 'just'), expected, String(distance));
  }
});

test('countdowns and durations', () => {
  const countdown = (distance: number) => formatCountdown(NOW + distance, NOW, 'id');
  assert.deepEqual([500, -10_000, 1_200, 120_000].map(countdown), [
    'sebentar lagi',
    'sebentar lagi',
    'dalam 2 dtk',
    'dalam 2 menit',
  ]);
  const durations = [59.9, 60, 61, -5].map((seconds) => formatDuration(seconds, 'id'));
  assert.deepEqual(durations, ['59 dtk', '1 mnt', '1 mnt 1 dtk', '0 dtk']);
  assert.deepEqual(
    [NOW + 1_001, NOW - 1, null].map((instant) => secondsUntil(instant, NOW)),
    [2, 0, null],
  );
});

test('the end of a wait is never named too early', () => {
  const midnight = 12 * HOUR;
  const ends = [0, SECOND, midnight - SECOND].map((distance) => formatUntil(NOW + distance, NOW, 'id'));
  assert.deepEqual(ends, ['12.00', '12.01', '21 Mei 2026, 00.00']);
});

test('whoever travels reads the time of where they are', () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  const timeIn = (zone: string) => {
    vi.stubEnv('TZ', zone);
    return formatTimeOrDate(Date.UTC(2026, 4, 20, 3), Date.UTC(2026, 4, 20, 4), 'id');
  };
  assert.deepEqual(['Asia/Jakarta', 'Asia/Tokyo'].map(timeIn), ['10.00', '12.00']);
});

test('an invalid date is blank, never "Invalid Date"', () => {
  const texts = [
    formatDate('soon', 'id'),
    formatTimeOrDate(null, NOW, 'id'),
    formatRelative(undefined, NOW, 'id', 'just'),
    formatCountdown('', NOW, 'id'),
  ];
  assert.deepEqual(texts, ['', '', '', '']);
});

test('reads a time of day as people type it', () => {
  const cases: Record<string, string | null> = {
    '7': '07:00',
    ' 9 ': '09:00',
    '730': '07:30',
    '0930': '09:30',
    '7.5': '07:05',
    '23:59': '23:59',
    '24': null,
    '2400': null,
    '12:60': null,
    '12345': null,
    noon: null,
  };
  for (const [typed, expected] of Object.entries(cases)) assert.equal(parseClockTime(typed), expected, typed);
});
