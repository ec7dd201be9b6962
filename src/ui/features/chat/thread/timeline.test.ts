import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { HvChatIntegrityWarning } from '../../../../shared/chat/chat-records';
import type { ChatMessage } from '../store/chat-store';
import { localMessage } from '../store/pending-messages';
import { buildTimeline, estimateRowHeight } from './timeline';

const at = (text: string) => new Date(`2026-01-${text}`).getTime();

/** From "sari 05T10:00", or "me 05T10:00". */
function messages(...lines: string[]): ChatMessage[] {
  return lines.map((line, index) => {
    const [sender = '', time = '', kind = 'text'] = line.split(' ');
    const base = { conversation_id: 'c', client_msg_id: `m${index + 1}`, text: 'a', reply_to: null, mentions: [] };
    return {
      ...localMessage({ ...base, sent_at_ms: at(time) }),
      localOnly: false,
      seq: index + 1,
      sender_account_id: sender,
      outgoing: sender === 'me',
      kind: kind as ChatMessage['kind'],
    };
  });
}
const gap = (time: string): HvChatIntegrityWarning => ({ kind: 'sender_gap', at_ms: at(time) });

/** Messages as "m1", with "<" when they begin a run and ">" when they end one. */
const shown = (thread: Partial<Parameters<typeof buildTimeline>[0]>) =>
  buildTimeline({ messages: [], warnings: [], firstUnreadSeq: null, hasOlder: false, ...thread })
    .map((row) => (row.kind === 'message' ? `${row.first ? '<' : ''}${row.key}${row.last ? '>' : ''}` : row.kind))
    .join(' ');

test('messages of one person in a row belong together, until time, a day or a note parts them', () => {
  const list = messages('sari 05T10:00', 'sari 05T10:04:59', 'sari 05T10:09:59', 'me 05T10:10', 'me 05T10:10 system');
  assert.equal(shown({ messages: list }), 'date <m1 m2> <m3> <m4> system');
  assert.equal(shown({ messages: messages('sari 05T23:59', 'sari 06T00:01') }), 'date <m1> date <m2>');
});

test('the unread line stands before the first message of somebody else', () => {
  const list = messages('sari 05T10:00', 'me 05T10:01', 'sari 05T10:02', 'sari 05T10:03');
  assert.equal(shown({ messages: list, firstUnreadSeq: 2 }), 'date <m1> <m2> unread <m3 m4>');
  assert.equal(shown({ messages: list, firstUnreadSeq: 4 }), 'date <m1> <m2> <m3> unread <m4>');
});

test('a gap shows where it happened, once that part of the history is loaded', () => {
  const list = messages('sari 05T10:00', 'sari 05T10:02');
  const warnings = [gap('05T11:00'), gap('05T10:01'), gap('04T09:00'), { ...gap('05T10:01'), kind: 'other' as const }];
  assert.equal(shown({ messages: list, warnings, hasOlder: true }), 'loader date <m1> gap <m2> gap');
  assert.equal(shown({ messages: list, warnings }), 'date gap <m1> gap <m2> gap');
  assert.equal(shown({ warnings: [gap('05T10:00')], hasOlder: true }), 'loader gap');
});

test('guesses the height of a message from its text', () => {
  const heightOf = (text: string) => {
    const [message] = messages('sari 05T10:00');
    return estimateRowHeight({ kind: 'message', key: 'm1', message: { ...message!, text }, first: true, last: false });
  };
  assert.deepEqual(['a'.repeat(62), 'a'.repeat(63), 'a\nb'].map(heightOf), [60, 82, 82]);
});
