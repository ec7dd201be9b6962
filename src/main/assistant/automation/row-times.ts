// Works out when a chat's last message came from the few letters that its row in the chat list shows.
import type { PageClock } from '../../../shared/assistant/page-operations';
import { LANGS } from '../../../shared/base/language';
import { exactTimesOf } from './time-stamps';

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;
const NUMERIC_DATE = /^\d+([/.-])\d+\1\d+$/;

/** While a long list is read, its rows are worked out again and again. */
let latestNames = { today: '', dates: new Map<string, string>() };

const isoDate = (utcMs: number) => new Date(utcMs).toISOString().slice(0, 10);

/**
 * "16:54" is an instant of today. "Yesterday", "Mon", "Dec 24" and "12/24/2026" tell a date and no more. Null where even
 * that is not sure.
 */
export function rowTimesOf(
  shown: ReadonlyArray<string | null>,
  now: number,
  clock: PageClock | null,
): Array<string | null> {
  const tzOffsetMin = clock?.tzOffsetMin ?? new Date(now).getTimezoneOffset();
  const dateInPage = (at: number) => isoDate(at - tzOffsetMin * MINUTE_MS);
  const today = dateInPage(now);
  if (latestNames.today !== today) latestNames = { today, dates: datesByName(today) };
  const named = latestNames.dates;
  const rows = shown.map((text) => ({ text: text ?? '', isDate: NUMERIC_DATE.test(text ?? '') }));
  const stamps = rows.map(({ text, isDate }) => (isDate ? `0:00, ${text}` : `${text}, ${today}`));
  const exact = exactTimesOf(stamps, now, { dateHint: null, langHint: null, ...clock, tzOffsetMin });
  return rows.map(({ text, isDate }, index) => {
    const at = exact[index] ?? null;
    if (at === null) return named.get(text.toLowerCase()) ?? null;
    return isDate ? dateInPage(at) : new Date(at).toISOString();
  });
}

/** Services name a weekday only within the last week, and leave out the year only in this one. */
function datesByName(today: string): Map<string, string> {
  const todayMs = Date.parse(today);
  const newYearMs = Date.parse(today.slice(0, 4));
  const names = new Map<string, string>();
  const add = (name: string, utcMs: number) => names.set(name.toLowerCase(), isoDate(utcMs));
  for (const lang of LANGS) {
    const formatOf = (options: Intl.DateTimeFormatOptions) =>
      new Intl.DateTimeFormat(lang, { ...options, timeZone: 'UTC' });
    const inYear = formatOf({ month: 'short', day: 'numeric' });
    for (let at = newYearMs; at <= todayMs; at += DAY_MS) add(inYear.format(at), at);
    for (const weekday of [formatOf({ weekday: 'long' }), formatOf({ weekday: 'short' })]) {
      for (let days = 1; days < 7; days++) add(weekday.format(todayMs - days * DAY_MS), todayMs - days * DAY_MS);
    }
    const relative = new Intl.RelativeTimeFormat(lang, { numeric: 'auto' });
    for (const days of [0, 1]) add(relative.format(-days, 'day'), todayMs - days * DAY_MS);
  }
  return names;
}
