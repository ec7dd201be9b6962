// Which way an address takes: straight, through a proxy, or nowhere. The rules are written as Chromium writes them.
import { BlockList, isIP } from 'node:net';
import type { Login } from '../../api';
import type { EngineErrorName } from '../route-error';

export type ProxyScheme = 'http' | 'https' | 'socks5';
/** `login` is what the computer's own settings hold for it. */
export type ProxyServer = { scheme: ProxyScheme; host: string; port: number; login?: Login };
export type Way =
  | { kind: 'direct' }
  | { kind: 'refuse'; reason?: EngineErrorName }
  /** `hasStandIn`: when this one cannot be reached, another way is open. */
  | ({ kind: 'proxy'; hasStandIn?: boolean } & ProxyServer);
export type BypassRule = (target: WayTarget) => 'bypass' | 'keep' | null;
export type WayTarget = { scheme: string; host: string; port: number };
/** `servers` may name a server for each scheme; "" is for all others. */
export type ProxyTable = { servers: Readonly<Record<string, ProxyServer>>; bypass: readonly BypassRule[] };

export const DIRECT: Way = Object.freeze({ kind: 'direct' });
const DEFAULT_PORTS: Record<string, number> = { http: 80, https: 443, ws: 80, wss: 443, socks5: 1080 };
const SCHEMES: Record<string, ProxyScheme> = {
  http: 'http',
  https: 'https',
  socks: 'socks5',
  socks5: 'socks5',
  socks5h: 'socks5', // the "h" asks that the proxy looks names up, which it always does
};

export function targetOf(address: string): WayTarget {
  const { protocol, hostname, port } = new URL(address);
  const scheme = protocol.slice(0, -1);
  return { scheme, host: plainHost(hostname), port: port ? Number(port) : (DEFAULT_PORTS[scheme] ?? 0) };
}

/** An unreadable rule throws: a route that nobody understood must not become a direct one. */
export function parseProxyTable(proxyRules: string, bypassRules = ''): ProxyTable {
  const servers: Record<string, ProxyServer> = {};
  for (const rule of proxyRules.split(';')) {
    const [, forScheme = '', server = ''] = rule.trim().match(/^(?:(\w+)=)?(.*)$/) ?? [];
    if (server !== '') servers[forScheme.toLowerCase()] = parseProxyServer(server);
  }
  if (Object.keys(servers).length === 0) throw new Error('no proxy server given');
  return { servers, bypass: parseBypassRules(bypassRules) };
}

export function parseProxyServer(text: string, defaultScheme: ProxyScheme = 'http'): ProxyServer {
  const [, schemeText = defaultScheme, host, port] =
    text.trim().match(/^(?:(\w+):\/\/)?(\[[^\]]+\]|[^:/@\s]+)(?::(\d{1,5}))?\/?$/) ?? [];
  const scheme = SCHEMES[schemeText.toLowerCase()];
  if (!scheme || !host || Number(port ?? 0) > 65535) throw new Error('proxy server not understood');
  return { scheme, host: plainHost(host), port: port === undefined ? (DEFAULT_PORTS[scheme] ?? 0) : Number(port) };
}

export function decideWay(target: WayTarget, { servers, bypass }: ProxyTable): Way {
  if (isBypassed(target, bypass)) return DIRECT;
  const scheme = target.scheme.replace(/^ws/, 'http');
  const server = servers[scheme] ?? servers[''] ?? servers['socks'];
  if (!server) return DIRECT;
  // Nothing can listen on port 0: that is how a caller says "let nothing out".
  return server.port === 0 ? { kind: 'refuse' } : { kind: 'proxy', ...server };
}

/** In the form of automatic proxy configuration, but a login that the computer's settings hold stands before the host. */
export function describeWay(way: Way): string {
  if (way.kind === 'direct') return 'DIRECT';
  if (way.kind === 'refuse') return 'PROXY 127.0.0.1:0';
  const keyword = { http: 'PROXY', https: 'HTTPS', socks5: 'SOCKS5' }[way.scheme];
  const { login, host, port } = way;
  const loginText = login ? `${encodeURIComponent(login.user)}:${encodeURIComponent(login.password)}@` : '';
  return `${keyword} ${loginText}${host.includes(':') ? `[${host}]` : host}:${port}`;
}

function isBypassed(target: WayTarget, rules: readonly BypassRule[]): boolean {
  for (const rule of rules.toReversed()) {
    const verdict = rule(target); // later rules win over earlier ones
    if (verdict) return verdict === 'bypass';
  }
  return isImplicitlyBypassed(target);
}

export function parseBypassRules(text: string): BypassRule[] {
  return text
    .split(/[,;\s]+/)
    .filter((rule) => rule !== '')
    .map((rule) => parseBypassRule(rule.toLowerCase()));
}

function parseBypassRule(rule: string): BypassRule {
  if (rule === '<-loopback>') return (target) => (isImplicitlyBypassed(target) ? 'keep' : null);
  if (rule === '<local>') return ({ host }) => (!host.includes('.') && isIP(host) === 0 ? 'bypass' : null);

  const [, scheme, rest = ''] = rule.match(/^(?:(\w+):\/\/)?(.*)$/) ?? [];
  const isScheme = (target: WayTarget) => scheme === undefined || target.scheme.replace(/^ws/, 'http') === scheme;

  const [, network = '', prefix] = rest.match(/^(.+)\/(\d+)$/) ?? [];
  if (prefix !== undefined) {
    const range = new BlockList();
    range.addSubnet(plainHost(network), Number(prefix), isIP(plainHost(network)) === 6 ? 'ipv6' : 'ipv4');
    return (target) => (isScheme(target) && isInRange(range, target.host) ? 'bypass' : null);
  }
  const bareAddress = isIP(rest) === 6;
  const [, host = rest, port] = bareAddress ? [] : (rest.match(/^(.*?)(?::(\d+))?$/) ?? []);
  const name = plainHost(host);
  const pattern = patternOf(name.startsWith('.') ? `*${name}` : name);
  return (target) =>
    isScheme(target) && (port === undefined || Number(port) === target.port) && pattern.test(target.host)
      ? 'bypass'
      : null;
}

const LOCAL_RANGES = new BlockList();
LOCAL_RANGES.addSubnet('127.0.0.0', 8, 'ipv4');
LOCAL_RANGES.addSubnet('169.254.0.0', 16, 'ipv4');
LOCAL_RANGES.addAddress('::1', 'ipv6');
LOCAL_RANGES.addSubnet('fe80::', 10, 'ipv6');

// The addresses that Chromium never sends through a proxy unless "<-loopback>" says so.
export function isImplicitlyBypassed({ host }: WayTarget): boolean {
  return host === 'localhost' || host.endsWith('.localhost') || isInRange(LOCAL_RANGES, host);
}

function isInRange(range: BlockList, host: string): boolean {
  const family = isIP(host);
  return family !== 0 && range.check(host, family === 6 ? 'ipv6' : 'ipv4');
}

function patternOf(glob: string): RegExp {
  const source = glob.replace(/[.+^${}()|[\]\\?]/g, '\\$&').replace(/\*+/g, '.*');
  return new RegExp(`^${source}$`);
}

const plainHost = (host: string) => host.toLowerCase().replace(/^\[|\]$/g, '');
