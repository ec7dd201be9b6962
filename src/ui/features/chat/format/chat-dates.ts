// Times as the chat shows them. Days are those of this computer's clock; an invalid time gives an empty text.
import type { Lang } from '../../../../shared/base/language';
import { dateFormat } from '../../../texts/formatters';
import { localeOf } from '../../../texts/translator';

const DAY_MS = 86_400_000;
const CLOCK = { hour: '2-digit', minute: '2-digit' } as const;

function format(lang: Lang, time: number, options: Intl.DateTimeFormatOptions): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '' : dateFormat(localeOf(lang), options).format(date);
}

const midnight = (time: number) => new Date(time).setHours(0, 0, 0, 0);

/** Most questions are about the same day as the last one, and a thread asks thousands. */
let lastDay = { start: 0, end: 0 };

export function isSameDay(a: number, b: number): boolean {
  const isIn = (time: number) => time >= lastDay.start && time < lastDay.end;
  if (!isIn(a)) {
    const start = midnight(a);
    lastDay = { start, end: new Date(start).setDate(new Date(start).getDate() + 1) };
  }
  return isIn(b);
}

/** Rounded, since a day may have 23 or 25 hours. */
const daysBefore = (now: number, time: number) => Math.round((midnight(now) - midnight(time)) / DAY_MS);

export const formatClock = (lang: Lang, time: number) => format(lang, time, CLOCK);

export const fullDateTime = (lang: Lang, time: number) =>
  format(lang, time, { day: 'numeric', month: 'long', year: 'numeric', ...CLOCK });

/** Between the messages of two days. */
export function dayLabel(lang: Lang, time: number, now: number, words: { today: string; yesterday: string }): string {
  const days = daysBefore(now, time);
  if (days === 0) return words.today;
  if (days === 1) return words.yesterday;
  if (days > 1 && days < 7) return format(lang, time, { weekday: 'long' });
  const isThisYear = new Date(time).getFullYear() === new Date(now).getFullYear();
  return format(lang, time, { day: 'numeric', month: 'long', ...(!isThisYear && { year: 'numeric' }) });
}

/** Short, for lists. */
export function listTime(lang: Lang, time: number, now: number, yesterday: string): string {
  const days = daysBefore(now, time);
  if (days <= 0) return formatClock(lang, time);
  if (days === 1) return yesterday;
  return format(lang, time, days < 7 ? { weekday: 'short' } : { day: 'numeric', month: 'short' });
}
