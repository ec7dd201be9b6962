import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isContractStub, markContractStub } from './substitute';

test('a substitute is told from a real service, which may look the same', () => {
  const substitute = markContractStub({ status: () => 'off' });
  assert.deepEqual([substitute, { ...substitute }, null, undefined, 'team'].map(isContractStub), [
    true,
    false,
    false,
    false,
    false,
  ]);
});
