// Cookies as the core knows them, and what changed between two lists of them.
import type { Protocol as Devtools } from 'devtools-protocol';
import type { Cookie, CookieCause, CookieDetails, SameSite } from '../api';

export type ProtocolCookie = {
  name: string;
  value: string;
  domain: string;
  path: string;
  expires: number;
  httpOnly: boolean;
  secure: boolean;
  session: boolean;
  sameSite?: 'Strict' | 'Lax' | 'None';
  partitionKey?: Devtools.Network.CookiePartitionKey;
};
export type CookieChange = { cookie: Cookie; cause: CookieCause; isRemoved: boolean };

const SAME_SITE: Record<string, SameSite> = { Strict: 'strict', Lax: 'lax', None: 'no_restriction' };
const PROTOCOL_SAME_SITE: Partial<Record<SameSite, Devtools.Network.CookieSameSite>> = {
  strict: 'Strict',
  lax: 'Lax',
  no_restriction: 'None',
};

export function parseCookie(raw: ProtocolCookie): Cookie {
  return Object.freeze({
    name: raw.name,
    value: raw.value,
    domain: raw.domain,
    hostOnly: !raw.domain.startsWith('.'),
    path: raw.path,
    secure: raw.secure,
    httpOnly: raw.httpOnly,
    session: raw.session,
    ...(!raw.session && { expirationDate: raw.expires }),
    sameSite: SAME_SITE[raw.sameSite ?? ''] ?? 'unspecified',
    ...(raw.partitionKey && { partition: JSON.stringify(raw.partitionKey) }),
  });
}

export function toProtocolCookie({
  expirationDate,
  sameSite = 'unspecified',
  partition,
  ...cookie
}: CookieDetails): Devtools.Network.SetCookieRequest {
  const partitionKey = partition && JSON.parse(partition);
  return {
    ...cookie,
    expires: expirationDate,
    sameSite: PROTOCOL_SAME_SITE[sameSite],
    ...(partitionKey && { partitionKey }),
  };
}

export const cookieKey = ({ domain, path, name, partition }: Cookie) => JSON.stringify([domain, path, name, partition]);

export function compareCookies(
  before: ReadonlyMap<string, Cookie>,
  after: ReadonlyMap<string, Cookie>,
  { nowMs, isOwnRemoval }: { nowMs: number; isOwnRemoval: (cookie: Cookie) => boolean },
): CookieChange[] {
  const changes: CookieChange[] = [];
  for (const [key, cookie] of before) {
    if (after.has(key)) continue;
    const hasExpired = (cookie.expirationDate ?? Number.POSITIVE_INFINITY) * 1000 <= nowMs;
    // A site deletes a cookie by writing it with a time that has passed.
    const cause = isOwnRemoval(cookie) ? 'explicit' : hasExpired ? 'expired' : 'expired-overwrite';
    changes.push({ cookie, cause, isRemoved: true });
  }
  for (const [key, cookie] of after) {
    const old = before.get(key);
    if (!old) changes.push({ cookie, cause: 'inserted', isRemoved: false });
    else if (JSON.stringify(old) !== JSON.stringify(cookie)) {
      const cause = old.value === cookie.value ? 'inserted-no-value-change-overwrite' : 'inserted';
      changes.push({ cookie: old, cause: 'overwrite', isRemoved: true }, { cookie, cause, isRemoved: false });
    }
  }
  return changes;
}

/** One `Set-Cookie` line; null when the browser would not take it either. */
export function parseSetCookie(line: string, url: string): CookieDetails | null {
  const [pair = '', ...attributes] = line.split(';');
  const equals = pair.indexOf('=');
  const name = pair.slice(0, Math.max(equals, 0)).trim();
  const value = pair.slice(equals + 1).trim();
  if (name === '' && value === '') return null;
  const read = new Map(
    attributes.map((attribute) => {
      const [key = '', ...rest] = attribute.split('=');
      return [key.trim().toLowerCase(), rest.join('=').trim()];
    }),
  );
  const maxAge = Number(read.get('max-age') || Number.NaN);
  const expiresMs = Number.isNaN(maxAge) ? Date.parse(read.get('expires') ?? '') : Date.now() + maxAge * 1000;
  const path = read.get('path');
  const sameSite = Object.entries(SAME_SITE).find(
    ([text]) => text.toLowerCase() === read.get('samesite')?.toLowerCase(),
  );
  return {
    url,
    name,
    value,
    ...(read.get('domain') && { domain: read.get('domain') }),
    ...(path?.startsWith('/') && { path }),
    secure: read.has('secure'),
    httpOnly: read.has('httponly'),
    ...(sameSite && { sameSite: sameSite[1] }),
    ...(!Number.isNaN(expiresMs) && { expirationDate: Math.max(expiresMs / 1000, 1) }),
  };
}
