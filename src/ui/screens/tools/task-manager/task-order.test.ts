/*
 * Feeds decideTaskOrder one list of figures after another and checks that rows swap only when a
 * figure crosses a 32 MB step.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { decideTaskOrder } from './task-order';

const measured = (memory: Record<string, number>) =>
  Object.entries(memory).map(([serviceId, memoryMB]) => ({ serviceId, memoryMB, cpuPercent: 0, pid: 1 }));

test('a row moves only when its memory has clearly changed', () => {
  const ids = ['asleep', 'a', 'b'];
  const first = decideTaskOrder(ids, measured({ a: 100, b: 120 }), []);
  assert.deepEqual(first, ['a', 'b', 'asleep']);
  // 100, 97, 120 and 127 all lie in step 3 (96 to 127), while 130 below reaches step 4.
  assert.deepEqual(decideTaskOrder(ids, measured({ a: 97, b: 127 }), first), first);
  assert.deepEqual(decideTaskOrder(ids, measured({ a: 100, b: 130 }), first), ['b', 'a', 'asleep']);
  assert.deepEqual(decideTaskOrder(['new', 'b', 'a'], measured({ a: 100, b: 100, new: 100 }), first), [
    'a',
    'b',
    'new',
  ]);
});
