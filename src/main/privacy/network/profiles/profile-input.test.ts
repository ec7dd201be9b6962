import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ProfileInput } from '../../../../shared/privacy/network-profile';
import { makeKey } from '../../../../testing/fixtures/network/wireguard-peer';
import { normalizeBypassRule } from './bypass-rules';
import { normalizeProfileInput, type ProfileCurrent, type SecretChange } from './profile-input';
import { proxyConfigFor, resolutionMatches } from './proxy-config';

const CONFIG = `[Interface]\nPrivateKey = ${makeKey()}\nAddress = 10.0.0.2\n
[Peer]\nPublicKey = ${makeKey()}\nEndpoint = vpn.example:500\nAllowedIPs = 0.0.0.0/0\n`;
const FIELDS = {
  name: 'Office',
  type: 'http',
  host: 'proxy.example',
  port: 8080,
  username: 'sari',
  bypass: ['*.lan'],
  timezone: 'Asia/Jakarta',
  acceptLanguage: 'id',
} as const;
const PROXY: ProfileCurrent = { ...FIELDS, hasPassword: true, hasWireguardConfig: false };
const TUNNEL: ProfileCurrent = {
  ...PROXY,
  type: 'wireguard',
  host: null,
  port: null,
  username: null,
  hasPassword: false,
  hasWireguardConfig: true,
};

test('gives every field its stored form', () => {
  const { fields } = normalizeProfileInput({
    ...FIELDS,
    name: '  a\x07b  c ',
    host: '  Proxy.Corp.EXAMPLE. ',
    username: '',
    bypass: [' ', ...new Array(100).fill('*.LAN')],
    timezone: 'asia/jakarta',
    acceptLanguage: 'en-US, en',
  });
  assert.deepEqual(fields, {
    ...FIELDS,
    name: 'a b c',
    host: 'proxy.corp.example',
    username: null,
    acceptLanguage: 'en-US,en;q=0.9',
  });
});

test('a new name alone keeps everything else', () => {
  const renamed = normalizeProfileInput({ name: 'Home', type: 'http' }, PROXY);
  assert.deepEqual(renamed, { fields: { ...FIELDS, name: 'Home' }, secrets: {}, wireguardSummary: null });
});

test.each<[string, ProfileCurrent | null, Partial<ProfileInput>, SecretChange]>([
  ['a new proxy', null, {}, { password: null }],
  ['another kind of proxy', PROXY, { type: 'socks5', username: 'a:b', wireguardConfig: null }, {}],
  ['an emptied password', PROXY, { password: '' }, { password: null }],
  ['a long password for HTTP', PROXY, { password: 'x'.repeat(300) }, { password: 'x'.repeat(300) }],
  [
    'a proxy that becomes a tunnel',
    PROXY,
    { type: 'wireguard', password: 'x', wireguardConfig: CONFIG },
    { password: null, wireguardConfig: CONFIG },
  ],
  ['a tunnel that becomes a proxy', TUNNEL, { password: 'x' }, { password: 'x', wireguardConfig: null }],
  ['a tunnel with a blank text', TUNNEL, { type: 'wireguard', password: null, wireguardConfig: ' ' }, {}],
])('the secrets of %s', (_, current, change, secrets) => {
  assert.deepEqual(normalizeProfileInput({ ...FIELDS, ...change }, current).secrets, secrets);
});

test.each<[string, Partial<ProfileInput>, ProfileCurrent?]>([
  ['val.name', { name: '\u202e\u200f' }],
  ['val.invalid', { type: 'ftp' as never }],
  ['val.invalid', { type: 'wireguard', wireguardConfig: 'nonsense' }],
  ['val.bypassTooMany', { bypass: new Array(101).fill('a') }],
  ['val.timezone', { timezone: 'Mars/Olympus' }],
  ['val.timezone', { timezone: '+0700' }],
  ['val.acceptLanguage', { acceptLanguage: 'en\r\nX: 1' }],
  ['val.wireguardRequired', { type: 'wireguard', wireguardConfig: null }, TUNNEL],
  ['val.hostRequired', { host: undefined }, TUNNEL],
  ['val.host', { host: '[proxy.example]' }],
  ['val.host', { host: 'a;direct' }],
  ['val.portRequired', { port: null }, PROXY],
  ['val.port', { port: 1.5 }],
  ['val.username', { username: 'a:b' }],
  ['val.password', { type: 'socks5', password: 'é'.repeat(128) }],
  ['val.password', { type: 'socks5' }, { ...PROXY, readPassword: () => 'x'.repeat(256) }],
  ['val.passwordWithoutUser', { username: null }, PROXY],
])('%s for %j', (key, change, current) => {
  assert.throws(() => normalizeProfileInput({ ...FIELDS, ...change }, current), { key });
});

test('bypass rules', () => {
  const stored = {
    '<LOCAL>': '<local>',
    'FD00:0::/8': 'fd00::/8',
    '.Corp.example': '.corp.example',
    'HTTPS://Intranet.local:8443': 'https://intranet.local:8443',
    'http://10.1.2.3:8080': 'http://10.1.2.3:8080',
    '[FE80::0:1]:8080': '[fe80::1]:8080',
    'http://FE80::1': 'http://fe80::1',
  };
  for (const [given, rule] of Object.entries(stored)) {
    assert.deepEqual([given, rule].map(normalizeBypassRule), [rule, rule]);
  }
  const malformed =
    'ftp://host|http://host/path|host/8|10.0.0.0/33|[::1|[1.2.3.4]|host:0|host:http|:80|http://|host.|a..b|a b|a,*|a;b|<-loopback>';
  for (const rule of malformed.split('|')) assert.throws(() => normalizeBypassRule(rule), { key: 'val.bypass' }, rule);
  for (const rule of ['0.0.0.0/0', '::/0', '*', '*.*', '.*', 'http://*', '*:8080']) {
    assert.throws(() => normalizeBypassRule(rule), { key: 'val.bypassAll' }, rule);
  }
});

test('a session is given one proxy for everything, and must answer with exactly that', () => {
  const proxy = { scheme: 'socks5', host: '::1', port: 1080 } as const;
  assert.deepEqual(proxyConfigFor(proxy, ['*.LAN']), {
    mode: 'fixed_servers',
    proxyRules: 'socks5://[::1]:1080',
    proxyBypassRules: '*.lan,<-loopback>',
  });
  assert.throws(() => proxyConfigFor({ ...proxy, host: 'a;https=b' }, []), /host proxy/);
  assert.throws(() => proxyConfigFor(proxy, ['*']), { key: 'val.bypassAll' });
  const answers = ['socks5 [::1]:1080;', 'SOCKS5 [::1]:1080; DIRECT', 'PROXY [::1]:1080', 'DIRECT', ''];
  assert.deepEqual(
    answers.filter((answer) => resolutionMatches(answer, proxy)),
    [answers[0]],
  );
});
