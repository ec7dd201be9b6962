/*
 * Runs the journal against a real temporary folder, with a clock moved by hand and a fake keyring
 * that only reverses bytes. Calling `open` again on the same folder plays a restart: the second
 * journal sees just what the first has written. The tests cover age, scope, refused ids, a missing
 * or damaged key, and the limit on entries.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger as log } from '../../../base/logging/logger';
import { createSentJournal } from './sent-journal';

const BUDI = randomUUID();
const BY_BUDI = { kind: 'member', id: BUDI } as const;
const BY_AI = { kind: 'ai', id: null } as const;
const MONTH_MS = 30 * 24 * 60 * 60_000;

function setup({ hasKeyring = true } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'sent-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const timers = createManualTimers(1_800_000_000_000);
  // Reversing is enough to tell sealed bytes from plain ones: a key file that did not go through
  // `encrypt` turns into text that is not JSON.
  const secrets = {
    isAvailable: () => hasKeyring,
    encrypt: (text: string) => Buffer.from(text).reverse(),
    decrypt: (bytes: Uint8Array) => Buffer.from(bytes).reverse().toString(),
  };
  const open = () => createSentJournal({ folder, secrets, now: timers.monotonicMs, timers, log });
  return { folder, timers, open, journal: open() };
}

test('remembers who has sent a message for a month, and nothing of the message', () => {
  const { folder, timers, open, journal } = setup();
  expect(journal.lookup('wa-1', 'false_628120@c.us_ABC')).toBeNull();
  expect(readdirSync(folder)).toEqual([]);

  journal.record('wa-1', 'false_628120@c.us_ABC', BY_AI);
  journal.record('wa-1', 'false_628120@c.us_ABC', BY_BUDI);
  journal.record('tg-1', '17', BY_AI, 'sari');
  // An id in capitals does not match the UUID pattern, so this record is dropped and the lookup of
  // 18 gives null.
  journal.record('tg-1', '18', { kind: 'member', id: BUDI.toUpperCase() }, 'sari');
  // The write is due 500 ms after the first record; opened earlier, the second journal would find
  // no file.
  timers.advance(500);
  const again = open();
  const lookUp = () => [
    again.lookup('wa-1', 'false_628120@c.us_ABC'),
    again.lookup('tg-1', '17', 'sari'),
    again.lookup('tg-1', '17', 'budi'),
    again.lookup('tg-1', '18', 'sari'),
  ];
  expect(lookUp()).toEqual([BY_BUDI, BY_AI, null, null]);
  const written = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  expect(written.join()).not.toMatch(/628120|sari|tg-1/);
  // 500 ms have passed already, so this stops 1 ms short of a month. The next single millisecond
  // reaches the limit, and at the limit an entry counts as expired.
  timers.advance(MONTH_MS - 501);
  expect(lookUp()[0]).toEqual(BY_BUDI);
  timers.advance(1);
  expect(lookUp()).toEqual([null, null, null, null]);
});

test('without a keyring nothing is kept; a lost or cleared key makes all that was kept unreadable', () => {
  const bare = setup({ hasKeyring: false });
  bare.journal.record('wa-1', 'a', BY_AI);
  bare.timers.advance(1_000);
  expect([bare.journal.lookup('wa-1', 'a'), readdirSync(bare.folder)]).toEqual([null, []]);

  const { folder, journal, open } = setup();
  journal.record('wa-1', 'a', BY_AI);
  journal.flush();
  // Backwards this is no JSON, so the key is set aside and the journal emptied. The lookup makes
  // no new key; the next record does.
  writeFileSync(join(folder, 'team-sent.key'), 'foreign');
  const damaged = open();
  expect(damaged.lookup('wa-1', 'a')).toBeNull();
  damaged.record('wa-1', 'b', BY_BUDI);
  expect(damaged.lookup('wa-1', 'b')).toEqual(BY_BUDI);
  damaged.clear();
  damaged.record('wa-1', 'c', BY_AI);
  expect([damaged.lookup('wa-1', 'b'), damaged.lookup('wa-1', 'c')]).toEqual([null, BY_AI]);
});

test('holds the newest 5000', () => {
  const { journal } = setup();
  // That makes 5001 records, one too many, so m0 is the one that goes.
  for (let count = 0; count <= 5_000; count++) journal.record('wa-1', `m${count}`, BY_AI);
  expect([journal.lookup('wa-1', 'm0'), journal.lookup('wa-1', 'm1')]).toEqual([null, BY_AI]);
});
