// Tells by a cookie's name alone whether it probably holds a sign-in.
import type { Cookie } from '../../../host/api';
import type { AuthCookieClass } from '../../../shared/services/session-info';

const MAX_NAME_CHARS = 256;

const GOOGLE_NAMES = new Set(
  'SID HSID SSID APISID SAPISID LSID OSID SIDCC ACCOUNT_CHOOSER __Host-GAPS __Secure-1PAPISID __Secure-3PAPISID'.split(
    ' ',
  ),
);
const GOOGLE_PATTERN = /^__(?:Secure|Host)-[13]?P?SID(?:TS|CC)?$/;
const META_NAMES = new Set('c_user xs ds_user_id sid_tt sessionid_ss sid_guard uid_tt li_at twid'.split(' '));

/** Of the name in lower case; the first that matches decides. */
const NAME_PATTERNS: ReadonlyArray<readonly [AuthCookieClass, RegExp]> = [
  ['csrf', /csrf|xsrf/],
  ['remember', /remember|persist|keep_?(?:me|login|signed)/],
  ['auth-token', /auth|token|access|refresh|(?:^|[_.-])(?:jwt|bearer)/],
  ['session-id', /sess|^sid|sid$|[_.-]sid[_.-]/],
  ['other-auth', /login|logged|account|identity|(?:^|[_.-])(?:user|sso)(?:[_.-]|$)/],
];

export function authCookieClass(name: string): AuthCookieClass | null {
  if (name.length > MAX_NAME_CHARS) return null;
  if (GOOGLE_NAMES.has(name) || GOOGLE_PATTERN.test(name)) return 'google';
  const lowerName = name.toLowerCase();
  if (META_NAMES.has(lowerName)) return 'meta';
  return NAME_PATTERNS.find(([, pattern]) => pattern.test(lowerName))?.[0] ?? null;
}

/** Two cookies with the same key replace each other. */
export const cookieKey = ({ domain, path, name, partition }: Pick<Cookie, 'domain' | 'path' | 'name' | 'partition'>) =>
  `${domain.toLowerCase()}|${path}|${name}${partition ? `|${partition}` : ''}`;
