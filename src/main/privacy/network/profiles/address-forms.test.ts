/*
 * Runs the address parsers over small tables of good and bad spellings. Good ones must come out in
 * their single canonical form, bad ones as null or false. No case expects an exception, since
 * these functions answer doubtful input with null.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isHostname, parseHostPort, parseIp, parsePrefix } from './address-forms';

test('addresses have one spelling, and doubtful ones none', () => {
  const spellings = {
    '2001:DB8:0:0:0:0:0:1': '2001:db8::1',
    '1:0:2:3:4:5:6:7': '1:0:2:3:4:5:6:7',
    '::1.2.3.4': '::102:304',
    '::ffff': '::ffff',
  };
  for (const [given, canonical] of Object.entries(spellings)) assert.equal(parseIp(given)?.canonical, canonical);
  for (const bad of ['1.2.3', '01.2.3.4', '1.2.3.256', '::ffff:1.2.3.4', '::FFFF:102:304', 'fe80::1%eth0', ' ::1']) {
    assert.equal(parseIp(bad), null, bad);
  }
  // "ff0::1" starts with 0ff0, so it is no multicast address.
  const multicast = ['ff02::1', 'ff0::1', '224.0.0.1', '240.0.0.1'].filter((text) => parseIp(text)?.multicast);
  assert.deepEqual(multicast, ['ff02::1', '224.0.0.1']);
});

test('host names', () => {
  for (const good of ['Host.EXAMPLE.', 'my_proxy.lan', '_srv.example']) assert.ok(isHostname(good), good);
  for (const bad of ['', '.', 'a..b', '-a.example', 'a-.example', '256.1.1.1', 'a'.repeat(64), 'a\n'])
    assert.ok(!isHostname(bad), bad);
});

test('prefixes and ports', () => {
  assert.deepEqual(
    ['::/0', '1.2.3.4', '10.0.0.5/24'].map((text) => parsePrefix(text)?.bits),
    [0, 32, 24],
  );
  for (const bad of ['10.0.0.0/08', '10.0.0.0/8/9', '1.2.3.4/33', '1.2.3.4/'])
    assert.equal(parsePrefix(bad), null, bad);
  // Five digits are allowed, leading zeros included: "00080" is 80.
  assert.deepEqual(parseHostPort('Host.:00080'), { host: 'host', port: 80, ip: null });
  assert.equal(parseHostPort('[0::1]:500')?.host, '::1');
  for (const bad of ['[::1]', '::1:500', '[1.2.3.4]:80', 'host:0', 'host:65536', ':80'])
    assert.equal(parseHostPort(bad), null, bad);
});
