/*
 * Forcing one setting off keeps foreign entries, drops blanks and an earlier value, and puts it
 * last.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { withDnsPrefetchDisabled } from './dns-prefetch';

test('the other settings of the renderer stay', () => {
  assert.equal(withDnsPrefetchDisabled(''), 'dnsPrefetchingEnabled=false');
  assert.equal(withDnsPrefetchDisabled('a=1,,dnsPrefetchingEnabled=true,b'), 'a=1,b,dnsPrefetchingEnabled=false');
});
