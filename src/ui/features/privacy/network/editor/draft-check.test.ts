import assert from 'node:assert/strict';
import { test } from 'vitest';
import { type DraftErrors, validateProfileDraft } from './draft-check';
import { draftOf, type ProfileDraft } from './profile-draft';
import { type PastedProxy, parseProxyUrl } from './proxy-address';

const check = (changes: Partial<ProfileDraft>) =>
  validateProfileDraft({ ...draftOf({ profile: null }), name: 'Office', host: 'proxy.test', port: '8080', ...changes });
const KEY = `${'A'.repeat(43)}=`;
const CONFIG = `[Interface]\nPrivateKey = ${KEY}\nAddress = 10.0.0.2\n[Peer]\nPublicKey = ${KEY}\nEndpoint = vpn.test:51820\nAllowedIPs = ::/0`;
const tunnel = (wireguardConfig: string) => ({ type: 'wireguard', wireguardConfig }) as const;

test('each problem of a draft is named at its field', () => {
  const cases: Array<[Partial<ProfileDraft>, DraftErrors]> = [
    [
      { name: ' ', host: '', port: '' },
      { name: 'nameRequired', host: 'hostRequired', port: 'portRequired' },
    ],
    [
      { host: '10.0.0', port: '65536' },
      { host: 'hostInvalid', port: 'portInvalid' },
    ],
    [{ host: '[2001:db8::1]' }, {}],
    [{ host: '1::2::3' }, { host: 'hostInvalid' }],
    [{ password: 'x' }, { username: 'usernameRequired' }],
    [{ username: 'sari', hasStoredPassword: true }, { password: 'passwordRequired' }],
    [
      { bypass: 'a b', acceptLanguage: 'en;q=2' },
      { bypass: 'bypassInvalid', acceptLanguage: 'languageInvalid' },
    ],
    [tunnel(CONFIG), {}],
    [tunnel(''), { wireguard: 'wireguardRequired' }],
    [tunnel('# nothing'), { wireguard: { code: 'missingInterface' } }],
    [tunnel(CONFIG.replace(':51820', '')), { wireguard: { code: 'badEndpoint', line: 6 } }],
  ];
  for (const [changes, errors] of cases) assert.deepEqual(check(changes).errors, errors);
});

test('a stored password is kept unless it is removed or loses its user', () => {
  const stored = { hasStoredPassword: true, passwordAction: 'keep', username: 'sari' } as const;
  const sent = [{}, { username: '' }, { passwordAction: 'clear' as const }].map(
    (edit) => check({ ...stored, ...edit }).input!.password,
  );
  assert.deepEqual(sent, [undefined, null, null]);
});

test('pasted addresses are read in the forms that providers hand out', () => {
  const cases: Array<[string, PastedProxy | null]> = [
    [
      'socks5://me:p%40ss@PROXY.test:1081/',
      { type: 'socks5', host: 'proxy.test', port: 1081, username: 'me', password: 'p@ss' },
    ],
    ['socks5h://me@[::1]', { type: 'socks5', host: '::1', port: 1080, username: 'me' }],
    ['me:%40@host:80', { host: 'host', port: 80, username: 'me', password: '%40' }],
    ['host:80:me:a:b@c', { host: 'host', port: 80, username: 'me', password: 'a:b@c' }],
    ['host:80', { host: 'host', port: 80 }],
    ['host:80:me', null],
    ['host', null],
    ['ftp://host:21', null],
  ];
  for (const [text, proxy] of cases) assert.deepEqual(parseProxyUrl(text), proxy, text);
});
