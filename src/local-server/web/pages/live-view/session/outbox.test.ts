import { afterEach, expect, test, vi } from 'vitest';
import { createOutbox } from './outbox';

const mods = { s: false, c: false, a: false, m: false };
afterEach(() => vi.useRealTimers());

test('a burst leaves in its order and under the rate, and what waited is merged without loss', () => {
  vi.useFakeTimers();
  const sent: Array<{ channel: string; atMs: number; t: string; s?: string; dy?: number }> = [];
  const outbox = createOutbox((channel, text) => sent.push({ channel, atMs: Date.now(), ...JSON.parse(text) }));
  const letters = 'abcdefghij'.repeat(20);

  for (let count = 0; count < 100; count++) outbox.send({ t: 'k', a: 'down', key: 'Tab', code: 'Tab', mods });
  for (const s of letters) outbox.send({ t: 'text', s });
  for (let count = 0; count < 30; count++) outbox.send({ t: 'w', x: 0, y: 0, dx: 0, dy: 10 });
  vi.runAllTimers();

  // The computer takes 80 keys at once, and 40 a second.
  expect(sent.slice(0, 100).every(({ atMs }, index) => index < 40 + ((atMs - sent[0]!.atMs) / 1_000) * 40)).toBe(true);
  expect(sent.slice(100)).toMatchObject([
    { channel: 'input', s: letters },
    { channel: 'move', dy: 300 },
  ]);
});
