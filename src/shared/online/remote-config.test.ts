/*
 * Sends variations of one valid frame through the hint parser and compares only the named result
 * members.
 */
import { expect, test } from 'vitest';
import { parseConfigChangedFrame } from './remote-config';

test.for<[object, object]>([
  [{ spread_ms: 120_000 }, { ok: true, topics: { chat_beta: 3 }, ignored: 1, spreadMs: 30_000 }],
  [
    { scope: 'account', spread_ms: 5_000 },
    { ok: true, ignored: 2, spreadMs: 0 },
  ],
  [{}, { reason: 'invalid' }],
  [{ spread_ms: 0, topics: { chat_beta: 3, features: 0 } }, { reason: 'invalid' }],
  [{ spread_ms: 0, topics: {} }, { reason: 'invalid' }],
  [{ scope: 'planet' }, { reason: 'unknown_scope' }],
])('a hint with %j', ([fields, result]) => {
  // The row's fields are spread last and override the base, which has no `spread_ms`; so the row
  // `{}` is refused.
  const frame = { v: 1, type: 'config_changed', scope: 'global', topics: { chat_beta: 3, other: 9 }, ...fields };
  expect(parseConfigChangedFrame(frame, 100)).toMatchObject(result);
});
