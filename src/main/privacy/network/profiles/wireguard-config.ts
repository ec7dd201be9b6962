// Reads the ".conf" text of a VPN provider strictly, into the one form that is stored and that the tunnel program gets.
import { WIREGUARD_MAX_BYTES, type WireguardSummary } from '../../../../shared/privacy/network-profile';
import { type WireguardIssue, WireguardRefusal } from './wireguard-issue';
import { wireguardPublicKey } from './wireguard-key';
import {
  INTERFACE_SETTINGS,
  type InterfaceDraft,
  PEER_SETTINGS,
  type PeerDraft,
  type Setting,
} from './wireguard-settings';

export type WireguardPeer = {
  readonly publicKey: string;
  readonly presharedKey: string | null;
  readonly endpoint: string;
  readonly allowedIps: readonly string[];
  /** In seconds; 0 is off. */
  readonly persistentKeepalive: number;
};
export type WireguardConfigRecord = {
  readonly privateKey: string;
  readonly addresses: readonly string[];
  /** The servers first, then the search domains. */
  readonly dns: readonly string[];
  readonly mtu: number | null;
  readonly peers: readonly WireguardPeer[];
};
export type WireguardParseResult =
  | { ok: true; config: WireguardConfigRecord; canonical: string; summary: WireguardSummary }
  | { ok: false; issue: WireguardIssue };

const MAX_PEERS = 64;
const MIN_MTU_V6 = 1_280;
/**
 * Control characters other than tab and line ends, or the replacement character that a lenient
 * decoder puts in for bytes that are not valid UTF-8.
 */
const NOT_TEXT = /(?![\t\n\r])\p{Cc}|\uFFFD/u;

function refuse(code: WireguardIssue['code'], where: Partial<WireguardIssue> = {}): never {
  throw new WireguardRefusal({ code, line: null, ...where });
}

/** Stops at the first problem. Never throws. */
export function parseWireguardConfig(text: string): WireguardParseResult {
  try {
    if (Buffer.byteLength(text) > WIREGUARD_MAX_BYTES) refuse('too_large');
    if (NOT_TEXT.test(text)) refuse('binary');
    // Two stages: `readSections` checks line by line and fills drafts, then `complete` checks what
    // can be known only once the last line is read.
    const config = complete(readSections(text));
    // `complete` refuses a text without peers, so the first one exists; with several peers the
    // summary shows its endpoint alone.
    const summary = { address: config.addresses.join(', '), endpoint: config.peers[0]!.endpoint, dns: [...config.dns] };
    return { ok: true, config, canonical: serialize(config), summary };
  } catch (error) {
    // An error other than a refusal becomes a bad line without a number, which keeps the promise
    // not to throw.
    return { ok: false, issue: error instanceof WireguardRefusal ? error.issue : { code: 'bad_line', line: null } };
  }
}

export function serialize({ privateKey, addresses, dns, mtu, peers }: WireguardConfigRecord): string {
  const section = (name: string, settings: Record<string, string | number | null>) => {
    // Drops null, the empty string and 0, so an unset MTU, an empty DNS list or a keepalive that
    // is off writes no line. Read again, each absence gives the same value back.
    const given = Object.entries(settings).filter(([, value]) => value);
    return `[${name}]\n${given.map(([key, value]) => `${key} = ${value}\n`).join('')}`;
  };
  return [
    section('Interface', { PrivateKey: privateKey, Address: addresses.join(', '), DNS: dns.join(', '), MTU: mtu }),
    ...peers.map((peer) =>
      section('Peer', {
        PublicKey: peer.publicKey,
        PresharedKey: peer.presharedKey,
        Endpoint: peer.endpoint,
        AllowedIPs: peer.allowedIps.join(', '),
        PersistentKeepalive: peer.persistentKeepalive,
      }),
    ),
  ].join('\n');
}

type Sections = { own: InterfaceDraft | null; peers: PeerDraft[] };
type ReadSetting = (written: string, text: string, line: number) => void;

function readSections(text: string): Sections {
  const sections: Sections = { own: null, peers: [] };
  let readSetting: ReadSetting | null = null;
  for (const [index, whole] of text.split(/\r\n|\n|\r/).entries()) {
    const line = index + 1;
    // White space goes even from inside names and values, so `Private Key = x` reads as
    // `PrivateKey=x`. A `#` cuts the line anywhere, while `;` starts a comment just at the
    // beginning of a line.
    const content = whole.split('#', 1)[0]!.replace(/\s/g, ''); // a byte-order mark counts as white space
    if (content === '' || content.startsWith(';')) continue;
    if (content.startsWith('[')) {
      readSetting = beginSection(sections, content.toLowerCase(), line);
      continue;
    }
    // The first equals sign divides; the one that pads a base64 key stays in the value.
    const equalsAt = content.indexOf('=');
    if (equalsAt < 0) refuse('bad_line', { line });
    if (!readSetting) refuse('outside_section', { line });
    readSetting(content.slice(0, equalsAt), content.slice(equalsAt + 1), line);
  }
  // A setting before the first header has been refused by now, so having no reader means that the
  // text held nothing but blanks and comments.
  return readSetting ? sections : refuse('empty');
}

function beginSection(sections: Sections, header: string, line: number): ReadSetting {
  const { peers } = sections;
  if (header === '[interface]') {
    if (sections.own) refuse('duplicate_interface', { line });
    sections.own = { addresses: new Map(), servers: new Set(), domains: new Set() };
    return settingReader(INTERFACE_SETTINGS, sections.own, peers);
  }
  if (header !== '[peer]') refuse('unknown_section', { line });
  if (peers.length >= MAX_PEERS) refuse('too_many_peers', { line });
  const peer: PeerDraft = { allowedIps: new Set() };
  // Joins the list before its settings are read, since the AllowedIPs limit is summed over `peers`
  // and must include this one.
  peers.push(peer);
  return settingReader(PEER_SETTINGS, peer, peers);
}

function settingReader<Draft>(settings: Record<string, Setting<Draft>>, draft: Draft, peers: PeerDraft[]): ReadSetting {
  // One set for each header: two peers may both have a PublicKey, while one peer may not have two.
  const seen = new Set<string>();
  return (written, text, line) => {
    // Only a plain word is repeated in the message: anything else may be a piece of a key.
    if (!/^[A-Za-z]{1,24}$/.test(written)) refuse('unrecognized', { line });
    // Looks through the table's own entries, so an inherited name such as `constructor` is
    // unknown. Later issues use the table's spelling: a repeated `mtu` is reported as `MTU`.
    const [key, setting] =
      Object.entries(settings).find(([name]) => name.toLowerCase() === written.toLowerCase()) ??
      refuse('unknown_key', { line, key: written });
    if (seen.has(key) && !setting.mayRepeat) refuse('duplicate_key', { line, key });
    seen.add(key);
    // A setting without `read` has still been checked for repetition; its value is then ignored.
    setting.read?.(draft, { text, peers, refuse: (code = 'bad_value') => refuse(code, { line, key }) });
  };
}

function complete({ own, peers: drafts }: Sections): WireguardConfigRecord {
  if (!own) refuse('missing_interface');
  const { privateKey, mtu = null } = own;
  const addresses = [...own.addresses.values()];
  if (!privateKey) refuse('missing_key', { key: 'PrivateKey' });
  if (addresses.length === 0) refuse('missing_key', { key: 'Address' });
  if (drafts.length === 0) refuse('missing_peer');

  const ownKey = wireguardPublicKey(privateKey);
  const peers = drafts.map(({ publicKey, presharedKey = null, endpoint, allowedIps, persistentKeepalive = 0 }, at) => {
    const peer = at + 1;
    if (!publicKey) refuse('missing_key', { key: 'PublicKey', peer });
    if (!endpoint) refuse('missing_key', { key: 'Endpoint', peer });
    if (allowedIps.size === 0) refuse('missing_key', { key: 'AllowedIPs', peer });
    // Comparing text is enough: the key pattern allows just one spelling for each 32 bytes.
    if (publicKey === ownKey) refuse('own_peer', { key: 'PublicKey', peer });
    // The later of two equal peers is refused: with keys A, B, A, the peer at index 2 finds its
    // key first at 0, so the issue names peer 3.
    const isRepeated = drafts.findIndex((other) => other.publicKey === publicKey) < at;
    if (isRepeated) refuse('duplicate_peer', { key: 'PublicKey', peer });
    return { publicKey, presharedKey, endpoint, allowedIps: [...allowedIps], persistentKeepalive };
  });
  const hasIpv6 = addresses.some((address) => address.includes(':'));
  // An unset MTU passes. 1200 is within the range of the MTU setting, yet it is refused as soon as
  // one address is IPv6.
  if (hasIpv6 && mtu !== null && mtu < MIN_MTU_V6) refuse('mtu_ipv6', { key: 'MTU' });
  return { privateKey, addresses, dns: [...own.servers, ...own.domains], mtu, peers };
}
