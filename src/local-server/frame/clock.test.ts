import { afterEach, expect, test, vi } from 'vitest';
import { createClock, DAY_MS, MINUTE_MS } from './clock';

afterEach(() => vi.useRealTimers());

test('an alarm that fell due while the computer slept rings soon after it wakes, and never early', () => {
  vi.useFakeTimers();
  const ring = vi.fn();
  createClock(console.error).after(DAY_MS, ring);
  vi.advanceTimersByTime(20 * MINUTE_MS);
  expect(ring).not.toHaveBeenCalled();

  vi.setSystemTime(Date.now() + 2 * DAY_MS); // the timers have not run meanwhile
  vi.advanceTimersByTime(5 * MINUTE_MS);
  expect(ring).toHaveBeenCalledOnce();
});
