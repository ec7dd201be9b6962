// Where blocking applies, and which requests it stops there.
import type { RequestFacts } from '../../../../host/api';
import type { ServiceDefinition } from '../../../../shared/services/catalog';
import type { ServiceInstance } from '../../../../shared/services/service';
import { hostOf, normalizeHost } from '../../../base/addresses/address-policy';
import type { Engines } from './load-bundle';

const AD_TOOL_TYPES: readonly string[] = ['meta-ads', 'google-ads', 'tiktok-ads'];
const SUPPORTED_URL = /^(https?|wss?):\/\//i;

/**
 * Either is enough: the definition's own flag, or a type from the fixed list, which also works
 * without a definition.
 */
export const isAdTool = (type: string, definition?: Pick<ServiceDefinition, 'adTool'>) =>
  definition?.adTool === true || AD_TOOL_TYPES.includes(type);

/** Whoever manages ads must see them, so the general switch leaves those services alone. */
export const effectiveAdblock = (mode: ServiceInstance['adblock'], isOnByDefault: boolean, adTool: boolean) =>
  mode === 'on' || (mode !== 'off' && isOnByDefault && !adTool);

/**
 * Hosts are normalised before the set removes duplicates, so two spellings of one host count once.
 * An address without a host adds an empty text, which is filtered out.
 */
export const coreHostsFor = (allowedHosts: readonly string[], address: string): string[] =>
  [...new Set([...allowedHosts, hostOf(address) ?? ''].map(normalizeHost))].filter((host) => host !== '');

/** Unlike in the rules of navigation, "*." stands only for the hosts below a domain. */
export function isCoreHost(host: string, coreHosts: readonly string[]): boolean {
  // Only the host is normalised here. The patterns must already be, as `coreHostsFor` returns
  // them.
  const name = normalizeHost(host);
  // The ending keeps its dot: "*.example.com" becomes ".example.com", which fits "a.example.com"
  // but neither "example.com" nor "myexample.com".
  const isBelow = (ending: string) => name.length > ending.length && name.endsWith(ending);
  return coreHosts.some((pattern) => pattern === name || (pattern.startsWith('*.') && isBelow(pattern.slice(1))));
}

export type BlockVerdict =
  | { block: true; list: 'ads' | 'trackers' }
  | { block: false; reason: 'main-frame' | 'unsupported' | 'core-host' | 'no-match' };
export type BlockRules = { engines: Engines; coreHosts: readonly string[]; blockTrackers: boolean };
export type BlockFacts = Pick<RequestFacts, 'url' | 'type' | 'initiator' | 'referrer'> & {
  frame: { readonly url: string } | null;
};

/**
 * The order decides. A page's own navigation is never blocked, and a core host passes before
 * either list is asked, so a list cannot break the service itself.
 */
export function decideRequest(facts: BlockFacts, { engines, coreHosts, blockTrackers }: BlockRules): BlockVerdict {
  const { url, type, initiator, referrer } = facts;
  if (type === 'mainFrame') return { block: false, reason: 'main-frame' };
  if (!SUPPORTED_URL.test(url)) return { block: false, reason: 'unsupported' };
  // An opaque origin is written as the text "null" and says nothing about the source. The frame's
  // address comes next, and because of `||` an empty one gives way to the referrer.
  const sourceUrl = initiator && initiator !== 'null' ? initiator : facts.frame?.url || referrer;
  const request = engines.makeRequest({ url, type, sourceUrl });
  if (!request.hostname || !request.isSupported) return { block: false, reason: 'unsupported' };
  if (isCoreHost(request.hostname, coreHosts)) return { block: false, reason: 'core-host' };
  // Ads are asked first, so a request on both lists counts as an ad. With `blockTrackers` off, one
  // that only the tracker list knows ends as "no-match".
  if (engines.ads.match(request).match) return { block: true, list: 'ads' };
  if (blockTrackers && engines.trackers.match(request).match) return { block: true, list: 'trackers' };
  return { block: false, reason: 'no-match' };
}
