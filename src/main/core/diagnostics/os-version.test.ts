import assert from 'node:assert/strict';
import { test } from 'vitest';
import { telemetryOsVersion } from './os-version';

const cases: Array<[text: string | null, version: string | undefined]> = [
  ['10.0.22631.3007', '10.0.22631'],
  ['6.5.0-14-generic', '6.5.0'],
  ['v14', '14'],
  ['10.0.1234567', '10.0'],
  ['1234.5', undefined],
  [null, undefined],
];
test('takes the numbers out of what systems call their version', () => {
  for (const [text, version] of cases) assert.equal(telemetryOsVersion(text), version, String(text));
});
