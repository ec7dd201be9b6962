/*
 * Checks both ways in which addresses of this PC are removed: from the list of ICE candidates, and
 * from the text of a session description. The second test chains the two SDP functions, stripping
 * first and normalising the result.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { hubCandidates, normalizeSdpDefaultAddresses, stripSdpCandidateLines } from './live-view-address-filters';

test('the hub gets no address of this PC', () => {
  const entry = (address: string, rest: string) => ({
    candidate: `candidate:1 1 udp 5 ${address} 9000 typ ${rest}`,
    sdpMid: '0',
  });
  const [open, hidden, end] = [entry('8.8.8.8', 'host'), entry('abcd-1234.local', 'host'), { candidate: '' }];
  const relay = entry('8.8.4.4', 'relay raddr 192.168.1.20 rport 50000 generation 0');
  const all = [entry('192.168.1.20', 'host'), open, hidden, relay, { candidate: 'candidate:odd' }, end];
  // The public host address is dropped like the private one, and so is the unreadable candidate.
  // The relay stays with its raddr and rport blanked, and the empty end marker passes.
  assert.deepEqual(hubCandidates(all), [hidden, entry('8.8.4.4', 'relay raddr 0.0.0.0 rport 0 generation 0'), end]);
});

test('an answer loses every address', () => {
  // The first rtcp line stays because it stands before any media line, and port 0 stays because it
  // marks a disabled medium. Four other lines change.
  const lines: Array<[given: string, wanted: string | null]> = [
    ['a=rtcp:1 IN IP4 1.1.1.1', 'a=rtcp:1 IN IP4 1.1.1.1'],
    ['m=video 50000 UDP/TLS/RTP/SAVPF 96', 'm=video 9 UDP/TLS/RTP/SAVPF 96'],
    ['c=IN IP4 192.168.1.20', 'c=IN IP4 0.0.0.0'],
    ['a=rtcp:50001 IN IP4 192.168.1.20', 'a=rtcp:9 IN IP4 0.0.0.0'],
    ['a=candidate:1 1 udp 5 192.168.1.20 9000 typ host', null],
    ['a=end-of-candidates', null],
    ['m=audio 0 RTP/AVP 0', 'm=audio 0 RTP/AVP 0'],
    ['c=IN ip6 fe80::1', 'c=IN IP6 ::'],
  ];
  const stripped = stripSdpCandidateLines(lines.map(([given]) => given).join('\n'));
  assert.equal(stripped.removed, 2);
  assert.deepEqual(normalizeSdpDefaultAddresses(stripped.sdp), {
    sdp: lines.flatMap(([, wanted]) => wanted ?? []).join('\r\n'),
    changed: 4,
  });
});
