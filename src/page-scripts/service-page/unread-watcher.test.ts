// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { UnreadReading } from './unread-counters';
import { startUnreadWatcher } from './unread-watcher';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setup(first: UnreadReading) {
  let reading = first;
  const reported: UnreadReading[] = [];
  startUnreadWatcher({
    read: () => reading,
    report(next) {
      reported.push(next);
    },
    findParts: () => [document.body],
  });
  return {
    reported,
    async change(next: UnreadReading, waitMs: number) {
      reading = next;
      document.body.append('.');
      await vi.advanceTimersByTimeAsync(waitMs);
    },
  };
}

test('reports a count that holds, and a zero only when it holds for long', async () => {
  const { reported, change } = setup({ count: 0 });
  await vi.advanceTimersByTimeAsync(2_900);
  await change({ count: 3 }, 400);
  await change({ count: 4 }, 150);
  await change({ count: 3 }, 2_500); // as before
  await change({ count: 0 }, 2_000); // the page loads its list again
  await change({ count: 3, unit: 'chats' }, 400);
  await change({ count: 0 }, 3_200);
  assert.deepEqual(reported, [{ count: 3 }, { count: 3, unit: 'chats' }, { count: 0 }]);
});
