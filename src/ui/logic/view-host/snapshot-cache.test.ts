import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createSnapshotCache } from './snapshot-cache';

test('keeps the last six pictures', () => {
  const cache = createSnapshotCache();
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f', 'a', 'g']) cache.remember(id, `picture of ${id}`, cache.token());
  assert.deepEqual([cache.get('a'), cache.get('b'), cache.get('g')], ['picture of a', null, 'picture of g']);
});

test('a picture begun before something was forgotten is not kept', () => {
  const cache = createSnapshotCache();
  const token = cache.token();
  cache.forget(['b']); // the service was locked meanwhile
  cache.remember('b', 'secret', token);
  assert.equal(cache.get('b'), null);
});
