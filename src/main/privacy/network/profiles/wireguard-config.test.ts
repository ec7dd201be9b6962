/*
 * Feeds whole configuration texts to the parser and compares what comes out. The first test sends
 * one untidy but valid text through, checks the canonical text and the summary, then parses the
 * canonical text again. The table after it pairs each broken text with the English message of the
 * issue that stops it, so the order of the parser's checks and its counting of lines are tested
 * along with the wording.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { makeKey } from '../../../../testing/fixtures/network/wireguard-peer';
import { parseWireguardConfig } from './wireguard-config';
import { wireguardIssueMessage } from './wireguard-issue';
import { wireguardPublicKey, ZERO_KEY } from './wireguard-key';

const [OWN_KEY, PEER_KEY] = [makeKey(), makeKey()];
const OWN = `[Interface]\nPrivateKey = ${OWN_KEY}\nAddress = 10.0.0.2\n`;
const peer = (key = makeKey()) => `[Peer]\nPublicKey = ${key}\nEndpoint = vpn.example:500\nAllowedIPs = ::/0\n`;
const manyRanges = Array.from({ length: 1_024 }, (_, at) => `1.0.${at >> 8}.${at & 255}`).join();

test('keeps what a tunnel needs in one form, and drops the rest', () => {
  const lines = [
    '\uFEFF; from the provider',
    '[ interface ] # main',
    'DNS = 192.0.2.53, corp.example., 198.51.100.53,',
    `Private Key\t= ${OWN_KEY}`,
    'Address = 10.0.0.2/32, 10.0.0.2/24',
    'address = FD00:0::2',
    'PostUp = rm -rf ~',
    'ListenPort = 500',
    '[PEER]',
    'AllowedIPs = 0.0.0.0/0, ::/0, ::/0',
    `PublicKey = ${PEER_KEY}`,
    `PresharedKey = ${ZERO_KEY}`,
    'Endpoint = VPN.Example:500',
    'PersistentKeepalive = OFF',
  ];
  const parsed = parseWireguardConfig(lines.join('\r\n'));
  assert.ok(parsed.ok);
  const dns = ['192.0.2.53', '198.51.100.53', 'corp.example'];
  // The escaped line feed after the DNS line and the real one behind it make the blank line
  // between the sections. Left out are the keepalive that is off and the second prefix of
  // 10.0.0.2.
  assert.equal(
    parsed.canonical,
    `[Interface]\nPrivateKey = ${OWN_KEY}\nAddress = 10.0.0.2/32, fd00::2\nDNS = ${dns.join(', ')}\n
[Peer]\nPublicKey = ${PEER_KEY}\nEndpoint = vpn.example:500\nAllowedIPs = 0.0.0.0/0, ::/0\n`,
  );
  assert.deepEqual(parsed.summary, { address: '10.0.0.2/32, fd00::2', endpoint: 'vpn.example:500', dns });
  // The canonical form must be a fixed point: reading it again gives the same result.
  assert.deepEqual(parseWireguardConfig(parsed.canonical), parsed);
});

test.each([
  ['The WireGuard configuration is empty.', '# nothing\n\n'],
  ['The WireGuard configuration is too large (max 16 KiB).', 'é'.repeat(8_193)],
  ['The configuration contains invalid characters (not a text file).', `${OWN}\0`],
  ['Line 1: key outside of a section; start with [Interface] or [Peer].', 'MTU = 1400'],
  ['Line 1: unknown section (only [Interface] and [Peer]).', '[Interface]x'],
  ['Line 4: the line must look like Key = Value.', `${OWN}Foo`],
  ['Line 4: unknown key constructor.', `${OWN}constructor = 1`],
  ['Line 4: unrecognized line.', OWN + OWN_KEY],
  ['Line 5: MTU appears more than once.', `${OWN}mtu = 1400\nMTU = 1400`],
  ['Line 4: the [Interface] section appears more than once.', OWN + OWN],
  ['Line 4: invalid MTU value.', `${OWN}MTU = 575`],
  ['Line 4: invalid Address value.', `${OWN}Address = 127.0.0.1/8`],
  ['Line 5: invalid Endpoint value.', `${OWN}[Peer]\nEndpoint = 0.0.0.0:500`],
  ['Line 5: PublicKey must not be all zeros.', OWN + peer(ZERO_KEY)],
  ['Line 5: PublicKey must be a base64 32-byte key (44 characters).', OWN + peer(PEER_KEY.slice(0, -1))],
  ['Line 9: too many AllowedIPs entries.', `${OWN}${peer()}[Peer]\nAllowedIPs = ${manyRanges}`],
  ['Line 68: too many [Peer] sections (max 64).', OWN + '[Peer]\n'.repeat(65)],
  ['The [Interface] section is missing.', peer()],
  ['The [Peer] section is missing.', OWN],
  ['PrivateKey is required.', '[Interface]'],
  ['[Peer] #2: Endpoint is required.', `${OWN}${peer()}[Peer]\nPublicKey = ${PEER_KEY}`],
  ["A peer's PublicKey equals the interface's own public key.", OWN + peer(wireguardPublicKey(OWN_KEY)!)],
  ['Two peers use the same PublicKey.', OWN + peer(PEER_KEY) + peer(PEER_KEY)],
  ['MTU must be at least 1280 when an IPv6 Address is used.', `${OWN}MTU = 1200\nAddress = fd00::2\n${peer()}`],
])('%s', (message, text) => {
  const parsed = parseWireguardConfig(text);
  // A text that parses yields true here, which equals no message, so a wrongly accepted text fails
  // its case.
  assert.equal(parsed.ok || wireguardIssueMessage(parsed.issue, 'en'), message);
});
