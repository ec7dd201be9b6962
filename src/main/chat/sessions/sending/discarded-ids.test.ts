/*
 * Checks the limits of the list of discarded sends with a clock set by hand, then its sealed form
 * in a temporary folder. The second test opens several lists on the same folder and switches the
 * keyring off and on between them, so what one list knows of another comes through the file.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { memoryDiscardedIds, persistedDiscarded } from './discarded-ids';

const id = (digit: string) => digit.repeat(32);
const silent = { debug() {}, info() {}, warn() {}, error() {}, child: () => silent };

test('forgets the oldest, and all after a week', () => {
  let now = 0;
  const list = memoryDiscardedIds(() => now, 2, 100);
  // With room for two, the third entry pushes out the first.
  for (const digit of ['1', '2', '3']) list.add('chat', digit);
  expect(['1', '2', '3'].map((one) => list.has('chat', one))).toEqual([false, true, true]);
  // The entries date from 0 and live 100, so at 101 they are past their time; at 100 they would
  // still be there.
  now = 101;
  expect(list.entries()).toEqual([]);
});

test('a list that waited for the keyring joins the new one, and is not written over', () => {
  const folder = mkdtempSync(join(tmpdir(), 'hv-discarded-'));
  let hasKeyring = true;
  const open = () =>
    persistedDiscarded({
      folder,
      secrets: {
        isAvailable: () => hasKeyring,
        encrypt: (text) => Buffer.from(text),
        decrypt: (bytes) => Buffer.from(bytes).toString(),
      },
      now: () => 1_000,
      log: silent,
    });
  open().add(id('c'), id('1'));
  hasKeyring = false;
  const late = open();
  // This id stays in memory, because without a keyring nothing is read or written.
  late.add(id('c'), id('2'));
  hasKeyring = true;
  // The id is not in the list, so nothing is saved; the call serves to read the file and join its
  // entry to the waiting one.
  late.remove(id('f'));
  const again = open();
  expect([again.has(id('c'), id('1')), late.has(id('c'), id('2'))]).toEqual([true, true]);
  // Both entries belong to this conversation, and a list that becomes empty deletes its file.
  late.removeConversation(id('c'));
  expect(existsSync(join(folder, 'discarded.bin'))).toBe(false);
  rmSync(folder, { recursive: true });
});
