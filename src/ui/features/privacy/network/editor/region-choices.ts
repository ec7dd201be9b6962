// The time zones and languages that a profile can show to sites.
import { attempt } from '../../../../../shared/base/attempt';

const PREFERRED_TIME_ZONES = [
  ...[
    'Jakarta',
    'Makassar',
    'Jayapura',
    'Singapore',
    'Kuala_Lumpur',
    'Bangkok',
    'Ho_Chi_Minh',
    'Manila',
    'Hong_Kong',
    'Shanghai',
    'Tokyo',
    'Seoul',
    'Kolkata',
    'Dubai',
  ].map((place) => `Asia/${place}`),
  ...['London', 'Amsterdam', 'Berlin', 'Paris'].map((place) => `Europe/${place}`),
  ...['New_York', 'Chicago', 'Los_Angeles', 'Sao_Paulo'].map((place) => `America/${place}`),
  'Australia/Sydney',
  'UTC',
];

export const ACCEPT_LANGUAGE_PRESETS = [
  ['id-ID,id;q=0.9,en;q=0.8', 'Bahasa Indonesia'],
  ['en-US,en;q=0.9', 'English (US)'],
  ['en-GB,en;q=0.9', 'English (UK)'],
  ['ms-MY,ms;q=0.9,en;q=0.8', 'Bahasa Melayu'],
  ['th-TH,th;q=0.9,en;q=0.8', 'ไทย'],
  ['vi-VN,vi;q=0.9,en;q=0.8', 'Tiếng Việt'],
  ['fil-PH,fil;q=0.9,en;q=0.8', 'Filipino'],
  ['zh-CN,zh;q=0.9,en;q=0.8', '中文 (简体)'],
  ['ja-JP,ja;q=0.9,en;q=0.8', '日本語'],
  ['ko-KR,ko;q=0.9,en;q=0.8', '한국어'],
  ['ar-SA,ar;q=0.9,en;q=0.8', 'العربية'],
  ['hi-IN,hi;q=0.9,en;q=0.8', 'हिन्दी'],
  ['de-DE,de;q=0.9,en;q=0.8', 'Deutsch'],
  ['fr-FR,fr;q=0.9,en;q=0.8', 'Français'],
  ['es-ES,es;q=0.9,en;q=0.8', 'Español'],
  ['pt-BR,pt;q=0.9,en;q=0.8', 'Português (Brasil)'],
  ['ru-RU,ru;q=0.9,en;q=0.8', 'Русский'],
] as const;

/** Such as "GMT+7"; empty for a zone that this browser does not know. */
function timeZoneOffsetLabel(timeZone: string): string {
  const parts = attempt(
    () => new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'shortOffset' }).formatToParts(),
    () => [],
  );
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? '';
}

export const isKnownTimeZone = (text: string) => text !== '' && text.length <= 64 && timeZoneOffsetLabel(text) !== '';

function timeZoneLabel(timeZone: string): string {
  const parts = timeZone.replaceAll('_', ' ').split('/');
  const place = parts.pop()!;
  return parts.length > 0 ? `${place} (${parts.join('/')})` : place;
}

/** `stored` is listed in any case: the core may spell a zone otherwise than this browser. */
export const timeZoneChoices = (stored: string | null) =>
  [
    ...new Set([
      ...PREFERRED_TIME_ZONES,
      ...[...Intl.supportedValuesOf('timeZone'), ...(stored ? [stored] : [])].sort(),
    ]),
  ].map((value) => ({ value, label: timeZoneLabel(value), hint: timeZoneOffsetLabel(value) }));
