import { expect, test } from 'vitest';
import {
  type DateOrder,
  latestIncomingAt,
  orderStampsOf,
  type PageClock,
  pageClockOf,
  parseBubbleStamp,
  resolveDateOrder,
} from './time-stamps';

/** In this machine's zone. */
const at = (localTime: string) => new Date(localTime).getTime();
const NOW = at('2026-10-20T12:00');

test.each<[string, DateOrder, string | null, string?]>([
  ['10:41, 14/10/2026', null, '2026-10-14T10:41'],
  ['[9.05.07, 17.10.2026] ', null, '2026-10-17T09:05:07'],
  ['10:41\u202fPM, 10/14/26', null, '2026-10-14T22:41'],
  ['12:05 a. m., 14/10/2026', null, '2026-10-14T00:05'],
  ['12:05pm, 14/10/2026', null, '2026-10-14T12:05'],
  ['10:41, 2026-10-04', 'dmy', '2026-10-04T10:41'],
  ['10:41, 5/10/2026', null, '2026-05-10T10:41', '2026-10-05T10:41'],
  ['10:41, 5/10/2026', 'dmy', '2026-10-05T10:41'],
  ['10:41, 5/10/2026', 'mdy', '2026-05-10T10:41'],
  ['10:41, 5/5/2026', 'mdy', '2026-05-05T10:41'],
  ['10:41, 11/10/2026', null, '2026-10-11T10:41'],
  ['12:04, 20/10/2026', null, '2026-10-20T12:04'],
  ['12:06, 20/10/2026', null, null],
  ['0:05 am, 14/10/2026', null, null],
  ['13:05 pm, 14/10/2026', null, null],
  ['24:00, 14/10/2026', null, null],
  ['10:41, 14/10/026', null, null],
  ['10:41, 29/02/2026', null, null],
  ['10:41', null, null],
  ['10:41, 14/10/2026'.padEnd(65), null, null],
])('reads the stamp "%s" in the order %s', (stamp, order, min, max) => {
  expect(parseBubbleStamp(stamp, NOW, { order })).toEqual(min && { min: at(min), max: at(max ?? min) });
});

test("counts a stamp in the page's zone, unless the offset is impossible", () => {
  const read = (tzOffsetMin: number) => parseBubbleStamp('10:00, 14/10/2026', NOW, { tzOffsetMin })?.min;
  expect([-420, 300].map(read)).toEqual([Date.parse('2026-10-14T03:00Z'), Date.parse('2026-10-14T15:00Z')]);
  expect([60.5, -900, 780].map(read)).toEqual(Array(3).fill(at('2026-10-14T10:00')));
});

test.each<[string, string[], Partial<PageClock>, DateOrder]>([
  ['a stamp outweighs the hint', ['5/10/2026', '10/13/2026'], { dateHint: '31/1/2026' }, 'mdy'],
  ['stamps that disagree', ['13/01/2026', '01/13/2026'], { dateHint: '31/1/2026' }, null],
  ['the hint decides', ['5/10/2026'], { dateHint: '31/1/2026', langHint: '31/01/26' }, 'dmy'],
  ['hints that disagree', ['5/10/2026'], { dateHint: '31/1/2026', langHint: '1/31/2026' }, null],
  ['another separator', ['5/10/2026', '5.10.2026'], { dateHint: '31/1/2026' }, null],
  ['a hint with the year first', ['5/10/2026'], { dateHint: '2026/1/31' }, null],
])('the order of day and month: %s', (_, dates, clock, order) => {
  const stamps = dates.map((date) => `10:00, ${date}`);
  expect(resolveDateOrder(stamps, pageClockOf(clock))).toBe(order);
});

test('takes the newest incoming stamp that can be read, in the order that earlier stamps prove', () => {
  const bubbles = [
    { dir: 'in', stamp: '09:00, 5/10/2026' },
    { dir: 'in', stamp: '10:00, 5/10/2026' },
    { dir: 'in', stamp: 'soon' },
    { dir: 'out', stamp: '10:05, 5/10/2026' },
  ] as const;
  const orderStamps = orderStampsOf([7, '08:00, 30/9/2026']);
  expect(latestIncomingAt(bubbles, NOW, { orderStamps })).toBe(at('2026-10-05T10:00'));
  expect(latestIncomingAt(bubbles, NOW)).toBe(at('2026-05-10T10:00'));
  expect(latestIncomingAt(bubbles.slice(2), NOW)).toBeNull();
});
