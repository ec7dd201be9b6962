import { expect, test } from 'vitest';
import { DEFAULT_HUB_LIMITS } from './hello';
import { parseHubFrame } from './hub-frame';

const ID = '0A1B2C3D-0000-4000-8000-000000000000';
const id = ID.toLowerCase();
const command = (fields: object) => ({
  type: 'command',
  command: { command_id: ID, type: 'app.status', expires_at: '2026-05-01T12:00:00+02:00', ...fields },
});
const config = (fields: object) => ({
  type: 'config_changed',
  scope: 'global',
  topics: { features: 2, other: 1 },
  ...fields,
});

test.each<[string, string | object, object]>([
  ['no JSON', 'hello', { kind: 'invalid', type: null, reason: 'JSON rusak' }],
  ['a list', '[]', { kind: 'invalid', type: null, reason: expect.stringContaining('(akar)') }],
  ['a version as text', { v: '1', type: 'hello' }, { kind: 'unknown', type: 'hello@v1' }],
  ['a version that cannot be written', { v: { toString: 1 }, type: 'hello' }, { kind: 'unknown' }],
  ['a type that every object has', { type: 'constructor' }, { kind: 'unknown' }],
  ['a hello without a device', { type: 'hello' }, { kind: 'invalid', type: 'hello' }],
  [
    'a hello with bad fields',
    {
      type: 'hello',
      device_id: 'd',
      server_time: '-5',
      limits: { ping_interval_s: 0, events_per_minute: 2 },
      features: 'all',
      config: null,
    },
    {
      hello: {
        serverTime: null,
        limits: { ...DEFAULT_HUB_LIMITS, eventsPerMinute: 2 },
        features: [],
        warnings: ['server_time', 'limits.ping_interval_s', 'features', 'config'].map(
          (field) => `${field} tidak valid`,
        ),
      },
    },
  ],
  [
    'a bare command',
    command({ service: '', actor: null }),
    {
      command: {
        commandId: id,
        service: null,
        payload: {},
        origin: 'ai',
        deliveredAt: null,
        actor: { ok: true, actor: null },
        expiresAtMs: Date.UTC(2026, 4, 1, 10),
      },
    },
  ],
  [
    'a command that must be refused with an answer',
    command({ origin: 'admin', delivered_at: '1.5', actor: { kind: 'owner', id } }),
    { command: { origin: 'unknown', deliveredAt: 'invalid', actor: { ok: false } } },
  ],
  [
    "a member's command",
    command({ origin: 'web', actor: { kind: 'member', id: ID } }),
    { command: { actor: { actor: { id } } } },
  ],
  ['a command that expires at no time', command({ expires_at: '1.5' }), { kind: 'invalid', type: 'command' }],
  ['a short result_ack', { type: 'result_ack', command_id: ID }, { commandId: id, applied: true }],
  [
    'an inventory_ack with bad fields',
    { type: 'inventory_ack', status: 'fine', rejected: [{ index: 1, reason: 5 }], retry_after_s: -1 },
    { accepted: null, status: null, rejected: [{ index: 1, reason: '' }], retryAfterS: null },
  ],
  [
    'an event_ack with a bad message',
    { type: 'event_ack', event_id: 'e', status: 's', message: 1 },
    { eventId: 'e', message: null },
  ],
  ['a long spread', config({ spread_ms: 90_000 }), { kind: 'config_changed', spreadMs: 30_000, ignored: 1 }],
  [
    'a size in bytes, not letters',
    config({ more: '€'.repeat(1_400) }),
    { kind: 'config_changed_ignored', reason: 'too_large' },
  ],
  ['an unknown step of live view', { type: 'live_view', op: 'ping' }, { reason: 'unknown_op', detail: 'ping' }],
  [
    'an end for an unknown reason',
    { type: 'live_view', op: 'end', sid: id, reason: 'new' },
    { frame: { reason: 'error' } },
  ],
])('%s', (_, frame, parsed) => {
  expect(parseHubFrame(typeof frame === 'string' ? frame : JSON.stringify({ v: 1, ...frame }))).toMatchObject(parsed);
});
