/*
 * Feeds messages through `parseViewerMessage` as JSON text, the way a data channel delivers them,
 * and compares the whole answer. The shared samples sit on the edge of what is accepted, and the
 * cases spread them and change one field, so a refusal points at that field.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { parseViewerMessage } from './live-view-viewer-message';

const mods = { s: false, c: false, a: false, m: false };
const move = { t: 'm', a: 'move', x: 1.002, y: 0, mods };
const vp8 = { codec: 'vp8', hw: null };
const prefs = {
  t: 'prefs',
  v: 2,
  quality: 'auto',
  fit: 'pas',
  zoom: 1,
  max_fps: 60,
  decode: [vp8],
  lan_direct: true,
  fast_start: true,
  relay_cap_kbps: 6000,
  stats_ms: 2000,
};

/**
 * 4096 emoji are 8192 UTF-16 units yet pass, because the limit counts code points. 30,000 euro
 * signs take 90,000 bytes in UTF-8, three each. The text "null" is valid JSON, so it fails at the
 * schema with 'invalid', not with 'json'.
 */
const cases: Array<[string, channel: string, unknown, outcome: string]> = [
  ['the longest text', 'input', { t: 'text', s: '😀'.repeat(4096) }, 'ok'],
  ['a text that is too long', 'input', { t: 'text', s: 'a'.repeat(4097) }, 'invalid'],
  ['a paste of nothing', 'input', { t: 'cmd', n: 'paste', s: '' }, 'ok'],
  ['a paste without its text', 'input', { t: 'cmd', n: 'paste' }, 'invalid'],
  ['a copy with a text', 'input', { t: 'cmd', n: 'copy', s: 'a' }, 'invalid'],
  ['a move', 'move', move, 'ok'],
  ['a move on the wrong channel', 'input', move, 'invalid'],
  ['a move outside the view', 'move', { ...move, x: 1.0021 }, 'invalid'],
  ['a PIN on the wrong channel', 'move', { t: 'pin', pin: '135790' }, 'invalid'],
  ['preferences', 'input', prefs, 'ok'],
  ['a codec twice', 'input', { ...prefs, decode: [vp8, vp8] }, 'invalid'],
  ['a looser input policy', 'input', { ...prefs, input_policy: 'shared' }, 'invalid'],
  ['too many bytes', 'input', { t: 'alive', more: '€'.repeat(30_000) }, 'too_large'],
  ['nothing', 'input', null, 'invalid'],
];
for (const [name, channel, message, outcome] of cases) {
  test(`${name}: ${outcome}`, () => {
    const parsed = parseViewerMessage(channel, JSON.stringify(message));
    assert.deepEqual(parsed, outcome === 'ok' ? { ok: true, channel, msg: message } : { ok: false, reason: outcome });
  });
}

test('drops unknown fields, and refuses what is not JSON', () => {
  assert.deepEqual(parseViewerMessage('move', JSON.stringify({ ...move, b: 'left' })), {
    ok: true,
    channel: 'move',
    msg: move,
  });
  // An empty text makes `JSON.parse` throw, which is the path to 'json'.
  assert.deepEqual(parseViewerMessage('input', ''), { ok: false, reason: 'json' });
});
