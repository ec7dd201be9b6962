/*
 * Feeds made-up chat rows to the tracker and checks what it tells: a snapshot first, then deltas,
 * or null when nothing is new. Each reading is compared with the one before, so the calls within a
 * test build on each other and their order matters. The tracker and the expected ids share one
 * keys object, since another would give other ids.
 */
import { expect, test } from 'vitest';
import type { ChatListRow } from '../../../../shared/assistant/page-operations';
import { INBOX_CHAT_ID_PATTERN } from '../../../../shared/online/hub-frames';
import { createInboxKeys } from './inbox-keys';
import { InboxRowTracker } from './row-tracker';

const keys = createInboxKeys();
const row = (chat: string, unread = 0, more: Partial<ChatListRow> = {}): ChatListRow => {
  return { chat, unread, preview: null, time: null, mine: false, muted: false, ...more };
};
const idOf = (chat: string, dup = 0) => keys.rowId('shop', chat, dup);

function setup(maxRows?: number) {
  const tracker = new InboxRowTracker('shop', keys, maxRows);
  // Rises with each call, so that an earlier change has the lower time; which read row gives way
  // depends on it.
  let at = 0;
  const apply = (rows: ChatListRow[], unread = 1) =>
    tracker.apply({ rows, unread, unreadUnit: 'chats', complete: true, at: ++at });
  return { tracker, apply };
}

test('an id depends on the run, the service and the kind of thing', () => {
  const others = [keys.rowId('home', 'a', 0), keys.rowKey('shop', 'a'), keys.messageKey('shop', 'a')];
  const ids = [idOf('a'), idOf('a', 1), createInboxKeys().rowId('shop', 'a', 0), ...others];
  expect(new Set(ids).size).toBe(ids.length);
  for (const id of ids) expect(id).toMatch(INBOX_CHAT_ID_PATTERN);
});

test("names a row by the page's key, or else by its name and its place among its namesakes", () => {
  const keyed = (key: string) => row('Zoda', 1, { key });
  // Five rows give four ids. The repeated '7' and the key of 257 characters, one over the limit,
  // fall back to the name at places 0 and 1. The fourth name is empty once cleaned, so its row is
  // dropped.
  const rows = [keyed('7'), keyed('7'), keyed('x'.repeat(257)), row('\u202E \n', 1), row(' Zoda\u202E', 1)];
  const ids = setup()
    .apply(rows)
    ?.chats.map(({ id }) => id);
  expect(ids).toEqual([keys.rowKey('shop', '7'), idOf('Zoda'), idOf('Zoda', 1), idOf('Zoda', 2)]);
});

test('tells what is unread or has changed, and nothing twice', () => {
  const { tracker, apply } = setup();
  expect(apply([row('a', 3), row('b')])).toMatchObject({ kind: 'snapshot', chats: [{ chat: 'a' }] });
  // The unknown row stands below known ones, so it counts as scrolled into view.
  expect(apply([row('a', 3), row('b'), row('scrolled to')])).toBeNull();
  expect(apply([row('a'), row('b')])).toMatchObject({ chats: [{ chat: 'a', unread: 0 }], removed: [], order: null });
  expect(apply([row('new'), row('a')])).toMatchObject({ chats: [{ chat: 'new' }], order: [idOf('new'), idOf('a')] });
  expect(apply([row('new')])).toMatchObject({ chats: [], removed: [idOf('a')] });
  expect(apply([row('new')], 2)).toMatchObject({ kind: 'delta', unread: 2, chats: [], order: null });
  tracker.requestSnapshot();
  expect(apply([row('new')], 2)).toMatchObject({ kind: 'snapshot', chats: [{ chat: 'new' }] });
});

test('of too many rows the read ones give way, the oldest first; beyond that the list is not complete', () => {
  const { apply } = setup(2);
  apply([row('a', 1), row('b', 1)]);
  apply([row('a', 1), row('b')]);
  apply([row('a'), row('b')]);
  // b was read at 2 and a at 3, so b gives way to c.
  expect(apply([row('c', 1), row('a'), row('b')])).toMatchObject({ order: [idOf('c'), idOf('a')], complete: true });
  // Unread rows never give way: the third is cut off, which makes the list incomplete.
  expect(apply([row('c', 1), row('a', 1), row('b', 1)])).toMatchObject({ chats: [{ chat: 'a' }], complete: false });
});
