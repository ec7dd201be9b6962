import assert from 'node:assert/strict';
import { afterEach, beforeEach, onTestFinished, test, vi } from 'vitest';
import type { ProtocolTarget } from '../protocol/protocol';
import { createHangWatch, type WatchedPage } from './hang-watch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.restoreAllMocks().useRealTimers());

function setup() {
  const told: boolean[] = [];
  let answer = () => {};
  const target = {
    isGone: false,
    send: () =>
      new Promise<void>((resolve) => {
        answer = resolve;
      }),
  } as unknown as ProtocolTarget;
  const page: WatchedPage = { target, isShown: true, isWaiting: false, report: (isHung) => told.push(isHung) };
  const watch = createHangWatch({ pages: () => [page] });
  onTestFinished(watch.stop);
  watch.start();
  return { told, page, answer: () => answer() };
}

test('a shown page that stops answering is reported once, and again when it recovers', async () => {
  const { told, page, answer } = setup();
  await vi.advanceTimersByTimeAsync(5_000);
  page.isWaiting = true; // the person reads a question of the page
  await vi.advanceTimersByTimeAsync(60_000);
  assert.deepEqual(told, []);

  page.isWaiting = false;
  await vi.advanceTimersByTimeAsync(30_000);
  assert.deepEqual(told, [true]);
  answer();
  await vi.advanceTimersByTimeAsync(0);
  assert.deepEqual(told, [true, false]);
});

test('a page is not blamed for the time in which the application itself stood still', async () => {
  const { told } = setup();
  await vi.advanceTimersByTimeAsync(5_000); // it is asked
  const { now } = performance;
  vi.spyOn(performance, 'now').mockImplementation(() => now.call(performance) + 60_000);
  await vi.advanceTimersByTimeAsync(5_000);
  assert.deepEqual(told, []);
  await vi.advanceTimersByTimeAsync(10_000);
  assert.deepEqual(told, [true]);
});
