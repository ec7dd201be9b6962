import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isSubstitute, markSubstitute } from './substitute';

test('a substitute is told from a real service, which may look the same', () => {
  const substitute = markSubstitute({ status: () => 'off' });
  assert.deepEqual([substitute, { ...substitute }, null, undefined, 'team'].map(isSubstitute), [
    true,
    false,
    false,
    false,
    false,
  ]);
});
