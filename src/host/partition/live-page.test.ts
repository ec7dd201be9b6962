/*
 * Counts the blank pages that are open while commands arrive every five seconds on a fake clock,
 * first without a page of the site and then with one.
 */
import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { PartitionBrowser, Target } from '../browser/target';
import { createLivePage } from './live-page';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const createTarget = () => ({ isGone: false, onGone: () => () => {} }) as unknown as Target;

test('the blank page closes soon after it was needed, however busy the pages of the site are', async () => {
  let open = 0;
  const openKeeper = async () => {
    open++;
    return { id: 1, target: createTarget(), close: async () => void open-- };
  };
  const browser = { whenReady: async () => {}, openKeeper } as Partial<PartitionBrowser> as PartitionBrowser;
  const livePage = createLivePage({ partition: 'persist:chat', browser });
  const look = () => livePage.use(async () => {});

  // Each look finds the blank page, stops its ten-second timer and starts a new one, so the last
  // look, at 15 s, puts the closing at 25 s.
  for (let second = 0; second < 20; second += 5) {
    await look();
    await vi.advanceTimersByTimeAsync(5_000);
    assert.equal(open, 1, 'kept while it is needed');
  }
  // From here on looks find this page first and leave the running timer alone, so it fires at 25
  // s, within the second loop.
  livePage.add(createTarget());
  for (let second = 0; second < 20; second += 5) {
    await look();
    await vi.advanceTimersByTimeAsync(5_000);
  }
  assert.equal(open, 0);
});
