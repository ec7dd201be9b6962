import { expect, test } from 'vitest';
import { AutomationError } from './errors';
import { pollUntil, unlessTimedOut } from './waits';

test("a failing page means 'not yet', an automation error ends the wait", async () => {
  const answers = [new Error('the page is loading'), 0, new AutomationError('failed', () => 'gone')];
  const probe = () => {
    const answer = answers.shift();
    if (answer instanceof Error) throw answer;
    return answer;
  };
  await expect(pollUntil(probe, { timeoutMs: 10_000, intervalMs: 10 })).rejects.toThrow('gone');
});

test("the end of the command's time is not taken for the end of one wait", async () => {
  const command = new AbortController();
  const { signal } = command;
  const wait = (timeoutMs: number) =>
    unlessTimedOut(
      pollUntil(() => false, { timeoutMs, signal }),
      signal,
    );
  expect(await wait(0)).toBeNull();
  const waiting = wait(60_000);
  command.abort(new AutomationError('timeout', 'commandTooLong'));
  await expect(waiting).rejects.toThrow('perintah melewati');
});
