import assert from 'node:assert/strict';
import { safeParse } from 'valibot';
import { test } from 'vitest';
import {
  AppUpdatePayloadSchema,
  type InboxChat,
  type InboxFrame,
  inboxFrameProblems,
  parseUpdateAvailableFrame,
} from './hub-frames';

const row = (changes: Partial<InboxChat> = {}): InboxChat => ({
  id: 'chat-0001',
  chat: 'Keluarga',
  unread: 2,
  preview: 'Sampai nanti',
  time: '10.05',
  ...changes,
});
const frame = (changes: Partial<InboxFrame> = {}): InboxFrame => ({
  v: 1,
  type: 'inbox',
  account: 'whatsapp-0a1b2c',
  epoch: '0f8fad5b-d9cb-469f-a165-70867728950e',
  seq: 1,
  kind: 'snapshot',
  state: 'ok',
  reason: null,
  unread: 2,
  unread_unit: 'chats',
  complete: true,
  at: '2026-01-02T03:04:05.678Z',
  chats: [row()],
  removed: [],
  order: ['chat-0001'],
  ...changes,
});
const empty = { chats: [], order: [] };

const cases: Array<[string, Partial<InboxFrame>, string[]]> = [
  ['a snapshot', {}, []],
  ['a delta without an order', { kind: 'delta', order: null, removed: ['chat-0002'] }, []],
  ['a snapshot without an order', { order: null }, ['order: snapshot wajib order']],
  ['a snapshot that removes', { removed: ['chat-0002'] }, ['removed: snapshot: removed harus []']],
  ['an order that misses a row', { order: [] }, ['order: order snapshot = id semua baris']],
  [
    'an order with a row twice',
    { chats: [row(), row({ id: 'chat-0002' })], order: ['chat-0001', 'chat-0001'] },
    ['order: id ganda'],
  ],
  ['no inbox, without a reason', { ...empty, state: 'unavailable' }, ['reason: reason null ⇔ state ok']],
  ['no inbox, with rows', { state: 'unavailable', reason: 'loading' }, ['chats: snapshot unavailable tanpa baris']],
  ['a reason for nothing', { reason: 'loading' }, ['reason: reason null ⇔ state ok']],
  ['a name of 256 emoji', { chats: [row({ chat: '😀'.repeat(256) })] }, []],
  ['a name of 257 emoji', { chats: [row({ chat: '😀'.repeat(257) })] }, ['chats.0.chat: chat bukan printable 1–256']],
  [
    'a name with a line separator',
    { chats: [row({ chat: 'a\u2028b' })] },
    ['chats.0.chat: chat bukan printable 1–256'],
  ],
  ['a preview with a zero', { chats: [row({ preview: 'a\0' })] }, ['chats.0.preview: preview > 280 / U+0000']],
];
for (const [name, changes, problems] of cases) {
  test(name, () => assert.deepEqual(inboxFrameProblems(frame(changes)), problems));
}

test('names a problem without the text that has it', () => {
  const problems = inboxFrameProblems({ ...frame(), account: 'Budi Santoso', Rahasia: 1 });
  assert.equal(problems.length, 2);
  assert.ok(!problems.join().includes('Budi'));
});

test('reads an announced update and drops what it does not know', () => {
  const announced = {
    v: 1,
    type: 'update_available',
    announce_id: '0F8FAD5B-d9cb-469f-a165-70867728950e',
    version: '1.2.3-beta.1',
    jitter_s: 600,
    refresh_me: false,
  };
  assert.deepEqual(parseUpdateAvailableFrame({ ...announced, later: true }), announced);
  assert.equal(parseUpdateAvailableFrame({ ...announced, jitter_s: 601 }), null);
  assert.equal(parseUpdateAvailableFrame({ ...announced, announce_id: '1' }), null);
});

test('takes only a known wish for an update', () => {
  const isValid = (payload: unknown) => safeParse(AppUpdatePayloadSchema, payload).success;
  assert.deepEqual([{}, { install: 'ask' }, { install: 'now' }, { force: true }].map(isValid), [
    true,
    true,
    false,
    false,
  ]);
});
