/*
 * Checks the decisions behind keeping a sign-in as plain functions, with a fixed time and no
 * browser. The details that persisting answers are fed back in as a cookie, so reverting and
 * renewing are tested against the mark really written, not a copied number. Other checks are
 * tables of small changes to an accepted base, so a failing row points at one rule.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Cookie } from '../../../host/api';
import { authCookieClass } from './auth-cookies';
import { type CookieStoreFacts, cookieStoreSecurity } from './cookie-store-security';
import { cookieUrl, persistDetails, renewDetails, revertDetails } from './kept-cookies';

const DAY_S = 24 * 60 * 60;
const NOW_S = 1_770_000_000;
/**
 * The 789 ms must be dropped before the mark is added. Left in, .789 + .271828 would carry into
 * the next second and spoil both the whole seconds and the mark.
 */
const facts = { nowMs: NOW_S * 1_000 + 789, serviceOrigin: 'https://a.example' };

const cookie = (fields: Partial<Cookie> = {}): Cookie => ({
  name: 'sid',
  value: 'x',
  domain: 'a.example',
  hostOnly: true,
  path: '/',
  secure: true,
  httpOnly: true,
  session: true,
  sameSite: 'lax',
  ...fields,
});
const lasting = (expirationDate: number) => cookie({ session: false, expirationDate });

test('a kept cookie lasts 14 days, is recognised by its end, and turns back into what it was', () => {
  const details = persistDetails(cookie({ hostOnly: false, domain: '.a.example' }), facts)!;
  assert.equal(Math.floor(details.expirationDate!), NOW_S + 14 * DAY_S);
  // The details are laid over the cookie as the browser would store them; session has to be set by
  // hand because the details do not carry it.
  const kept = { ...cookie({ hostOnly: false }), ...details, session: false };
  // The key is taken out, not set to undefined, as the strict comparison tells the two apart.
  const { expirationDate: _, ...original } = details;
  assert.deepEqual(revertDetails(kept, facts), original);
  assert.equal(persistDetails(kept, facts), null);

  const end = details.expirationDate!;
  // The mark may be off by less than 2 µs: here it is missing, 5 µs early, 1,000 µs late, and no
  // number at all.
  for (const other of [Math.floor(end), end - 5e-6, end + 0.001, Number.NaN]) {
    assert.equal(revertDetails(lasting(other), facts), null, String(other));
  }
});

test('renews only its own cookies, when their end comes near', () => {
  const fraction = persistDetails(cookie(), facts)!.expirationDate! % 1;
  // Renewal starts below 13 days left, so 13.01 days is too early and 12 is due. Twelve days
  // without the mark belong to the site, and a cookie that ended a day ago is not revived.
  const cases: Array<[leftDays: number, fraction: number, isRenewed: boolean]> = [
    [13.01, fraction, false],
    [12, fraction, true],
    [12, 0, false],
    [-1, fraction, false],
  ];
  for (const [days, part, isRenewed] of cases) {
    const details = renewDetails(lasting(Math.floor(NOW_S + days * DAY_S) + part), facts);
    assert.equal(details !== null, isRenewed, String(days));
  }
});

test('leaves alone what the browser would not take back', () => {
  // Prefixes count in any letter case. The long value fails by one character: 3 for "sid" and
  // 4,094 make 4,097, above 4,096.
  const refused: Array<Partial<Cookie>> = [
    { name: '__Host-sid', path: '/x' },
    { name: '__HOST-sid', hostOnly: false, domain: '.a.example' },
    { name: '__secure-sid', secure: false },
    { sameSite: 'no_restriction', secure: false },
    { name: '', value: '' },
    { value: 'x'.repeat(4_094) },
    { domain: 'a example' },
  ];
  for (const fields of refused) assert.equal(persistDetails(cookie(fields), facts), null, JSON.stringify(fields));
  // The same prefix passes with the base fields, so the path and the domain caused the refusals
  // above.
  assert.ok(persistDetails(cookie({ name: '__Host-sid' }), facts));
});

test('finds an address that the cookie belongs to', () => {
  // The service's scheme and port are used only for its own host, and over http only if the cookie
  // is not secure or the host is loopback. The last two paths must stay paths: joined as text,
  // they could name another host.
  const cases: Array<[Partial<Cookie>, serviceOrigin: string | null, url: string]> = [
    [{}, null, 'https://a.example/'],
    [{ domain: '.A.example', path: '/x' }, 'not an address', 'https://a.example/x'],
    [{ secure: false }, 'http://a.example:8080', 'http://a.example:8080/'],
    [{ secure: true }, 'http://a.example:8080', 'https://a.example/'],
    [{ secure: true, domain: '127.0.0.1' }, 'http://127.0.0.1:8080', 'http://127.0.0.1:8080/'],
    [{ domain: '::1', secure: false }, 'http://[::1]:8080', 'http://[::1]:8080/'],
    [{ domain: 'b.example' }, 'https://a.example:8443', 'https://b.example/'],
    [{ path: '//mallory.example/' }, null, 'https://a.example//mallory.example/'],
    [{ path: '/\\mallory.example/' }, null, 'https://a.example//mallory.example/'],
  ];
  for (const [fields, origin, url] of cases) assert.equal(cookieUrl(cookie(fields), origin), url);
});

test('knows by its name a cookie that may hold a sign-in', () => {
  // Order decides: XSRF-TOKEN also matches "token", but csrf is tried first. The last name has 4 +
  // 253 = 257 characters, one too many, and is refused before any pattern runs.
  const names: Record<string, string | null> = {
    SID: 'google',
    '__Secure-1PSIDTS': 'google',
    '__Host-3PSID': 'google',
    C_USER: 'meta',
    'XSRF-TOKEN': 'csrf',
    keep_me: 'remember',
    'oidc.bearer': 'auth-token',
    'connect.sid': 'session-id',
    my_sid_2: 'session-id',
    sso: 'other-auth',
    browser: null,
    theme: null,
    [`auth${'x'.repeat(253)}`]: null,
  };
  for (const [name, cls] of Object.entries(names)) assert.equal(authCookieClass(name), cls, name);
});

test('trusts the cookie file only where the system encrypts it', () => {
  const linux: CookieStoreFacts = {
    platform: 'linux',
    isPackaged: true,
    linuxBackend: 'kwallet6',
    linuxEncryptionAvailable: true,
    testSecure: false,
  };
  // The test switch counts only in a build that is not packaged, and there it outranks even
  // basic_text. Being unpackaged alone changes nothing.
  const cases: Array<[Partial<CookieStoreFacts>, reason: string | null]> = [
    [{}, null],
    [{ linuxEncryptionAvailable: false }, 'linux_basic_text'],
    [{ linuxBackend: 'basic_text' }, 'linux_basic_text'],
    [{ linuxBackend: null }, 'linux_unknown_backend'],
    [{ platform: 'win32', linuxBackend: null }, null],
    [{ platform: 'freebsd' }, 'unencrypted_build'],
    [{ isPackaged: false }, null],
    [{ isPackaged: false, linuxBackend: 'basic_text' }, 'linux_basic_text'],
    [{ isPackaged: false, linuxBackend: 'basic_text', testSecure: true }, null],
    [{ linuxBackend: 'basic_text', testSecure: true }, 'linux_basic_text'],
  ];
  for (const [changes, reason] of cases) {
    const expected = reason === null ? { secure: true } : { secure: false, reason };
    assert.deepEqual(cookieStoreSecurity({ ...linux, ...changes }), expected);
  }
});
