// The proxy setting that a storage session is given, and the check that it really took it.
import type { ProxyRoute } from '../../../../host/api';
import { PROXY_SCHEMES, type ProxyScheme } from '../../../../shared/privacy/network-profile';
import { LOOPBACK_TOO } from '../bindings/session-proxies';
import { joinHostPort, validPort } from './address-forms';
import { normalizeBypassRule } from './bypass-rules';
import { normalizeProxyHost } from './profile-fields';

export type ProxyAddress = { readonly scheme: ProxyScheme; readonly host: string; readonly port: number };
export type ProxyConfig = Readonly<ProxyRoute>;

const KEYWORD = { http: 'PROXY', https: 'HTTPS', socks5: 'SOCKS5' } as const;

/** Never fetched: a session is only asked which proxy it would use for it. */
export const PROXY_CHECK_URL = 'https://hv-route-check.invalid/';

/** Throws on anything that is not in its stored form: the texts go into a syntax of rules. */
export function proxyConfigFor({ scheme, host, port }: ProxyAddress, bypass: readonly string[]): ProxyConfig {
  if (normalizeProxyHost(host) !== host) throw new Error('host proxy tidak valid');
  if (!validPort(port)) throw new Error('port proxy tidak valid');
  if (!PROXY_SCHEMES.includes(scheme)) throw new Error('skema proxy tidak valid');
  return {
    mode: 'fixed_servers',
    proxyRules: `${scheme}://${joinHostPort(host, port)}`,
    proxyBypassRules: [...bypass.map(normalizeBypassRule), LOOPBACK_TOO].join(','),
  };
}

/** The proxy must be the only way: a second one, "DIRECT" above all, would show the real address. */
export function resolutionMatches(answer: string, { scheme, host, port }: ProxyAddress): boolean {
  const ways = answer
    .split(';')
    .map((way) => way.trim().toLowerCase())
    .filter((way) => way !== '');
  return ways.length === 1 && ways[0] === `${KEYWORD[scheme]} ${joinHostPort(host, port)}`.toLowerCase();
}
