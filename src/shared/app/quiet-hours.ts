// When the user does not want to be disturbed.
import type { Settings } from './settings';

/** Minutes since midnight; null for anything but a time of day such as "22:00". */
export function clockMinutes(text: string): number | null {
  const match = /^([01]\d|2[0-3]):([0-5]\d)$/.exec(text);
  return match ? Number(match[1]) * 60 + Number(match[2]) : null;
}

/** The hours may cross midnight. When both ends are equal there are none. */
export function inQuietHours(date: Date, from: string, to: string): boolean {
  const start = clockMinutes(from);
  const end = clockMinutes(to);
  if (start === null || end === null || start === end) return false;
  const now = date.getHours() * 60 + date.getMinutes();
  return start < end ? start <= now && now < end : start <= now || now < end;
}

export const isDndActive = ({ enabled, scheduleEnabled, from, to }: Settings['doNotDisturb'], date: Date) =>
  enabled || (scheduleEnabled && inQuietHours(date, from, to));
