import assert from 'node:assert/strict';
import { test } from 'vitest';
import { compareAppVersions } from './app-version';

// Each version is newer than the one before it.
const ascending = [
  'no version', // counts as 0.0.0
  '0.5.6-beta.1',
  '0.5.6-beta.2',
  '0.5.6-beta.10',
  '0.5.6-beta.10.1',
  '0.5.6-beta.rc',
  '0.5.6-rc.1',
  '0.5.6',
  '0.9.0',
  '0.10.0',
  '1.0.0',
];

test('orders versions', () => {
  for (const [i, a] of ascending.entries()) {
    for (const [j, b] of ascending.entries()) assert.equal(compareAppVersions(a, b), Math.sign(i - j), `${a} and ${b}`);
  }
});

test('ignores blanks around a version, and takes what it cannot read as 0.0.0', () => {
  assert.equal(compareAppVersions(' 1.2.3 ', '1.2.3'), 0);
  for (const text of ['0.5', '1.0.0+build', '']) assert.equal(compareAppVersions(text, '0.0.0'), 0, text);
});
