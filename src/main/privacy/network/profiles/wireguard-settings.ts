// The keys that the two sections of a WireGuard configuration may hold, and how each one's value is taken in.
import { isHostname, joinHostPort, normalizeHostname, parseHostPort, parseIp, parsePrefix } from './address-forms';
import type { WireguardIssue } from './wireguard-issue';
import { KEY_RE, ZERO_KEY } from './wireguard-key';

const MAX_ALLOWED_IPS = 1_024;
const MAX_ADDRESSES = 16;
const MAX_DNS = 16;
const MIN_MTU = 576;
const MAX_MTU = 9_000;

export type InterfaceDraft = {
  privateKey?: string;
  /** From the address alone to its text with the length of its prefix. */
  addresses: Map<string, string>;
  servers: Set<string>;
  domains: Set<string>;
  mtu?: number;
};
export type PeerDraft = {
  publicKey?: string;
  presharedKey?: string;
  endpoint?: string;
  allowedIps: Set<string>;
  persistentKeepalive?: number;
};

/** One line's value, with the means to refuse it. */
export type Value = { text: string; refuse(code?: WireguardIssue['code']): never; peers: readonly PeerDraft[] };
/**
 * A `read` that ignores the draft, like that of ListenPort, only checks the value: a bad one stops
 * the reading, a good one is dropped.
 */
export type Setting<Draft> = { mayRepeat?: true; read?: (draft: Draft, value: Value) => unknown };

/**
 * Skips the gap after a trailing comma. A value with no items adds nothing, so if the sole Address
 * line is blank, `complete` reports the key as missing.
 */
const items = ({ text }: Value) => text.split(',').filter((item) => item !== '');

function number(value: Value, min: number, max: number): number {
  const amount = Number(value.text);
  // The pattern is needed beside the range, since `Number` also takes `1e3`, `0x10` and the empty
  // string, which it turns into 0.
  return /^\d{1,10}$/.test(value.text) && amount >= min && amount <= max ? amount : value.refuse();
}

const anyKey = (value: Value) => (KEY_RE.test(value.text) ? value.text : value.refuse('bad_key'));
/**
 * The shape is tested first, so a malformed key is reported as `bad_key` and a well-formed zero
 * one as `zero_key`.
 */
const realKey = (value: Value) => (anyKey(value) === ZERO_KEY ? value.refuse('zero_key') : value.text);

// Those without `read` concern a system's own network device. They are dropped; no command in them is ever run.
export const INTERFACE_SETTINGS: Readonly<Record<string, Setting<InterfaceDraft>>> = {
  PrivateKey: { read: (draft, value) => Object.assign(draft, { privateKey: realKey(value) }) },
  Address: {
    mayRepeat: true,
    read({ addresses }, value) {
      for (const item of items(value)) {
        const { ip, text } = parsePrefix(item) ?? value.refuse();
        if (ip.unspecified || ip.loopback || ip.multicast) value.refuse();
        if (!addresses.has(ip.canonical)) addresses.set(ip.canonical, text);
        if (addresses.size > MAX_ADDRESSES) value.refuse('too_many');
      }
    },
  },
  DNS: {
    mayRepeat: true,
    read({ servers, domains }, value) {
      for (const item of items(value)) {
        const ip = parseIp(item);
        // Unlike an Address, a server may be a loopback address.
        if (ip ? ip.unspecified || ip.multicast : !isHostname(item)) value.refuse();
        // Servers and domains are separate sets, so 16 of each fit; a repeated one adds nothing.
        const list = ip ? servers.add(ip.canonical) : domains.add(normalizeHostname(item));
        if (list.size > MAX_DNS) value.refuse('too_many');
      }
    },
  },
  MTU: { read: (draft, value) => Object.assign(draft, { mtu: number(value, MIN_MTU, MAX_MTU) }) },
  ListenPort: { read: (_, value) => number(value, 0, 65_535) },
  FwMark: { read: (_, value) => /^(?:off|0x[0-9a-f]{1,8}|\d{1,10})$/i.test(value.text) || value.refuse() },
  Table: {},
  SaveConfig: {},
  PreUp: { mayRepeat: true },
  PostUp: { mayRepeat: true },
  PreDown: { mayRepeat: true },
  PostDown: { mayRepeat: true },
};

export const PEER_SETTINGS: Readonly<Record<string, Setting<PeerDraft>>> = {
  PublicKey: { read: (peer, value) => Object.assign(peer, { publicKey: realKey(value) }) },
  PresharedKey: {
    read(peer, value) {
      // A zero key is accepted here but left out of the draft, so `complete` gives null, the same
      // as for a peer without this line.
      if (anyKey(value) !== ZERO_KEY) peer.presharedKey = value.text;
    },
  },
  AllowedIPs: {
    mayRepeat: true,
    read({ allowedIps }, value) {
      for (const item of items(value)) {
        allowedIps.add((parsePrefix(item) ?? value.refuse()).text);
        // Sums over the peers read so far, not this one alone: the limit is for the whole file,
        // and a range named by two peers counts twice.
        const count = value.peers.reduce((sum, peer) => sum + peer.allowedIps.size, 0);
        if (count > MAX_ALLOWED_IPS) value.refuse('too_many');
      }
    },
  },
  Endpoint: {
    read(peer, value) {
      const { host, port, ip } = parseHostPort(value.text) ?? value.refuse();
      if (ip?.unspecified || ip?.multicast) value.refuse();
      peer.endpoint = joinHostPort(host, port);
    },
  },
  PersistentKeepalive: {
    read(peer, value) {
      // Off becomes 0, which is also what `complete` puts in when the line is absent.
      peer.persistentKeepalive = /^off$/i.test(value.text) ? 0 : number(value, 0, 65_535);
    },
  },
};
