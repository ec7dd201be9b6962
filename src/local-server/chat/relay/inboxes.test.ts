import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createClock } from '../../frame/clock';
import { openDatabase } from '../../frame/database';
import { createInboxes } from './inboxes';

const DEVICE = 'a'.repeat(64);
const MOST_BYTES = 100_000; // in the 20 seconds that a device waits for an answer, with 50 kbit/s

test('what waits for a device comes in order, and in pages that a poor network can carry', () => {
  const folder = mkdtempSync(join(tmpdir(), 'hv-inboxes-'));
  const database = openDatabase(folder);
  onTestFinished(() => {
    database.close();
    rmSync(folder, { recursive: true });
  });
  const inboxes = createInboxes({ database, clock: createClock(console.error), onError: console.error }, () => {});
  const texts = [...Array(300).fill('x'.repeat(500)), ...Array(30).fill('x'.repeat(6_000))];
  for (const [seq, data] of texts.entries()) {
    const sender = { accountId: 'b'.repeat(32), deviceId: 'c'.repeat(64), postId: 'd'.repeat(32) };
    const entry = { conversationId: 'e'.repeat(32), seq, kind: 'message', timeMs: 0, members: null, data } as const;
    inboxes.put({ ...sender, ...entry }, [DEVICE]);
  }
  const seen: number[] = [];
  for (let hasMore = true; hasMore; ) {
    const page = inboxes.read(DEVICE);
    expect(JSON.stringify(page).length).toBeLessThan(MOST_BYTES);
    seen.push(...page.entries.map(({ seq }) => seq));
    inboxes.drop(DEVICE, page.entries.at(-1)!.id);
    hasMore = page.hasMore;
  }
  expect(seen).toEqual([...texts.keys()]);
});
