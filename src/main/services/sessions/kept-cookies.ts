// Decides which cookies are rewritten to keep a sign-in, and how. Only the time at which they end ever changes.
import type { Cookie, CookieDetails } from '../../../host/api';
import { isWebProtocol, parseAddress } from '../../base/addresses/address-policy';
import { hasKeepSignature, keepExpiry } from './keep-signature';

const KEEP_RENEW_BELOW_MS = 13 * 24 * 60 * 60_000;
const COOKIE_NAME_VALUE_MAX = 4_096; // name and value together, as browsers allow
const COOKIE_ATTR_MAX = 1_024;
const HOST_CHARS = /^[a-z0-9.\-_[\]:]+$/;
const LOOPBACK_HOST = /^(?:localhost|.+\.localhost|127(?:\.\d+){3}|\[::1\])$/;

export type RewriteFacts = { nowMs: number; serviceOrigin: string | null };
/** Null leaves the cookie as it is. */
export type Rewrite = (cookie: Cookie, facts: RewriteFacts) => CookieDetails | null;

/** An address that the cookie belongs to. The service's own one may be http or have a port. */
export function cookieUrl({ domain, path, secure }: Cookie, serviceOrigin: string | null): string | null {
  const name = domain.trim().toLowerCase().replace(/^\./, '');
  if (name.length > COOKIE_ATTR_MAX || !HOST_CHARS.test(name)) return null;
  const host = name.includes(':') && !name.startsWith('[') ? `[${name}]` : name;

  const service = parseAddress(serviceOrigin);
  const isOfService =
    service !== null &&
    isWebProtocol(service) &&
    service.hostname === host &&
    (service.protocol === 'https:' || !secure || LOOPBACK_HOST.test(host));
  const url = parseAddress(isOfService ? service.origin : `https://${host}`);
  if (!url) return null;
  // Not joined as text: a path such as "//other.example/" would lead to another host.
  if (path.startsWith('/') && path.length <= COOKIE_ATTR_MAX) url.pathname = path;
  return url.href;
}

/** Whether the browser would take the cookie back as it is. */
function isRecreatable({ name, value, secure, path, hostOnly, sameSite }: Cookie): boolean {
  const length = name.length + value.length;
  if (length < 1 || length > COOKIE_NAME_VALUE_MAX) return false;
  if (sameSite === 'no_restriction' && !secure) return false;
  const lowerName = name.toLowerCase();
  if (lowerName.startsWith('__host-')) return secure && hostOnly && path === '/';
  return secure || !lowerName.startsWith('__secure-');
}

function rewritten(cookie: Cookie, serviceOrigin: string | null, expirationDate?: number): CookieDetails | null {
  const url = isRecreatable(cookie) ? cookieUrl(cookie, serviceOrigin) : null;
  if (url === null) return null;
  const { name, value, domain, hostOnly, path, secure, httpOnly, sameSite, partition } = cookie;
  return {
    url,
    name,
    value,
    path: path.startsWith('/') ? path : '/',
    secure,
    httpOnly,
    sameSite,
    // A domain would open a cookie of one host to the hosts below it.
    ...(!hostOnly && { domain }),
    ...(expirationDate !== undefined && { expirationDate }),
    ...(partition && { partition }),
  };
}

/** Makes a session cookie last. */
export const persistDetails: Rewrite = (cookie, { nowMs, serviceOrigin }) =>
  cookie.session ? rewritten(cookie, serviceOrigin, keepExpiry(nowMs)) : null;

const isKept = (cookie: Cookie) => !cookie.session && hasKeepSignature(cookie.expirationDate);

/** Makes a kept cookie a session cookie again. */
export const revertDetails: Rewrite = (cookie, { serviceOrigin }) =>
  isKept(cookie) ? rewritten(cookie, serviceOrigin) : null;

/** Lets a kept cookie last longer when its end comes near. */
export const renewDetails: Rewrite = (cookie, { nowMs, serviceOrigin }) => {
  const leftMs = (cookie.expirationDate ?? 0) * 1_000 - nowMs;
  const isDue = isKept(cookie) && leftMs > 0 && leftMs < KEEP_RENEW_BELOW_MS;
  return isDue ? rewritten(cookie, serviceOrigin, keepExpiry(nowMs)) : null;
};
