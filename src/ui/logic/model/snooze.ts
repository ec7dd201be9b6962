const HOUR_MS = 3_600_000;
const MAX_AHEAD_MS = 366 * 24 * HOUR_MS;

export const SNOOZE_PRESETS = ['1h', '8h', 'tomorrow'] as const;
export type SnoozePreset = (typeof SNOOZE_PRESETS)[number];

export function snoozePresetTime(preset: SnoozePreset, now: Date): Date {
  if (preset === '1h') return new Date(now.getTime() + HOUR_MS);
  if (preset === '8h') return new Date(now.getTime() + 8 * HOUR_MS);
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 8);
}

/** As a field for a date with a time holds it: "2026-03-01T08:00", in local time. */
export function toDateTimeLocal(time: Date): string {
  const two = (part: number) => String(part).padStart(2, '0');
  const date = `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`;
  return `${date}T${two(time.getHours())}:${two(time.getMinutes())}`;
}

export type SnoozeProblem = 'invalid' | 'past' | 'tooFar';

export function parseSnoozeUntil(typed: string, now: Date): Date | SnoozeProblem {
  const text = typed.trim();
  const time = new Date(/^\d{4}(-\d\d){2}T\d\d:\d\d$/.test(text) ? text : Number.NaN);
  // The parser turns the 30th of February into a day of March, and a missing hour of summer time into the next one.
  if (Number.isNaN(time.getTime()) || !toDateTimeLocal(time).startsWith(text.slice(0, 10))) return 'invalid';
  if (time.getTime() <= now.getTime()) return 'past';
  return time.getTime() > now.getTime() + MAX_AHEAD_MS ? 'tooFar' : time;
}
