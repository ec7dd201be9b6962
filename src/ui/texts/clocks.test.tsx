// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { showScreen } from '../../testing/fixtures/shown-screen';
import { useNow } from './clocks';

test('a clock that nobody looked at for a minute shows the right time at once', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  const seen: number[] = [];
  await showScreen(() => {
    seen.push(useNow(1_000));
    return null;
  });
  expect(seen[0]).toBe(Date.now());
});
