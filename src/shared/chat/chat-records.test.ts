// The conversions that the chat's records make on the way in.
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { HvChatDeviceViewSchema, HvChatIntegrityWarningSchema } from './chat-records';
import { failureFromRpcError } from './chat-result';
import { HVCHAT_ENGINE_EVENTS } from './engine-protocol';
import { HvChatBetaSchema } from './server-answers';

const id = 'a'.repeat(32);
const device = (label: string) => ({ device_id: id, label, is_self: false, added_at_ms: 0 });
const beta = { access: false, source: 'invite', quota_open: true, waitlisted: true, position: 12, revoked: true };
const message = {
  conversation_id: id,
  client_msg_id: id,
  seq: 1,
  sender_account_id: '00000000-0000-4000-8000-000000000000',
  sender_device_id: id,
  outgoing: false,
  sent_at_ms: 0,
  server_time_ms: 0,
  kind: 'text',
  text: '',
  reply_to: null,
  mentions: [],
  edited_at_ms: null,
  reactions: [],
  status: 'sent',
  failure: null,
  read_by: [],
  system: null,
  identity_pending: false,
  from_blocked: false,
};
const MessageEvent = HVCHAT_ENGINE_EVENTS['event.message'];

test.each<[string, v.GenericSchema, unknown, unknown]>([
  ['a label is cleaned', HvChatDeviceViewSchema, device(' My\u200B  \u202EP\tC '), device('My PC')],
  ['a label is measured before that', HvChatDeviceViewSchema, device('\u200B'.repeat(257)), null],
  ['an unknown warning', HvChatIntegrityWarningSchema, { kind: 'newer_kind', at_ms: 0 }, { kind: 'other', at_ms: 0 }],
  ['a malformed warning', HvChatIntegrityWarningSchema, { kind: 'Sender-gap', at_ms: 0 }, null],
  ['no source without access', HvChatBetaSchema, beta, { ...beta, source: null }],
  [
    'not revoked with access',
    HvChatBetaSchema,
    { ...beta, access: true, source: 'gift', waitlisted: false },
    { ...beta, access: true, source: null, waitlisted: false, position: null, revoked: false },
  ],
  ['notify inside a message', MessageEvent, { message: { ...message, notify: true } }, { message, notify: true }],
  [
    'notify beside it wins',
    MessageEvent,
    { message: { ...message, notify: true }, notify: false },
    { message, notify: false },
  ],
])('%s', (_, schema, received, expected) => {
  const read = v.safeParse(schema, received);
  expect(read.success ? read.output : null).toEqual(expected);
});

test.each([
  [-32_601, { detail: 'why' }, { error: 'internal' }],
  [1009, { retry_after_ms: 1e12 }, { error: 'rate_limited', retryAfterMs: 86_400_000 }],
  [1009, { retry_after_ms: -1 }, { error: 'rate_limited' }],
  [1016, { field: 'title' }, { error: 'invalid_argument', detail: 'title' }],
  [1016, { detail: 'Loud', field: 'title' }, { error: 'invalid_argument' }],
])('the engine’s error %d with %j', (code, data, failure) => {
  expect(failureFromRpcError(code, data)).toEqual({ ok: false, ...failure });
});
