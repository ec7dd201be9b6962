import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { resolveFirstPort, usualPort } from './server-port';

test('the first person of a computer has the usual port, and everybody else one of their own', () => {
  expect([0, 1_000, undefined].map(resolveFirstPort)).toEqual([48_620, 48_620, 48_620]);
  const others = Array.from({ length: 200 }, (_, index) => resolveFirstPort(1_001 + index));
  expect(new Set(others).size).toBe(others.length);
  // Beside those that Linux gives to any program.
  expect([Math.min(...others) > 60_999, Math.max(...others) < 65_536]).toEqual([true, true]);
});

test.each<[string, Record<string, string>, number]>([
  ['that has written its port down', { port: '53211', 'server.db': '' }, 53_211],
  ['from before each one wrote it down', { 'server.db': '' }, 48_620],
  ['whose note is damaged', { port: '53211\0', 'server.db': '' }, 48_620],
])('a server %s stays where assistants know it', (_, files, port) => {
  const folder = mkdtempSync(join(tmpdir(), 'server-port-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  expect(usualPort(folder, 1_001)).toBe(port);
});
