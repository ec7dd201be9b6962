// A service's cookies as they travel. The browser's own file is sealed for one computer, and is of no use on another.
import * as v from 'valibot';
import type { Cookie, CookieDetails } from '../../../../host/api';
import { matching } from '../../../../shared/base/schema-rules';
import { hasKeepSignature } from '../../../services/sessions/keep-signature';
import { jsonBytesOf, keepValid, listOf, parseJsonAs, text } from '../value-rules';
import { refuseDamaged, TooLargeError } from './package-errors';

const MAX_COOKIES = 100_000;
const cookieText = (max: number) => v.pipe(text(0, max), v.regex(/^[\t\P{Cc}]*$/u));

const CookieSchema = v.object({
  name: cookieText(4_096),
  value: cookieText(16_384),
  domain: matching(/^\.?[\w.:[\]-]{1,253}$/),
  hostOnly: v.boolean(),
  path: v.pipe(cookieText(1_024), v.startsWith('/')),
  secure: v.boolean(),
  httpOnly: v.boolean(),
  sameSite: v.picklist(['unspecified', 'no_restriction', 'lax', 'strict']),
  session: v.boolean(),
  expirationDate: v.optional(v.pipe(v.number(), v.finite(), v.gtValue(0))),
});
/** The site below which alone the cookie is there. */
const PartitionSchema = v.object({ topLevelSite: text(1, 512), hasCrossSiteAncestor: v.boolean() });
const PartitionedSchema = v.object({
  ...CookieSchema.entries,
  partition: v.pipe(
    text(1, 1_024),
    v.check((partition) => parseJsonAs(PartitionSchema, partition) !== null),
  ),
});
const CookiesSchema = v.object({
  v: v.literal(1),
  cookies: listOf(v.unknown(), 0, MAX_COOKIES),
  /** By themselves: earlier versions would set them as plain ones. */
  partitioned: v.optional(listOf(v.unknown(), 0, MAX_COOKIES), []),
});
export type TravellingCookie = v.InferOutput<typeof CookieSchema> & { partition?: string };

export function buildCookiesJson(stored: readonly Cookie[]) {
  const travelling = stored.map((cookie) => {
    // One that only this computer made last: the other decides that by its own rules.
    const session = cookie.session || hasKeepSignature(cookie.expirationDate);
    const path = cookie.path.startsWith('/') ? cookie.path : '/';
    return { ...cookie, path, session, expirationDate: session ? undefined : cookie.expirationDate };
  });
  const cookies = keepValid(
    CookieSchema,
    travelling.filter(({ partition }) => partition === undefined),
  );
  const partitioned = keepValid(PartitionedSchema, travelling);
  const bytes = jsonBytesOf({ v: 1, cookies, partitioned });
  const count = cookies.length + partitioned.length;
  if (count > MAX_COOKIES) throw new TooLargeError(bytes.length);
  return { bytes, count };
}

export function parseCookiesJson(bytes: Buffer): TravellingCookie[] {
  const { cookies, partitioned } = parseJsonAs(CookiesSchema, bytes) ?? refuseDamaged('cookies.json tidak sah');
  return [...keepValid(CookieSchema, cookies), ...keepValid(PartitionedSchema, partitioned)];
}

/** Null for one that must not be set. */
export function cookieSetDetails(cookie: TravellingCookie, nowS: number): CookieDetails | null {
  const { domain, hostOnly, session, expirationDate = 0, ...rest } = cookie;
  const url = `${cookie.secure ? 'https' : 'http'}://${domain.replace(/^\./, '')}${cookie.path}`;
  if ((!session && expirationDate <= nowS) || !URL.canParse(url)) return null;
  return { url, ...rest, ...(!hostOnly && { domain }), ...(!session && { expirationDate }) };
}
