// Reads the address of a proxy, typed into its fields or pasted in one piece.
import { attempt } from '../../../../../shared/base/attempt';
import type { ProxyScheme } from '../../../../../shared/privacy/network-profile';

export type PastedProxy = { type?: ProxyScheme; host: string; port: number; username?: string; password?: string };

const PROXY_SCHEMES = new Map<string, ProxyScheme>([
  ['http', 'http'],
  ['https', 'https'],
  ['socks', 'socks5'],
  ['socks5', 'socks5'],
  ['socks5h', 'socks5'],
]);
const DEFAULT_PROXY_PORTS = { http: '80', https: '443', socks5: '1080' };
const HOST_AND_PORT = /^(?:\[([\da-f:.]+)\]|([a-z\d.-]+))(?::(\d*))?$/i;

export const parsePortText = (text: string) =>
  /^\d{1,5}$/.test(text) && Number(text) >= 1 && Number(text) <= 65_535 ? Number(text) : null;

export function isProxyHost(host: string): boolean {
  if (host.includes(':')) return /^[\da-f:.]+$/i.test(host) && URL.canParse(`http://[${host}]`);
  const labels = host.split('.');
  if (/^[\d.]+$/.test(host))
    return labels.length === 4 && labels.every((part) => /^\d{1,3}$/.test(part) && Number(part) <= 255);
  return labels.every((label) => /^(?!-)[a-z\d-]{1,63}(?<!-)$/i.test(label));
}

function build(place: string, login: string, type?: ProxyScheme): PastedProxy | null {
  const [, inBrackets, name, portText] = HOST_AND_PORT.exec(place) ?? [];
  const host = (inBrackets ?? name)?.toLowerCase();
  const port = parsePortText(portText || (type ? DEFAULT_PROXY_PORTS[type] : ''));
  if (!host || !port) return null;
  // Only an address with a scheme is percent-encoded.
  const decode = (text: string) =>
    attempt(
      () => (type ? decodeURIComponent(text) : text),
      () => text,
    );
  const [username = '', ...rest] = login.split(':').map(decode);
  return {
    ...(type && { type }),
    host,
    port,
    ...(username && { username }),
    ...(username && rest.length > 0 && { password: rest.join(':') }),
  };
}

function buildAroundAtSign(text: string, type?: ProxyScheme) {
  const at = text.lastIndexOf('@');
  return build(text.slice(at + 1), text.slice(0, Math.max(at, 0)), type);
}

export function parseProxyUrl(pasted: string): PastedProxy | null {
  const text = pasted.trim();
  if (/\s/.test(text)) return null;
  const [, scheme, rest = ''] = /^([a-z\d]+):\/\/([^/?#]*)/i.exec(text) ?? [];
  if (scheme) {
    const type = PROXY_SCHEMES.get(scheme.toLowerCase());
    return type ? buildAroundAtSign(rest, type) : null;
  }
  // Last comes host:port:user:password, whose password may hold an at sign too.
  const [, place, login = ''] = /^([^:]+:\d+):([^:]*:.*)$/.exec(text) ?? [];
  return buildAroundAtSign(text) ?? (place ? build(place, login) : null);
}
