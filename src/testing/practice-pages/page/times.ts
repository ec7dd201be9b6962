// How the pages write times and dates.
import type { Session } from './session';

const DAY_MS = 86_400_000;
const two = (number: number) => String(number).padStart(2, '0');

export function writeTime({ setup }: Session, at: number): string {
  const date = new Date(at);
  const [hour, minute] = [date.getHours(), two(date.getMinutes())];
  if (setup.hours === 12) return `${hour % 12 || 12}:${minute}\u202f${hour < 12 ? 'AM' : 'PM'}`;
  return `${two(hour)}${setup.language === 'id' ? '.' : ':'}${minute}`;
}

export function writeDate({ setup }: Session, at: number): string {
  const date = new Date(at);
  const [day, month, year] = [date.getDate(), date.getMonth() + 1, date.getFullYear()];
  if (setup.dates === 'month_first') return `${month}/${day}/${year}`;
  return [two(day), two(month), year].join(setup.dates === 'dots' ? '.' : '/');
}

export const daysAgo = (at: number) =>
  Math.round((new Date().setHours(0, 0, 0, 0) - new Date(at).setHours(0, 0, 0, 0)) / DAY_MS);

/** "Today", "Yesterday", a weekday or a date. */
export function writeDay(session: Session, at: number): string {
  const days = daysAgo(at);
  if (days <= 0) return session.say('Today', 'Hari ini');
  if (days === 1) return session.say('Yesterday', 'Kemarin');
  return days < 7
    ? new Date(at).toLocaleDateString(session.setup.language, { weekday: 'long' })
    : writeDate(session, at);
}

export const writeRowTime = (session: Session, at: number) => (daysAgo(at) <= 0 ? writeTime : writeDay)(session, at);
