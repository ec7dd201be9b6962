/*
 * Passes messages through encodeDesktopMessage and expects either JSON that parses back to the
 * same message or null. The table covers the rules for single fields and for fields that depend on
 * each other. The last test covers the size limit, which is measured on the finished text.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { encodeDesktopMessage, type LiveViewDesktopMessage } from './live-view-desktop-message';

const stats = {
  t: 'stats',
  fps: 29.9,
  kbps: 1_200,
  codec: 'vp9',
  path: 'p2p',
  relay_proto: null,
  rtt_ms: 20,
  limitation: 'none',
};
/**
 * Holds just the fields that version 2 adds, so the cases can spread it over the classic ones with
 * or without the version number.
 */
const statsV2 = {
  fps_src: 30,
  w: 1_280,
  h: 720,
  tier: 'hd',
  target: { w: 1_280, h: 720, fps: 30, kbps: 1_500 },
  enc: { impl: 'libvpx', hw: false, ms: 4.5, profile: null },
  pair: { local: 'host', remote: 'srflx', proto: 'udp' },
  avail_kbps: null,
  loss_pct: 0,
  nack: 0,
  pli: 1,
};
const lan = { candidate: 'candidate:1 1 udp 2122260223 192.168.1.2 50000 typ host generation 0', sdpMid: '0' };
const ice = { t: 'ice', ufrag: 'abcd', candidates: [lan] };

/**
 * These objects are typed unknown because many of them break the message type on purpose; the cast
 * in the loop lets them reach the runtime check.
 */
const cases: Array<[string, unknown, isSent: boolean]> = [
  ['an answer to a ping', { t: 'pong', ts: 12.5 }, true],
  ['an unlisted field', { t: 'pong', ts: 12.5, extra: 1 }, false],
  ['an unknown kind', { t: 'hello' }, false],
  ['copied text', { t: 'copy_result', s: '' }, true],
  ['a copy that failed', { t: 'copy_result', error: 'empty' }, true],
  ['a copy with both', { t: 'copy_result', s: 'a', error: 'empty' }, false],
  ['classic statistics', stats, true],
  ['new statistics', { ...stats, v: 2, ...statsV2 }, true],
  ['new statistics without their version', { ...stats, ...statsV2 }, false],
  ['new statistics with a gap', { ...stats, v: 2, ...statsV2, pli: undefined }, false],
  ['a feature twice', { t: 'auth_ok', v: 2, features: ['caps', 'caps'] }, false],
  ['an address that is not of the web', { t: 'open_url', id: 'a', url: 'file:///etc', kind: 'popup' }, false],
  ['an unknown reason', { t: 'ended', reason: 'bored' }, false],
  ['an address of this PC', ice, true],
  ['no address', { ...ice, candidates: [] }, false],
  ['a hidden address', { ...ice, candidates: [{ candidate: lan.candidate.replace('192.168.1.2', 'a.local') }] }, false],
  ['an address of another connection', { ...ice, candidates: [{ ...lan, usernameFragment: 'efgh' }] }, false],
];
for (const [name, message, isSent] of cases) {
  test(`${name} is ${isSent ? 'sent as it is' : 'not sent'}`, () => {
    const encoded = encodeDesktopMessage(message as LiveViewDesktopMessage);
    // Comparing the parsed text with the input also shows that no field was dropped or filled in
    // on the way.
    assert.deepEqual(encoded === null ? null : JSON.parse(encoded), isSent ? message : null);
  });
}

test('a message fills the channel to its last byte, and no further', () => {
  const emptyBytes = JSON.stringify({ t: 'copy_result', s: '' }).length;
  // The empty message takes 26 bytes and each "é" takes two, so 65,536 leaves 5,510 times "a".
  // That is 35,510 characters, below the 40,000 allowed for copied text, so only the byte limit
  // can refuse the longer message.
  const fill = (bytes: number) => 'é'.repeat(30_000) + 'a'.repeat(bytes - emptyBytes - 60_000);
  assert.ok(encodeDesktopMessage({ t: 'copy_result', s: fill(65_536) }));
  assert.equal(encodeDesktopMessage({ t: 'copy_result', s: fill(65_537) }), null);
});
