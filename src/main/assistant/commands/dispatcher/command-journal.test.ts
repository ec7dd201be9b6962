import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { nullLogger } from '../../../base/logging/logger';
import { CommandJournal, type CommandJournalOptions } from './command-journal';
import type { CommandJournalRecord } from './journal-record';
import { toJsonSafe } from './json-safe';

const EXPIRY = Date.parse('2030-01-01T00:00:00Z');

/** Five records, numbered in this order: acknowledged, unacknowledged, queued earlier, queued now, running. */
function setup(hardCap: number) {
  const folder = mkdtempSync(join(tmpdir(), 'hv-journal-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const open = (fs: CommandJournalOptions['fs'] = {}) =>
    new CommandJournal({ path: join(folder, 'journal.json'), now: Date.now, log: nullLogger, hardCap, fs });
  const journal = open();
  const kinds: Array<Partial<CommandJournalRecord>> = [
    { resultAcked: true },
    { result: { ok: true, result: 'two\nlines' } },
    { state: 'queued', sessionId: 'earlier' },
    { state: 'queued' },
    { state: 'running' },
  ];
  kinds.forEach((kind, index) => {
    journal.put({
      commandId: `00000000-0000-4000-8000-00000000000${index + 1}`,
      state: 'done',
      sessionId: 'now',
      resultAcked: false,
      expiresAt: new Date(EXPIRY).toISOString(),
      receivedAt: new Date(index).toISOString(),
      ...kind,
    });
  });
  return { journal, open };
}

test.each([
  [5, 120_000, '12345'],
  [5, 120_001, '1245'],
  [5, 300_000, '1245'],
  [5, 300_001, '245'],
  [1, 120_000, '2345'],
  [1, 120_001, '45'],
])('with room for %i, %i ms after their expiry, records %s are left', (hardCap, lateMs, left) => {
  const { journal, open } = setup(hardCap);
  journal.prune(EXPIRY + lateMs, 'now');
  expect(
    journal
      .all()
      .map(({ commandId }) => commandId.at(-1))
      .join(''),
  ).toBe(left);
  expect(open().all()).toEqual(journal.all());
});

test('a journal that cannot be deleted says so, and the next write leaves nothing of it', () => {
  const { open } = setup(5);
  const remove = () => {
    throw new Error('EPERM');
  };
  const stuck = open({ remove });
  expect(() => stuck.erase()).toThrow('EPERM');
  expect(open().all()).toHaveLength(5);
  stuck.flush();
  expect(open().all()).toEqual([]);
});

test('a result is made safe to store, or refused', () => {
  const twice = { n: Number.NaN };
  expect(toJsonSafe({ 'a\0': ['\uD800😀', undefined, 1n, twice, twice], gone() {}, at: new Date(0) })).toEqual({
    a: ['\uFFFD😀', null, '1', { n: null }, { n: null }],
    at: '1970-01-01T00:00:00.000Z',
  });
  const circle: unknown[] = [];
  circle.push(circle);
  expect(() => toJsonSafe(circle)).toThrow('melingkar');
  expect(() => toJsonSafe([[[1]]], 2)).toThrow('terlalu dalam');
});
