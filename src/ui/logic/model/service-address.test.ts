import assert from 'node:assert/strict';
import { test } from 'vitest';
import { normalizeServiceUrl } from './service-address';

test('an address may be typed the way people write it', () => {
  const cases: Array<[typed: string, expected: string]> = [
    ['  Chat.Example.com ', 'https://chat.example.com/'],
    ['http://chat.example.com:80/a?b', 'http://chat.example.com/a?b'],
    ['localhost:3000', 'http://localhost:3000/'],
    ['127.0.0.1:60101', 'http://127.0.0.1:60101/'],
    ['nas.local', 'http://nas.local/'],
    ['chat.example.com:8080?room=1', 'https://chat.example.com:8080/?room=1'],
    ['[::1]:8443', 'https://[::1]:8443/'],
    ['192.168.1.4', 'http://192.168.1.4/'],
    ['[::1]', 'http://[::1]/'],
    ['203.0.113.4:8080', 'https://203.0.113.4:8080/'],
    ['http://intranet', 'http://intranet/'],
    ['', 'empty'],
    ['intranet', 'invalid'],
    ['chat example.com', 'invalid'],
    ['https://me:secret@chat.example.com', 'invalid'],
    ['me@chat.example.com', 'invalid'],
    ['https://', 'invalid'],
    ['mailto:me@example.com', 'protocol'],
    ['ftp://files.example.com', 'protocol'],
    ['javascript:alert(1)', 'protocol'],
  ];
  for (const [typed, expected] of cases) {
    const check = normalizeServiceUrl(typed);
    assert.equal(check.ok ? check.url : check.reason, expected, typed);
  }
});
