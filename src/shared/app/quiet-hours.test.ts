import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isDndActive } from './quiet-hours';
import { DEFAULT_SETTINGS, type Settings } from './settings';

const night = { ...DEFAULT_SETTINGS.doNotDisturb, scheduleEnabled: true, from: '22:00', to: '07:00' };
const cases: Array<[time: string, wanted: Partial<Settings['doNotDisturb']>, isQuiet: boolean]> = [
  ['23:30', {}, true],
  ['06:59', {}, true],
  ['07:00', {}, false],
  ['21:59', {}, false],
  ['12:00', { from: '09:00', to: '17:00' }, true],
  ['17:00', { from: '09:00', to: '17:00' }, false],
  ['12:00', { from: '07:00', to: '07:00' }, false],
  ['23:30', { to: '24:00' }, false],
  ['23:30', { from: '9:00' }, false],
  ['23:30', { scheduleEnabled: false }, false],
  ['12:00', { scheduleEnabled: false, enabled: true }, true],
];
for (const [time, wanted, isQuiet] of cases) {
  test(`at ${time} with ${JSON.stringify(wanted)}`, () => {
    const [hours, minutes] = time.split(':').map(Number);
    assert.equal(isDndActive({ ...night, ...wanted }, new Date(2026, 0, 1, hours, minutes)), isQuiet);
  });
}
