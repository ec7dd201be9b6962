// Times of day, as the settings keep them ("22:00") and as people type them.
import { clockMinutes } from '../../shared/app/quiet-hours';

export function partOfDay(hour: number): 'morning' | 'midday' | 'afternoon' | 'evening' {
  if (hour >= 4 && hour <= 10) return 'morning';
  if (hour >= 11 && hour <= 14) return 'midday';
  return hour >= 15 && hour <= 17 ? 'afternoon' : 'evening';
}

export const isClockTime = (text: string) => clockMinutes(text) !== null;

function splitTyped(text: string): [hour: string, minute: string] | null {
  const separated = /^(\d{1,2})[:.](\d{1,2})$/.exec(text);
  if (separated) return [separated[1]!, separated[2]!];
  if (/^\d{3,4}$/.test(text)) return [text.slice(0, -2), text.slice(-2)];
  return /^\d{1,2}$/.test(text) ? [text, '0'] : null;
}

/** Takes 7, 730, 7.30 and 07:30. */
export function parseClockTime(typed: string): string | null {
  const time = splitTyped(typed.trim())
    ?.map((part) => part.padStart(2, '0'))
    .join(':');
  return time !== undefined && isClockTime(time) ? time : null;
}
