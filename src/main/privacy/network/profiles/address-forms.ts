// Recognises addresses and host names, and gives each one spelling. Nothing here throws or trims.
import { isIPv4, isIPv6 } from 'node:net';

export type ParsedIp = {
  readonly family: 4 | 6;
  /** Never in brackets. */
  readonly canonical: string;
  readonly unspecified: boolean;
  readonly loopback: boolean;
  readonly multicast: boolean;
};
export type ParsedPrefix = { readonly ip: ParsedIp; readonly bits: number; readonly text: string };
/**
 * The host carries no brackets; ip is null when it is a name.
 */
export type HostPort = { readonly host: string; readonly port: number; readonly ip: ParsedIp | null };

export const MAX_HOST_CHARS = 253;
const LABEL = /^(?!-)[\w-]{1,63}(?<!-)$/;

/**
 * Null for anything but a plain address, zones such as "fe80::1%eth0" included.
 */
export function parseIp(text: string): ParsedIp | null {
  if (isIPv4(text)) {
    const first = Number.parseInt(text, 10);
    const multicast = first >= 224 && first <= 239;
    return { family: 4, canonical: text, unspecified: text === '0.0.0.0', loopback: first === 127, multicast };
  }
  const address = `http://[${text}]`;
  if (!isIPv6(text) || !URL.canParse(address)) return null;
  const canonical = new URL(address).hostname.slice(1, -1); // the URL parser writes the form of RFC 5952
  if (canonical.startsWith('::ffff:')) return null; // an IPv4 address in disguise
  // The colon demands a first group of four digits, so "ff0::1" does not match.
  const multicast = /^ff[0-9a-f]{2}:/.test(canonical);
  return { family: 6, canonical, unspecified: canonical === '::', loopback: canonical === '::1', multicast };
}

export function isHostname(text: string): boolean {
  const name = text.replace(/\.$/, '');
  const labels = name.split('.');
  return name.length <= MAX_HOST_CHARS && labels.every((label) => LABEL.test(label)) && /\D/.test(labels.at(-1)!);
}

export const normalizeHostname = (name: string) => name.replace(/\.$/, '').toLowerCase();

/** The bits of the host stay as they are. */
export function parsePrefix(text: string): ParsedPrefix | null {
  // Lengths with a leading zero, as in "/08", do not match; address is then empty and parseIp
  // refuses it.
  const [, address = '', length] = /^([^/]*)(?:\/(0|[1-9]\d{0,2}))?$/.exec(text) ?? [];
  const ip = parseIp(address);
  if (!ip) return null;
  const allBits = ip.family === 4 ? 32 : 128;
  if (length === undefined) return { ip, bits: allBits, text: ip.canonical };
  return Number(length) <= allBits ? { ip, bits: Number(length), text: `${ip.canonical}/${length}` } : null;
}

export const validPort = (port: number) => Number.isInteger(port) && port >= 1 && port <= 65_535;

export function parseHostPort(text: string): HostPort | null {
  // The bare form excludes colons, so an IPv6 address needs brackets. Without a match digits is
  // undefined, the port becomes NaN and validPort fails.
  const [, inBrackets, bare = '', digits] = /^(?:\[([^\]]*)\]|([^:]+)):(\d{1,5})$/.exec(text) ?? [];
  const port = Number(digits);
  if (!validPort(port)) return null;
  const ip = parseIp(inBrackets ?? bare);
  if (inBrackets !== undefined && ip?.family !== 6) return null;
  if (ip) return { host: ip.canonical, port, ip };
  return isHostname(bare) ? { host: normalizeHostname(bare), port, ip: null } : null;
}

/**
 * Only an IPv6 address has a colon in it, and it needs brackets to keep the port apart.
 */
export const joinHostPort = (host: string, port: number) =>
  host.includes(':') ? `[${host}]:${port}` : `${host}:${port}`;

export const withoutBrackets = (host: string) => host.replace(/^\[(.*)\]$/, '$1');
