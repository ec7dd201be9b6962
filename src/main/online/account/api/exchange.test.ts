/*
 * Checks that the limit of exchange measures silence and not the total time. The fake fetch moves
 * the manual timers itself before each letter it sends or returns, so no real time passes.
 */
import { expect, test } from 'vitest';
import type { FetchOptions, FetchResponse } from '../../../../host/api';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { exchange } from './exchange';

test.each([
  [9_000, { sent: 1 }],
  [10_000, null],
])('a network that moves something every %i ms, with a limit of ten seconds', async (pauseMs, expected) => {
  const timers = createManualTimers();
  const fetch = async (_: string, { body, onSending, signal }: FetchOptions = {}) => {
    const pass = () => {
      timers.advance(pauseMs);
      if (signal?.aborted) throw new Error('aborted');
    };
    async function* answer() {
      for (const letter of String(body)) {
        pass();
        yield Buffer.from(letter);
      }
    }
    // The body {"sent":1} has ten letters and is echoed as the answer. Pauses of 9 s add up to 180
    // s and still succeed, because each letter restarts the limit; a pause of 10 s reaches it
    // before the first letter is out.
    for (const _part of String(body)) {
      pass();
      onSending?.();
    }
    return { status: 200, header: () => null, body: answer() } as unknown as FetchResponse;
  };
  const access = { fetch, apiUrl: 'http://localhost', timers, now: Date.now };
  const asked = exchange(access, { method: 'PUT', path: '/', body: { sent: 1 }, limitMs: 10_000, maxBytes: 100 });
  expect(
    await asked.then(
      ({ json }) => json,
      () => null,
    ),
  ).toEqual(expected);
});
