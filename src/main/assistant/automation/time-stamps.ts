// Turns the stamps of WhatsApp's bubbles ("10:41, 5/10/2026") into instants. The order of day and month follows the
// page's locale, and a network profile can give the page another time zone than ours.
import type { PageClock } from '../../../shared/assistant/page-operations';
import type { EvidenceBubble } from '../../../shared/assistant/whatsapp-operations';
import { isRecord } from '../../../shared/base/identifiers';

const FUTURE_SLACK_MS = 300_000;
const TZ_OFFSET_MIN = -840;
const TZ_OFFSET_MAX = 720;
const HINT_MAX = 32;
const STAMP_MAX = 64;
const ORDER_STAMPS_MAX = 200;

// `\s` also takes the no-break spaces that locales put before "PM".
const STAMP = /^\s*\[?\s*([^,\]]{3,20}),\s*([^\]]{6,12})\s*\]?\s*$/;
const TIME = /^(\d{1,2})[:.](\d\d)(?:[:.](\d\d))?(?:\s*([ap])\.?\s*m\.?)?$/i;
const DATE = /^(\d{1,4})[/.-](\d{1,2})[/.-](\d{1,4})$/;
const SHORT_DATE = /^(\d{1,2})([/.-])(\d{1,2})\2(?:\d\d|\d{4})$/;

/** Null: it could be either. */
export type DateOrder = 'dmy' | 'mdy' | null;

export type { PageClock };

/** The earliest and the latest instant that a stamp can mean. */
export type StampRange = { min: number; max: number };

type Day = [year: number, month: number, day: number];
type Time = [hour: number, minute: number, second: number];

export function parseBubbleStamp(
  raw: unknown,
  now: number,
  { order = null, tzOffsetMin }: { order?: DateOrder; tzOffsetMin?: number | null } = {},
): StampRange | null {
  const parts = splitStamp(raw);
  const time = parts && parseTime(parts.time);
  if (!time) return null;
  const instants = parseDays(parts.date, order)
    .filter(isRealDay)
    .map((day) => instantOf(day, time, tzOffsetMin))
    .filter((at) => at <= now + FUTURE_SLACK_MS);
  return instants.length > 0 ? { min: Math.min(...instants), max: Math.max(...instants) } : null;
}

export function dateOrderFromStamps(stamps: readonly unknown[]): DateOrder | 'conflict' {
  const dates = shortDatesOf(stamps);
  const isDayFirst = dates.some(({ first, second }) => first > 12 && second <= 12);
  const isMonthFirst = dates.some(({ first, second }) => second > 12 && first <= 12);
  if (isDayFirst) return isMonthFirst ? 'conflict' : 'dmy';
  return isMonthFirst ? 'mdy' : null;
}

/** A hint counts only when the stamps are written with its separator: else they come from another locale. */
export function dateOrderFromHint(hint: unknown, stamps: readonly unknown[]): DateOrder {
  const hinted = isTextUpTo(hint, HINT_MAX) ? parseShortDate(hint.trim()) : null;
  const dates = shortDatesOf(stamps);
  if (!hinted || dates.length === 0 || dates.some(({ separator }) => separator !== hinted.separator)) return null;
  if (hinted.first === 31) return 'dmy';
  return hinted.second === 31 ? 'mdy' : null;
}

export function resolveDateOrder(stamps: readonly unknown[], clock?: PageClock | null): DateOrder {
  const proven = dateOrderFromStamps(stamps);
  if (proven) return proven === 'conflict' ? null : proven;
  const hinted = dateOrderFromHint(clock?.dateHint, stamps);
  return clock?.langHint && dateOrderFromHint(clock.langHint, stamps) !== hinted ? null : hinted;
}

export function pageClockOf(raw: unknown): PageClock | null {
  if (!isRecord(raw)) return null;
  return {
    tzOffsetMin: isOffset(raw.tzOffsetMin) ? raw.tzOffsetMin : null,
    dateHint: isTextUpTo(raw.dateHint, HINT_MAX) ? raw.dateHint : null,
    langHint: isTextUpTo(raw.langHint, HINT_MAX) ? raw.langHint : null,
  };
}

export function orderStampsOf(raw: unknown): string[] {
  return Array.isArray(raw) ? raw.filter((stamp) => isTextUpTo(stamp, STAMP_MAX)).slice(-ORDER_STAMPS_MAX) : [];
}

/** Null for a stamp that can mean two days. */
export function exactTimesOf(stamps: readonly unknown[], now: number, clock: PageClock | null): Array<number | null> {
  const order = resolveDateOrder(stamps, clock);
  return stamps.map((stamp) => {
    const range = parseBubbleStamp(stamp, now, { order, tzOffsetMin: clock?.tzOffsetMin });
    return range && range.min === range.max ? range.min : null;
  });
}

/** In doubt the earlier reading counts, so that a reply window never looks more open than it is. */
export function latestIncomingAt(
  bubbles: readonly EvidenceBubble[],
  now: number,
  { clock, orderStamps = [] }: { clock?: PageClock | null; orderStamps?: readonly string[] } = {},
): number | null {
  const order = resolveDateOrder([...orderStamps, ...bubbles.map(({ stamp }) => stamp)], clock);
  for (const { dir, stamp } of bubbles.toReversed()) {
    const range = dir === 'in' && parseBubbleStamp(stamp, now, { order, tzOffsetMin: clock?.tzOffsetMin });
    if (range) return range.min;
  }
  return null;
}

const isTextUpTo = (value: unknown, max: number): value is string => typeof value === 'string' && value.length <= max;

const isOffset = (value: unknown): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= TZ_OFFSET_MIN && value <= TZ_OFFSET_MAX;

function splitStamp(raw: unknown) {
  const [, time, date] = (isTextUpTo(raw, STAMP_MAX) && STAMP.exec(raw)) || [];
  return time && date ? { time: time.trim(), date: date.trim() } : null;
}

function parseTime(text: string): Time | null {
  const match = TIME.exec(text);
  if (!match) return null;
  const [hour, minute, second] = [Number(match[1]), Number(match[2]), Number(match[3] ?? 0)];
  const half = match[4]?.toLowerCase();
  if (hour > 23 || minute > 59 || second > 59) return null;
  if (!half) return [hour, minute, second];
  return hour >= 1 && hour <= 12 ? [(hour % 12) + (half === 'p' ? 12 : 0), minute, second] : null;
}

function parseDays(text: string, order: DateOrder): Day[] {
  const [, firstDigits = '', middleDigits, lastDigits = ''] = DATE.exec(text) ?? [];
  const [first, middle, last] = [Number(firstDigits), Number(middleDigits), Number(lastDigits)];
  if (firstDigits.length === 4) return [[first, middle, last]];
  if (lastDigits.length !== 2 && lastDigits.length !== 4) return [];
  const year = lastDigits.length === 2 ? 2000 + last : last;
  const readings: Record<'dmy' | 'mdy', Day> = { dmy: [year, middle, first], mdy: [year, first, middle] };
  return order ? [readings[order]] : Object.values(readings);
}

function isRealDay([year, month, day]: Day) {
  const date = new Date(Date.UTC(year, month - 1, day));
  return date.getUTCFullYear() === year && date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
}

function instantOf([year, month, day]: Day, time: Time, tzOffsetMin: unknown) {
  return isOffset(tzOffsetMin)
    ? Date.UTC(year, month - 1, day, ...time) + tzOffsetMin * 60_000
    : new Date(year, month - 1, day, ...time).getTime();
}

function parseShortDate(text: string) {
  const match = SHORT_DATE.exec(text);
  return match && { first: Number(match[1]), separator: match[2], second: Number(match[3]) };
}

const shortDatesOf = (stamps: readonly unknown[]) =>
  stamps.flatMap((stamp) => parseShortDate(splitStamp(stamp)?.date ?? '') ?? []);
