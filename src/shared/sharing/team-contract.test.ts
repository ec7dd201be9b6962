/*
 * Checks the edges of two pure helpers, one for names and one for delays; `random` is passed in,
 * so each delay is exact.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { teamDisplayName, teamStreamBackoff } from './team-contract';

test('shows only names that cannot mislead', () => {
  const cases: Array<[unknown, string]> = [
    ['  Tim Ayu ', 'Tim Ayu'],
    ['Tim \u202Euya', ''],
    ['   ', ''],
    ['😀'.repeat(8), '😀'.repeat(8)],
    ['x'.repeat(9), ''],
    [42, ''],
  ];
  for (const [name, shown] of cases) assert.equal(teamDisplayName(name, 8), shown, String(name));
});

// Attempt 10 would give 1,024,000 ms, is capped at 30,000 and at least halved to 15,000. NaN
// counts as 0, so attempt 3 waits half of 8,000.
test('waits longer after each attempt, and at least half the time', () => {
  const cases: Array<[attempt: number, random: number, delayMs: number]> = [
    [0, 0, 500],
    [0, 1, 1_000],
    [-1, 2, 1_000],
    [10, 0, 15_000],
    [10, 1, 30_000],
    [3, Number.NaN, 4_000],
  ];
  for (const [attempt, random, delayMs] of cases) assert.equal(teamStreamBackoff(attempt, random), delayMs);
});
