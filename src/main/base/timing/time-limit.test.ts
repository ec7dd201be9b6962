import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import { withTimeLimit } from './time-limit';
import { systemTimers } from './timers';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.restoreAllMocks().useRealTimers());

const ask = (answersAfterMs: number) => {
  const answer = new Promise<string>((resolve) => setTimeout(resolve, answersAfterMs, 'answer'));
  return withTimeLimit(systemTimers, 5_000, answer, () => 'late');
};
function standStill(forMs: number) {
  const { now } = performance;
  vi.spyOn(performance, 'now').mockImplementation(() => now.call(performance) + forMs);
}

const cases: Array<[string, answersAfterMs: number, stoodStillMs: number, outcome: string]> = [
  ['in time', 4_900, 0, 'answer'],
  ['too late', 5_100, 0, 'late'],
  ['right after the computer has stood still', 5_100, 60_000, 'answer'],
  ['never, also after the computer has stood still', 60_000, 60_000, 'late'],
];
for (const [name, answersAfterMs, stoodStillMs, outcome] of cases) {
  test(`an answer ${name}`, async () => {
    const asked = ask(answersAfterMs);
    standStill(stoodStillMs);
    await vi.advanceTimersByTimeAsync(8_000);
    assert.equal(await asked, outcome);
  });
}
