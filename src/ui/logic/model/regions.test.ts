import assert from 'node:assert/strict';
import { test } from 'vitest';
import { ACCEPT_LANGUAGE_PRESETS, checkAcceptLanguage } from './site-languages';
import { isKnownTimeZone, timeZoneChoices, timeZoneLabel, timeZoneOffsetLabel } from './time-zones';

test('a list of languages is checked as it will be sent', () => {
  const cases: Array<[string, ReturnType<typeof checkAcceptLanguage>]> = [
    ...ACCEPT_LANGUAGE_PRESETS.map(({ value }): [string, null] => [value, null]),
    ['*', null],
    [' de , en;q=0. ', null],
    ['', 'invalid'],
    ['en,', 'invalid'],
    ['en ;q=0.9', 'invalid'],
    ['en;q=1.1', 'invalid'],
    ['a,b,c,d,e,f,g,h,i,j,k', 'invalid'],
    ['a'.repeat(129), 'tooLong'],
  ];
  for (const [text, problem] of cases) assert.equal(checkAcceptLanguage(text), problem, text);
});

test('time zones are offered once each, the common ones first', () => {
  const zones = timeZoneChoices();
  const others = zones.slice(zones.indexOf('UTC') + 1);
  assert.equal(zones[0], 'Asia/Jakarta');
  assert.ok(others.includes('Africa/Cairo') && !others.includes('Asia/Tokyo'));
  assert.deepEqual(['asia/tokyo', 'Mars/Base', ''].map(isKnownTimeZone), [true, false, false]);
});

test('a time zone is named by its place, with the offset of the moment', () => {
  assert.deepEqual(['UTC', 'Asia/Ho_Chi_Minh', 'America/North_Dakota/New_Salem'].map(timeZoneLabel), [
    'UTC',
    'Ho Chi Minh (Asia)',
    'New Salem (America/North Dakota)',
  ]);
  const offsets = [0, 6].map((month) => timeZoneOffsetLabel('Europe/Berlin', Date.UTC(2026, month)));
  assert.deepEqual(offsets, ['GMT+1', 'GMT+2']);
});
