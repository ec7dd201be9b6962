/*
 * Feeds whole call frames to callFrameProblems and compares the exact list of problems, which is
 * empty when no rule is broken. The helpers call and frame build a valid frame, and the cases
 * change a few of its fields. The last test fills a frame to the byte limit and then goes one byte
 * past it.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { jsonBytes } from '../base/schema-rules';
import { type CallFrame, type CallWire, callFrameProblems } from './call-frame';

const call = (changes: Partial<CallWire> = {}): CallWire => ({
  id: 'call-0001',
  account: 'whatsapp-0a1b2c',
  service: 'whatsapp',
  state: 'ringing',
  kind: 'voice',
  direction: 'incoming',
  since: '2026-01-02T03:00:00Z',
  ended_reason: null,
  ...changes,
});
/**
 * In UTC this frame is sent at 03:05:00, five minutes after the default start of a call, so a
 * start at 03:05:01Z lies one second ahead of it.
 */
const frame = (...calls: CallWire[]): CallFrame => ({
  v: 1,
  type: 'call',
  seq: 1,
  at: '2026-01-02T10:05:00+07:00',
  calls,
});

/**
 * Digits of different scripts add up: three Arabic-Indic and four ASCII ones make the seven that
 * refuse a name, while "Room 123 456" has six.
 */
const cases: Array<[string, CallFrame, string[]]> = [
  ['a ringing call', frame(call()), []],
  ['two accounts ringing', frame(call(), call({ id: 'call-0002', account: 'telegram-0a1b2c' })), []],
  [
    'one account ringing twice',
    frame(call(), call({ id: 'call-0002' })),
    ['calls: ≤ 1 ringing + 1 active per akun (whatsapp-0a1b2c)'],
  ],
  ['one account ringing during a call', frame(call(), call({ id: 'call-0002', state: 'active' })), []],
  ['an id twice', frame(call(), call({ state: 'active' })), ['calls: id ganda']],
  ['a start in the future', frame(call({ since: '2026-01-02T03:05:01Z' })), ['calls.0.since: since > at']],
  ['a start a day ago', frame(call({ since: '2026-01-01T03:04:59Z' })), ['calls.0.since: at − since > 24 jam']],
  [
    'an end without a reason',
    frame(call({ state: 'ended' })),
    ['calls.0.ended_reason: ended_reason wajib ⇔ state ended'],
  ],
  ['an emoji name of 64 characters', frame(call({ caller: '😀'.repeat(64) })), []],
  ['a name with six digits', frame(call({ caller: 'Room 123 456' })), []],
  ['a name that is a number', frame(call({ caller: 'Budi ٠١٢ 3456' })), ['calls.0.caller: caller tidak sah']],
  ['a name with a blank at its end', frame(call({ caller: 'Budi ' })), ['calls.0.caller: caller tidak sah']],
];
for (const [name, sent, problems] of cases) test(name, () => assert.deepEqual(callFrameProblems(sent), problems));

test('a frame must not grow beyond what the hub takes', () => {
  const calls = Array.from({ length: 8 }, (_, index) =>
    call({ id: `call-000${index}`, account: `${index}${'a'.repeat(40)}`, caller: '😀'.repeat(60) }),
  );
  const full = frame(...calls);
  // The frame holds these same call objects, so each longer account also grows full, and the next
  // pass measures the room still left.
  for (const one of calls) {
    one.account += 'x'.repeat(Math.min(80, 4_096 - jsonBytes(full)));
  }
  assert.equal(jsonBytes(full), 4_096);
  assert.deepEqual(callFrameProblems(full), []);

  calls[7]!.account += 'x';
  assert.deepEqual(callFrameProblems(full), ['frame > 4 KiB']);
});
