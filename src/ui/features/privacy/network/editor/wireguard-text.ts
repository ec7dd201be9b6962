// A first look at a pasted WireGuard configuration. The core checks it again, and more strictly.
import { WIREGUARD_MAX_BYTES } from '../../../../../shared/privacy/network-profile';
import { parsePortText } from './proxy-address';

/**
 * Checks pasted WireGuard text and reports the first problem found, with the line or key needed
 * for its message. The text is first split into entries that carry their section and line; then
 * the required keys are looked up, and last the values are checked. A problem in the structure
 * therefore hides any in the values. Only the first peer must be complete, but the format of keys
 * and endpoints is checked in all of them.
 */
export type WireguardProblem = {
  code:
    | 'empty'
    | 'tooLarge'
    | 'outsideSection'
    | 'unknownSection'
    | 'badLine'
    | 'missingInterface'
    | 'missingPeer'
    | 'missingKey'
    | 'badKey'
    | 'badEndpoint';
  line?: number;
  key?: string;
};
/** `section` is 0 for the interface, and counts the peers from 1. */
type Entry = { section: number; key: string; value: string; line: number };

/**
 * A key is 32 bytes, which base64 writes as 43 characters and one `=`.
 */
const WIREGUARD_KEY_PATTERN = /^[A-Za-z\d+/]{43}=$/;
const KEY_NAMES = ['PrivateKey', 'PublicKey', 'PresharedKey'];
const REQUIRED = [
  [0, 'PrivateKey'],
  [0, 'Address'],
  [1, 'PublicKey'],
  [1, 'Endpoint'],
  [1, 'AllowedIPs'],
] as const;

function splitWireguardConfig(text: string): Entry[] | WireguardProblem {
  const entries: Entry[] = [];
  let section: number | null = null;
  let peers = 0;
  let hasInterface = false;
  for (const [index, raw] of text.split(/\r?\n/).entries()) {
    // Lines count from 1 and include blank ones and comments, so the number matches what the user
    // sees in the text.
    const [line, content] = [index + 1, raw.replace(/#.*/, '').trim()];
    if (content === '' || content.startsWith(';')) continue;
    const heading = /^\[([^\]]*)\]$/.exec(content)?.[1]?.trim().toLowerCase();
    if (heading !== undefined) {
      if (heading !== 'interface' && heading !== 'peer') return { code: 'unknownSection', line };
      hasInterface ||= heading === 'interface';
      // An interface, a peer and another peer get the sections 0, 1 and 2.
      section = heading === 'peer' ? ++peers : 0;
      continue;
    }
    const equals = content.indexOf('=');
    // Covers both a missing `=` (-1) and an empty key (0). Only the first `=` splits the line, so
    // the padding at the end of a key stays in its value.
    if (equals < 1) return { code: 'badLine', line };
    if (section === null) return { code: 'outsideSection', line };
    entries.push({
      section,
      line,
      key: content.slice(0, equals).trim().toLowerCase(),
      value: content.slice(equals + 1).trim(),
    });
  }
  if (!hasInterface) return { code: 'missingInterface' };
  return peers === 0 ? { code: 'missingPeer' } : entries;
}

/**
 * The first match wins, and a missing key looks the same as an empty value.
 */
const valueIn = (entries: Entry[], section: number, name: string) =>
  entries.find((entry) => entry.section === section && entry.key === name.toLowerCase())?.value ?? '';

/**
 * An IPv6 host needs its brackets: `[::1]:51820` matches, `::1:51820` does not.
 */
const isWireguardEndpoint = (value: string) =>
  parsePortText(/^(?:\[[\da-f:.]+\]|[^\s:[\]]+):(\d+)$/i.exec(value)?.[1] ?? '') !== null;

export function checkWireguardConfig(text: string): WireguardProblem | null {
  if (text.trim() === '') return { code: 'empty' };
  if (text.length > WIREGUARD_MAX_BYTES) return { code: 'tooLarge' };
  const entries = splitWireguardConfig(text);
  if (!Array.isArray(entries)) return entries;
  const missing = REQUIRED.find(([section, name]) => valueIn(entries, section, name) === '');
  if (missing) return { code: 'missingKey', key: missing[1] };
  for (const { key, value, line } of entries) {
    const name = KEY_NAMES.find((one) => one.toLowerCase() === key);
    if (name && !WIREGUARD_KEY_PATTERN.test(value)) return { code: 'badKey', line, key: name };
    if (key === 'endpoint' && !isWireguardEndpoint(value)) return { code: 'badEndpoint', line };
  }
  return null;
}

/** Of the first peer; empty when there is none. */
export function wireguardEndpointIn(text: string): string {
  const entries = splitWireguardConfig(text);
  return Array.isArray(entries) ? valueIn(entries, 1, 'Endpoint') : '';
}
