// Dates, times and durations in the user's language. An invalid date gives an empty text.
import type { Lang } from '../../shared/base/language';
import { translatorFor } from './dictionaries';
import { dateFormat, relativeFormat } from './formatters';
import { localeOf } from './translator';

const SECOND = 1_000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Milliseconds since 1970, or a date as text. */
export type Instant = number | string | null | undefined;

const timeOf = (instant: Instant) =>
  typeof instant === 'string' ? Date.parse(instant) : typeof instant === 'number' ? instant : Number.NaN;

const CLOCK = { hour: '2-digit', minute: '2-digit' } as const;
const SHORT_DATE = { day: 'numeric', month: 'short', year: 'numeric' } as const;
const LONG_DATE = { weekday: 'long', day: 'numeric', month: 'long' } as const;

const format = (time: number, lang: Lang, options: Intl.DateTimeFormatOptions) =>
  Number.isNaN(time) ? '' : dateFormat(localeOf(lang), options).format(time);

export const formatDate = (instant: Instant, lang: Lang, withTime = false) =>
  format(timeOf(instant), lang, { ...SHORT_DATE, ...(withTime && CLOCK) });

export const formatLongDate = (instant: Instant, lang: Lang) => format(timeOf(instant), lang, LONG_DATE);

/** Today's times need no date. */
export function formatTimeOrDate(instant: Instant, now: number, lang: Lang): string {
  const time = timeOf(instant);
  const isToday = new Date(time).toDateString() === new Date(now).toDateString();
  return isToday ? format(time, lang, CLOCK) : formatDate(time, lang, true);
}

/** For the end of a wait. The seconds are not written, so the next full minute counts: before it all is as it was. */
export const formatUntil = (instant: Instant, now: number, lang: Lang) =>
  formatTimeOrDate(Math.ceil(timeOf(instant) / MINUTE) * MINUTE, now, lang);

function relativeText(distance: number, time: number, lang: Lang): string {
  const size = Math.abs(distance);
  const write = (unitMs: number, unit: Intl.RelativeTimeFormatUnit) =>
    relativeFormat(localeOf(lang), { numeric: 'auto' }).format(Math.round(distance / unitMs), unit);
  if (size >= 7 * DAY) return formatDate(time, lang);
  if (size >= DAY) return write(DAY, 'day');
  if (size >= HOUR) return write(HOUR, 'hour');
  return write(MINUTE, 'minute');
}

export function formatRelative(instant: Instant, now: number, lang: Lang, justNow: string): string {
  const time = timeOf(instant);
  if (Number.isNaN(time)) return '';
  const distance = time - now;
  return distance > -45 * SECOND && distance < MINUTE ? justNow : relativeText(distance, time, lang);
}

export function formatCountdown(instant: Instant, now: number, lang: Lang): string {
  const time = timeOf(instant);
  if (Number.isNaN(time)) return '';
  const distance = time - now;
  const { t } = translatorFor(lang);
  if (distance < SECOND) return t('time.soon');
  if (distance < MINUTE) return t('time.inSeconds', { n: Math.ceil(distance / SECOND) });
  return relativeText(distance, time, lang);
}

export function secondsUntil(instant: Instant, now: number): number | null {
  const time = timeOf(instant);
  return Number.isNaN(time) ? null : Math.max(0, Math.ceil((time - now) / SECOND));
}

export function formatDuration(seconds: number, lang: Lang): string {
  const whole = Math.max(0, Math.floor(seconds));
  const { t } = translatorFor(lang);
  const [m, s] = [Math.floor(whole / 60), whole % 60];
  if (m === 0) return t('time.seconds', { s });
  return s === 0 ? t('time.minutes', { m }) : t('time.minutesSeconds', { m, s });
}

/** For something that goes on, as 1:05 or 1:02:05. */
export function elapsedClock(ms: number): string {
  const seconds = Math.floor(ms / 1_000);
  const [hours, minutes] = [Math.floor(seconds / 3_600), Math.floor(seconds / 60) % 60];
  const [first, ...rest] = hours > 0 ? [hours, minutes, seconds % 60] : [minutes, seconds % 60];
  return [first, ...rest.map((part) => String(part).padStart(2, '0'))].join(':');
}

/** For run times, from milliseconds up to minutes. */
export function splitDuration(ms: number): { value: number; unit: 'ms' | 's' | 'min' } {
  if (ms < SECOND) return { value: Math.max(0, Math.round(ms)), unit: 'ms' };
  if (ms < MINUTE) return { value: Math.round(ms / 100) / 10, unit: 's' };
  return { value: Math.round(ms / MINUTE), unit: 'min' };
}
