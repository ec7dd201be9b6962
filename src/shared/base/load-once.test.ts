import assert from 'node:assert/strict';
import { test } from 'vitest';
import { loadOnce } from './load-once';

test('first uses at the same time share one load, and after a failure the next one tries again', async () => {
  const answers = [Promise.reject(new Error('gone')), Promise.resolve('loaded')];
  const load = loadOnce(() => answers.shift()!);
  const outcomes = await Promise.allSettled([load(), load()]);
  assert.deepEqual(
    outcomes.map(({ status }) => status),
    ['rejected', 'rejected'],
  );
  assert.deepEqual(await Promise.all([load(), load()]), ['loaded', 'loaded']);
});
