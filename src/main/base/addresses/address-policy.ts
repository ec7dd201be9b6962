// Decides which web addresses a service may have, and where a page inside its view may go.
import { parse as lookUpHost } from 'tldts';
import { MAX_URL_LENGTH } from '../../../shared/services/service';

export type AddressProblem = 'invalid' | 'too_long' | 'protocol' | 'credentials';
export type AddressCheck = { ok: true; url: string; host: string } | { ok: false; problem: AddressProblem };
/** "external" may open in the user's default browser. */
export type NavigationVerdict = 'allow' | 'external' | 'deny';

// Such a host is an IPv4 address or a plain number, never a registrable name.
const NUMERIC_LAST_LABEL = /(?:^|\.)(?:\d+|0x[\da-f]*)$/i;

export function parseAddress(address: unknown): URL | null {
  if (typeof address !== 'string') return null;
  try {
    return new URL(address);
  } catch {
    return null;
  }
}

export const isWebProtocol = (url: URL) => url.protocol === 'https:' || url.protocol === 'http:';
export const hasCredentials = (url: URL) => url.username !== '' || url.password !== '';

export function isHttpUrl(address: string): boolean {
  const url = parseAddress(address);
  return url !== null && isWebProtocol(url);
}

export function normalizeHost(host: string): string {
  return host
    .trim()
    .toLowerCase()
    .replace(/^\[(.*)\]$/, '$1')
    .replace(/\.+$/, '');
}

/** The host of a web address, or null. */
export function hostOf(address: string): string | null {
  const url = parseAddress(address);
  return (url && isWebProtocol(url) && normalizeHost(url.hostname)) || null;
}

/** A web address without credentials; anything else is null. */
export function parsePlainWebAddress(address: unknown): URL | null {
  const url = parseAddress(address);
  return url && isWebProtocol(url) && !hasCredentials(url) && normalizeHost(url.hostname) !== '' ? url : null;
}

/** The one check of every service address. */
export function checkServiceUrl(raw: string): AddressCheck {
  const refuse = (problem: AddressProblem): AddressCheck => ({ ok: false, problem });
  const address = raw.trim();
  if (address === '') return refuse('invalid');
  if (address.length > MAX_URL_LENGTH) return refuse('too_long');
  const url = parseAddress(address);
  if (!url) return refuse('invalid');
  if (!isWebProtocol(url)) return refuse('protocol');
  if (hasCredentials(url)) return refuse('credentials');
  const host = normalizeHost(url.hostname);
  if (host === '') return refuse('invalid');
  // International names grow in their ASCII form.
  if (url.href.length > MAX_URL_LENGTH) return refuse('too_long');
  return { ok: true, url: url.href, host };
}

/** A pattern is an exact host, or "*." and a domain for the domain with every host below it. */
export function hostMatches(host: string, pattern: string): boolean {
  const name = normalizeHost(host);
  const wanted = normalizeHost(pattern);
  if (name === '' || wanted === '') return false;
  if (!wanted.startsWith('*.')) return name === wanted && !wanted.includes('*');
  const base = wanted.slice(2);
  if (base.includes('*') || !(base.includes('.') || base === 'localhost')) return false;
  return name === base || name.endsWith(`.${base}`);
}

export const isHostAllowed = (host: string, patterns: readonly string[]) =>
  patterns.some((pattern) => hostMatches(host, pattern));

export type NavigationOptions = {
  openLinks?: 'inside' | 'browser';
  /** The user's own recent input started the navigation. */
  localActivation?: boolean;
};

export function decideNavigation(
  address: string,
  allowedHosts: readonly string[],
  { openLinks, localActivation }: NavigationOptions = {},
): NavigationVerdict {
  const url = parsePlainWebAddress(address);
  if (!url) return 'deny';
  if (isHostAllowed(url.hostname, allowedHosts)) return 'allow';
  return openLinks === 'inside' && localActivation === true ? 'allow' : 'external';
}

/** The public suffix of a host and one label more, such as "example.co.id"; null for anything that has none. */
export function registrableDomainOf(host: string): string | null {
  const name = normalizeHost(host);
  if (!name.includes('.') || name.includes(':') || name.endsWith('.localhost')) return null;
  if (NUMERIC_LAST_LABEL.test(name)) return null;
  const { domain, publicSuffix, isIp, isIcann, isPrivate } = lookUpHost(name, { allowPrivateDomains: true });
  if (isIp || !domain || domain === publicSuffix || !(isIcann || isPrivate)) return null;
  return hostMatches(name, `*.${domain}`) ? domain : null;
}

/** Only the custom service may show all of a site: its user typed the address. */
export const serviceHostsSiteWide = (serviceType: string) => serviceType === 'custom';

export function allowedHostsFor(
  entryHosts: readonly string[],
  serviceUrl: string,
  { siteWide = false } = {},
): readonly string[] {
  const ownHost = hostOf(serviceUrl) ?? '';
  const site = siteWide && entryHosts.length === 0 ? registrableDomainOf(ownHost) : null;
  const hosts = [...entryHosts.map(normalizeHost), ownHost, site ? `*.${site}` : ''];
  return [...new Set(hosts.filter((host) => host !== ''))];
}

/** A redirect teaches a new host only when it adds or drops "www." and changes nothing else about the site. */
function sameSiteRedirectHost(fromAddress: string, toAddress: string): string | null {
  const from = parsePlainWebAddress(fromAddress);
  const to = parsePlainWebAddress(toAddress);
  if (!from || !to || (from.protocol === 'https:' && to.protocol === 'http:') || from.port !== to.port) return null;

  const fromHost = normalizeHost(from.hostname);
  const toHost = normalizeHost(to.hostname);
  if (toHost !== `www.${fromHost}` && fromHost !== `www.${toHost}`) return null;
  if (NUMERIC_LAST_LABEL.test(toHost)) return null;
  if (lookUpHost(toHost, { allowPrivateDomains: true }).publicSuffix === toHost) return null;
  return registrableDomainOf(fromHost) === registrableDomainOf(toHost) ? toHost : null;
}

/** Answers the very same list when the redirect teaches nothing. */
export function learnRedirectHost(
  allowedHosts: readonly string[],
  fromAddress: string,
  toAddress: string,
): readonly string[] {
  const fromHost = hostOf(fromAddress);
  const toHost = hostOf(toAddress);
  if (!fromHost || !toHost) return allowedHosts;
  if (!isHostAllowed(fromHost, allowedHosts) || isHostAllowed(toHost, allowedHosts)) return allowedHosts;
  const learned = sameSiteRedirectHost(fromAddress, toAddress);
  return learned ? [...allowedHosts, learned] : allowedHosts;
}

export const instanceRequiresHttps = (serviceUrl: string) => parseAddress(serviceUrl)?.protocol === 'https:';

/** With `requireHttps`, an http page counts as off the service's hosts. */
export type HostOptions = { requireHttps?: boolean };

export function pageOnServiceHost(
  pageAddress: string | null | undefined,
  allowedHosts: readonly string[],
  { requireHttps = false }: HostOptions = {},
): boolean {
  const url = parseAddress(pageAddress);
  if (!url || !isWebProtocol(url) || (requireHttps && url.protocol !== 'https:')) return false;
  return isHostAllowed(url.hostname, allowedHosts);
}

/** The host of a web page that is off the service's hosts, or null. */
export const offHostOf = (pageAddress: string, allowedHosts: readonly string[], options?: HostOptions) =>
  pageOnServiceHost(pageAddress, allowedHosts, options) ? null : hostOf(pageAddress);

/** Host and port of a web address, for people. */
export function displayHost(address: string): string | null {
  const url = parseAddress(address);
  return (url && isWebProtocol(url) && url.host) || null;
}

/** The form in which logs hold an address: never its path or query. */
export function safeOrigin(address: string): string {
  const url = parseAddress(address);
  if (!url) return '(url tidak valid)';
  return isWebProtocol(url) ? url.origin : `${url.protocol}…`;
}
