import assert from 'node:assert/strict';
import { test } from 'vitest';
import {
  type AddressProblem,
  allowedHostsFor,
  checkServiceUrl,
  decideNavigation,
  hostMatches,
  learnRedirectHost,
  type NavigationVerdict,
  offHostOf,
  pageOnServiceHost,
  registrableDomainOf,
  safeOrigin,
} from './address-policy';

const longPath = (chars: number) => `https://a.example/${'x'.repeat(chars - 'https://a.example/'.length)}`;

test('a service address is a web address of bounded length without credentials', () => {
  const valid: Array<[string, string]> = [
    ['  HTTPS://Chat.Example.COM ', 'https://chat.example.com/'],
    ['http://münchen.example:80', 'http://xn--mnchen-3ya.example/'],
    ['http://[::1]:8080/a?b#c', 'http://[::1]:8080/a?b#c'],
    ['http://0x7f.1/', 'http://127.0.0.1/'],
    [longPath(2_048), longPath(2_048)],
  ];
  for (const [raw, url] of valid) assert.equal(checkServiceUrl(raw).ok && url, url, raw.slice(0, 40));

  const invalid: Array<[string, AddressProblem]> = [
    ['', 'invalid'],
    ['chat.example.com', 'invalid'],
    ['https://', 'invalid'],
    ['https://./', 'invalid'],
    ['http://1.2.3.4.5/', 'invalid'],
    ['https://exa mple.com', 'invalid'],
    ['javascript:alert(1)', 'protocol'],
    ['file:///etc/passwd', 'protocol'],
    ['https://user@chat.example.com/', 'credentials'],
    ['https://trusted.example:443@evil.example/', 'credentials'],
    [longPath(2_049), 'too_long'],
    [`https://${'ü.'.repeat(100)}example/${'x'.repeat(1_700)}`, 'too_long'], // each label grows by six
  ];
  for (const [raw, problem] of invalid) {
    const checked = checkServiceUrl(raw);
    assert.equal(checked.ok ? 'valid' : checked.problem, problem, raw.slice(0, 60));
  }
});

test('a page goes on inside, outside or nowhere', () => {
  const hosts = ['chat.example.com', '*.example.org'];
  const cases: Array<[string, NavigationVerdict]> = [
    ['https://chat.example.com/', 'allow'],
    ['https://CHAT.example.com./path', 'allow'],
    ['https://example.org/', 'allow'],
    ['https://a.b.example.org:8443/', 'allow'],
    ['https://sub.chat.example.com/', 'external'],
    ['https://evil-example.org/', 'external'],
    ['https://example.org.evil.example/', 'external'],
    ['https://evil.example/?https://chat.example.com/', 'external'],
    ['https://evil.example\\@chat.example.com/', 'external'], // a backslash ends the host
    ['https://chat.example.com@evil.example/', 'deny'],
    ['https://user:pass@chat.example.com/', 'deny'],
    ['//chat.example.com/', 'deny'],
    ['mailto:a@chat.example.com', 'deny'],
    [' javascript:alert(1)', 'deny'],
    ['java\nscript:alert(1)', 'deny'],
    ['data:text/html,<script>1</script>', 'deny'],
    ['blob:https://chat.example.com/1', 'deny'],
    ['file://chat.example.com/etc/passwd', 'deny'],
    ['intent://chat.example.com/#Intent;end', 'deny'],
    ['', 'deny'],
    ['\0', 'deny'],
    [`https://${'a'.repeat(100_000)}`, 'external'],
  ];
  for (const [address, verdict] of cases) assert.equal(decideNavigation(address, hosts), verdict, address.slice(0, 60));

  const other = 'https://other.example/';
  assert.equal(decideNavigation(other, hosts, { openLinks: 'inside', localActivation: true }), 'allow');
  assert.equal(decideNavigation(other, hosts, { openLinks: 'inside' }), 'external');
  assert.equal(decideNavigation(other, hosts, { openLinks: 'browser', localActivation: true }), 'external');
});

test('a pattern covers its domain and what lies below, and nothing by accident', () => {
  const cases: Array<[host: string, pattern: string, matches: boolean]> = [
    ['[::1]', '::1', true],
    ['localhost', '*.localhost', true],
    ['a.localhost', '*.localhost', true],
    ['example.com', '*.com', false],
    ['example.com', '*', false],
    ['example.com', '*.', false],
    ['chat.example.com', 'ch*t.example.com', false],
    ['chat.example.com', '*.*.example.com', false],
    ['', '', false],
  ];
  for (const [host, pattern, matches] of cases) assert.equal(hostMatches(host, pattern), matches, `${host} ${pattern}`);
});

test('the registrable domain of a host', () => {
  const cases: Array<[string, string | null]> = [
    ['a.b.example.co.id', 'example.co.id'],
    ['shop.user.github.io', 'user.github.io'], // each user of such a site is a site of their own
    ['github.io', null],
    ['co.id', null],
    ['192.168.1.10', null],
    ['a.example.0x1f', null],
    ['[::1]', null],
    ['intranet', null],
    ['a.localhost', null],
    ['server.corp', null],
    ['-bad-.example..com', null],
  ];
  for (const [host, domain] of cases) assert.equal(registrableDomainOf(host), domain, host);
});

test('only a custom service opens up to the whole site of its address', () => {
  const address = 'https://Chat.example.co.id/login';
  assert.deepEqual(allowedHostsFor([], address, { siteWide: true }), ['chat.example.co.id', '*.example.co.id']);
  assert.deepEqual(allowedHostsFor([], address), ['chat.example.co.id']);
  assert.deepEqual(allowedHostsFor(['Web.example.com.', ''], address, { siteWide: true }), [
    'web.example.com',
    'chat.example.co.id',
  ]);
  assert.deepEqual(allowedHostsFor([], 'http://10.0.0.1/', { siteWide: true }), ['10.0.0.1']);
});

test('a redirect teaches only the same host with or without "www."', () => {
  const cases: Array<[from: string, to: string, learned: string | null]> = [
    ['https://example.com/', 'https://www.example.com/home', 'www.example.com'],
    ['http://www.example.com/', 'https://example.com/', 'example.com'],
    ['http://example.com:8080/', 'https://www.example.com:8080/', 'www.example.com'],
    ['https://example.com/', 'http://www.example.com/', null],
    ['https://example.com/', 'https://www.example.com:8443/', null],
    ['https://example.com/', 'https://login.example.com/', null],
    ['https://example.com/', 'https://user@www.example.com/', null],
    ['https://github.io/', 'https://www.github.io/', null], // that host belongs to a user named "www"
  ];
  for (const [from, to, learned] of cases) {
    const known = [new URL(from).hostname];
    const result = learnRedirectHost(known, from, to);
    if (learned) assert.deepEqual(result, [...known, learned], to);
    else assert.equal(result, known, to);
  }
  const others = ['chat.example.com'];
  assert.equal(learnRedirectHost(others, 'https://example.com/', 'https://www.example.com/'), others);
});

test('tells a page of the service from a page elsewhere', () => {
  const hosts = ['chat.example.com'];
  const cases: Array<[page: string, requireHttps: boolean, isOnHost: boolean, offHost: string | null]> = [
    ['https://chat.example.com/a', true, true, null],
    ['http://chat.example.com/a', false, true, null],
    ['http://chat.example.com/a', true, false, 'chat.example.com'],
    ['https://login.example.net/', false, false, 'login.example.net'],
    ['about:blank', false, false, null],
    ['', false, false, null],
  ];
  for (const [page, requireHttps, isOnHost, offHost] of cases) {
    assert.equal(pageOnServiceHost(page, hosts, { requireHttps }), isOnHost, page);
    assert.equal(offHostOf(page, hosts, { requireHttps }), offHost, page);
  }
});

test('logs never get a path or a query', () => {
  assert.equal(
    safeOrigin('https://user:secret@chat.example.com:8443/t/1?key=secret#x'),
    'https://chat.example.com:8443',
  );
  assert.equal(safeOrigin('mailto:somebody@example.com'), 'mailto:…');
  assert.equal(safeOrigin('secret text'), '(url tidak valid)');
});
