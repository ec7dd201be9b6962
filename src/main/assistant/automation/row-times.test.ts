import { expect, test } from 'vitest';
import type { PageClock } from '../../../shared/assistant/page-operations';
import { rowTimesOf } from './row-times';

/** Monday 28 December 2026, 01:30 in Jakarta: still Sunday in UTC. */
const NOW = Date.parse('2026-12-27T18:30:00Z');
const JAKARTA: PageClock = { tzOffsetMin: -420, dateHint: null, langHint: null };

test.each<[string | null, string | null]>([
  ['01:12', '2026-12-27T18:12:00.000Z'],
  ['1.12', '2026-12-27T18:12:00.000Z'],
  ['1:12\u202fAM', '2026-12-27T18:12:00.000Z'],
  ['23:50', null], // a row from before midnight that the page has not drawn anew
  ['Today', '2026-12-28'],
  ['Kemarin', '2026-12-27'],
  ['Friday', '2026-12-25'],
  ['Jum', '2026-12-25'],
  ['Monday', null],
  ['Dec 24', '2026-12-24'],
  ['17 Agu', '2026-08-17'],
  ['12/24/2026', '2026-12-24'],
  ['24.12.25', '2025-12-24'],
  ['5/10/2026', null],
  ['vorgestern', null],
  [null, null],
])('a row that shows "%s" tells %s', (shown, at) => {
  expect(rowTimesOf([shown], NOW, JAKARTA)).toEqual([at]);
});

test('another row, or the language of the page, tells the day from the month', () => {
  expect(rowTimesOf(['5/10/2026', '24/10/2026'], NOW, JAKARTA)).toEqual(['2026-10-05', '2026-10-24']);
  expect(rowTimesOf(['5/10/2026'], NOW, { ...JAKARTA, dateHint: '1/31/2026' })).toEqual(['2026-05-10']);
});
