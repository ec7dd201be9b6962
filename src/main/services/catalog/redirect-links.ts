// Sees through links that search engines and social sites wrap around the address a person wants.
import { parse as lookUpHost } from 'tldts';
import { MAX_URL_LENGTH } from '../../../shared/services/service';
import { checkServiceUrl, hostMatches, normalizeHost, parsePlainWebAddress } from '../../base/addresses/address-policy';

const MAX_UNWRAP_DEPTH = 3;

type RedirectLink = {
  isHost: (host: string) => boolean;
  /** Without slashes at its end. */
  path: string;
  /** Query fields that may hold the target. */
  fields: readonly string[];
};

const isOneOf = (...patterns: string[]) => {
  return (host: string) => patterns.some((pattern) => hostMatches(host, pattern));
};

const REDIRECT_LINKS: readonly RedirectLink[] = [
  { isHost: isGoogleSearchHost, path: '/url', fields: ['url', 'q'] },
  { isHost: isOneOf('*.facebook.com'), path: '/l.php', fields: ['u'] },
  { isHost: isOneOf('l.messenger.com'), path: '/l.php', fields: ['u'] },
  { isHost: isOneOf('l.instagram.com'), path: '', fields: ['u'] },
  { isHost: isOneOf('*.youtube.com'), path: '/redirect', fields: ['q'] },
  { isHost: isOneOf('linkedin.com', 'www.linkedin.com'), path: '/redir/redirect', fields: ['url'] },
];

/** google.com, google.co.id and all the others, bare or with "www". */
function isGoogleSearchHost(host: string): boolean {
  if (!/^(?:www\.)?google\./.test(host)) return false;
  const { domain, domainWithoutSuffix, isIcann, isIp } = lookUpHost(host);
  return !isIp && isIcann === true && domainWithoutSuffix === 'google' && isOneOf(domain!, `www.${domain}`)(host);
}

/** What a known redirect link may lead to; null for any other address. */
function redirectCandidates(url: URL): string[] | null {
  const host = normalizeHost(url.hostname);
  const path = url.pathname.replace(/\/+$/, '');
  const link = REDIRECT_LINKS.find((candidate) => candidate.path === path && candidate.isHost(host));
  return link ? link.fields.map((field) => url.searchParams.get(field) ?? '') : null;
}

function firstWebTarget(candidates: readonly string[]): string | null {
  for (const candidate of candidates) {
    const checked = checkServiceUrl(candidate);
    if (checked.ok) return checked.url;
  }
  return null;
}

/** The target of a known redirect link; null for any other address, and for a link that leads nowhere. */
export function unwrapRedirect(address: unknown): string | null {
  if (typeof address !== 'string' || address.length > 4 * MAX_URL_LENGTH) return null;
  let target: string | null = null;
  for (let level = 0; level < MAX_UNWRAP_DEPTH; level++) {
    const url = parsePlainWebAddress(target ?? address);
    const candidates = url && redirectCandidates(url);
    if (!candidates) return target;
    target = firstWebTarget(candidates);
    if (target === null) return null;
  }
  return target;
}
