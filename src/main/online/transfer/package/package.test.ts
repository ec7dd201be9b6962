import { expect, test } from 'vitest';
import { TEST_COOKIE } from '../../../../testing/fixtures/test-transfer';
import { keepExpiry } from '../../../services/sessions/keep-signature';
import { jsonBytesOf } from '../value-rules';
import { parseConfigJson } from './config-json';
import { buildCookiesJson, cookieSetDetails, parseCookiesJson } from './cookies-json';
import { parseManifest, TRANSFER_KIND } from './manifest';

const NOW = Date.UTC(2030, 0, 1);
const [senderId, ownId] = [crypto.randomUUID(), crypto.randomUUID()];
const minutesAgo = (minutes: number) => ({ createdAt: new Date(NOW - minutes * 60_000).toISOString() });
const parts = { cookies: 0, localStorage: false, indexedDB: false, sessionStorage: false };
const service = { sourceId: 'chat-aaaaaa', type: 'chat', name: 'Chat', parts, bytes: 2, warnings: ['unheard_of'] };

test.each([
  ['47 hours old', minutesAgo(47 * 60), 'taken'],
  ['49 hours old', minutesAgo(49 * 60), 'decrypt_failed'],
  ['11 minutes ahead', minutesAgo(-11), 'decrypt_failed'],
  ['of a newer format', { v: 2, services: 7 }, 'incompatible'],
  ['of another mode', { mode: 'copy' }, 'decrypt_failed'],
  ['for another computer', { to: { desktopClientId: senderId } }, 'decrypt_failed'],
  ['with one service twice', { services: [service, service] }, 'decrypt_failed'],
])('a manifest %s', (_, change, verdict) => {
  const bytes = jsonBytesOf({
    v: 1,
    kind: TRANSFER_KIND,
    ...minutesAgo(0),
    appVersion: '1.0.0',
    mode: 'move',
    from: { desktopClientId: senderId, name: 'Desk', platform: 'linux' },
    to: { desktopClientId: ownId },
    services: [service],
    stream: { bytes: 9, sha256: '0'.repeat(64), indexBytes: 2 },
    ...change,
  });
  const parse = () => parseManifest(bytes, { senderId, ownId, mode: 'move', nowMs: NOW });
  if (verdict === 'taken') expect(parse().services[0]?.warnings).toEqual([]);
  else expect(parse).toThrow(expect.objectContaining({ reason: verdict }));
});

test('cookies arrive as the site made them', () => {
  const lasting = (expirationDate: number) => ({ ...TEST_COOKIE, session: false, expirationDate });
  const nowS = NOW / 1_000;
  const partition = JSON.stringify({ topLevelSite: 'https://shop.example', hasCrossSiteAncestor: true });
  const { bytes } = buildCookiesJson([
    lasting(keepExpiry(NOW)),
    { ...lasting(nowS + 5), hostOnly: false, domain: '.site.example' },
    lasting(nowS - 1),
    { ...TEST_COOKIE, domain: '' },
    { ...TEST_COOKIE, partition },
    { ...TEST_COOKIE, partition: '{}' },
  ]);
  const arrived = parseCookiesJson(bytes).map((cookie) => cookieSetDetails(cookie, nowS));
  expect(
    arrived.map((details) => details && [details.url, details.domain, details.expirationDate, details.partition]),
  ).toEqual([
    ['https://site.example/', undefined, undefined, undefined],
    ['https://site.example/', '.site.example', nowS + 5, undefined],
    null,
    ['https://site.example/', undefined, undefined, partition],
  ]);
  // What an earlier version reads, which would set it for every site.
  expect(JSON.parse(bytes.toString()).cookies).toHaveLength(3);
});

test('a configuration loses its bad fields one by one, and brings no code and no permission', () => {
  const config = {
    type: 'chat',
    muted: true,
    zoom: 3,
    ai: { send: true },
    appearance: { forceDark: true, customJs: 'steal()' },
  };
  const network = {
    profile: { id: 'net-aaaaaa', name: 'Office', type: 'http' },
    secrets: { password: 'x'.repeat(2_000) },
  };
  const bytes = jsonBytesOf({ v: 1, config, network });
  const parsed = parseConfigJson(bytes, 'chat');
  expect(parsed.config).toEqual({ type: 'chat', muted: true, appearance: { forceDark: true } });
  expect(parsed.network).toMatchObject({ profile: { name: 'Office' }, secrets: null });
  expect(() => parseConfigJson(bytes, 'custom')).toThrow('config.json');
});
