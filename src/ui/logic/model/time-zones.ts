// The time zones that can be chosen, and what they are called.
const PREFERRED_TIME_ZONES = [
  ...['Asia/Jakarta', 'Asia/Makassar', 'Asia/Jayapura', 'Asia/Singapore', 'Asia/Kuala_Lumpur', 'Asia/Bangkok'],
  ...['Asia/Ho_Chi_Minh', 'Asia/Manila', 'Asia/Hong_Kong', 'Asia/Shanghai', 'Asia/Tokyo', 'Asia/Seoul'],
  ...['Asia/Kolkata', 'Asia/Dubai', 'Europe/London', 'Europe/Amsterdam', 'Europe/Berlin', 'Europe/Paris'],
  ...['America/New_York', 'America/Chicago', 'America/Los_Angeles', 'America/Sao_Paulo', 'Australia/Sydney', 'UTC'],
];
const MAX_NAME_CHARS = 64;

/** Such as "GMT+7"; empty for a zone that is not known. */
export function timeZoneOffsetLabel(timeZone: string, moment: Date | number = Date.now()): string {
  try {
    const parts = new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'shortOffset' }).formatToParts(moment);
    return parts.find(({ type }) => type === 'timeZoneName')?.value ?? '';
  } catch {
    return '';
  }
}

export const isKnownTimeZone = (text: string): boolean =>
  text !== '' && text.length <= MAX_NAME_CHARS && timeZoneOffsetLabel(text) !== '';

let choices: readonly string[] | undefined;

/** The common ones first, then all others by the alphabet. */
export function timeZoneChoices(): readonly string[] {
  choices ??= [
    ...new Set([...PREFERRED_TIME_ZONES.filter(isKnownTimeZone), ...Intl.supportedValuesOf('timeZone').toSorted()]),
  ];
  return choices;
}

/** "Asia/Ho_Chi_Minh" is "Ho Chi Minh (Asia)". */
export function timeZoneLabel(timeZone: string): string {
  const region = timeZone.replaceAll('_', ' ').split('/');
  const place = region.pop() ?? '';
  return region.length > 0 ? `${place} (${region.join('/')})` : place;
}
