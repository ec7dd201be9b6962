import assert from 'node:assert/strict';
import { test } from 'vitest';
import { CoreError } from '../../../shared/base/core-error';
import { errorClassOf } from './error-class';

const cases: Array<[thrown: unknown, name: string]> = [
  [new TypeError('private'), 'TypeError'],
  [new CoreError('code', 'private'), 'CoreError'],
  ['private', 'NonError'],
  [null, 'NonError'],
  [Object.create(null), 'Error'],
  [{ constructor: { name: 'private text' } }, 'Error'],
];
test('tells of an error nothing but its class', () => {
  for (const [thrown, name] of cases) assert.equal(errorClassOf(thrown), name);
});
