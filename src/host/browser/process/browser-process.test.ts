import assert from 'node:assert/strict';
import { test } from 'vitest';
import { hasProfile } from './browser-process';

const cases: Array<[string, string, boolean]> = [
  ['as it was started', 'chromium\0--no-first-run\0--user-data-dir=/home/ann/data\0--type=x\0', true],
  ['as the browser rewrites it', 'chromium --no-first-run --user-data-dir=/home/ann/data', true],
  ['a longer folder', 'chromium --user-data-dir=/home/ann/data2 --type=x', false],
  ['another program', 'vim\0/home/ann/data\0', false],
];
for (const [name, commandLine, expected] of cases) {
  test(`knows the browser of a profile: ${name}`, () => {
    assert.equal(hasProfile(commandLine, '/home/ann/data'), expected);
  });
}
