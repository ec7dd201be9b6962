import assert from 'node:assert/strict';
import { test, vi } from 'vitest';
import { answerDialogs } from './dialogs';
import { requestSettings } from './page-settings';
import { createRateLimit } from './rate-limit';

test('a dialog is cut to what the core takes, and only so many are asked about', () => {
  const decide: Record<string, (detail: unknown) => boolean> = {};
  const asked: unknown[] = [];
  answerDialogs(
    { answer: (event, answer) => void (decide[event] = answer) },
    { ask: (_name, words) => (asked.push(words) > 0) as never },
  );
  decide['showDialog']?.(['confirm', 'x'.repeat(5_000)]);
  assert.deepEqual(asked.splice(0), [['confirm', `${'x'.repeat(2_047)}…`]]);
  const answers = Array.from({ length: 21 }, () => decide['mayOpenDialog']?.('alert'));
  assert.deepEqual([answers.at(-2), answers.at(-1), asked.length], [true, false, 20]);
});

test('a limit forgets what is long ago', () => {
  let now = 0;
  const mayGo = createRateLimit(2, 1_000, () => now);
  const passed = [0, 10, 20, 1_000, 1_005, 1_010].filter((time) => {
    now = time;
    return mayGo();
  });
  assert.deepEqual(passed, [0, 10, 1_000, 1_010]);
});

test('settings are asked for four times', async () => {
  vi.useFakeTimers();
  const times: number[] = [];
  const startedAt = Date.now();
  const settings = requestSettings({
    async request() {
      times.push(Date.now() - startedAt);
      throw new Error('not yet');
    },
  });
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  assert.equal(await settings, null);
  assert.deepEqual(times, [0, 500, 2_000, 6_000]);
});
