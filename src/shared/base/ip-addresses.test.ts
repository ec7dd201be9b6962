import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isLocalAddress } from './ip-addresses';

test('tells local addresses from others', () => {
  const local = '10.0.0.5 169.254.3.4 172.31.0.1 192.168.1.1 [fe80::1%eth0] fd00::1 ::1 ::ffff:192.168.1.1'.split(' ');
  const other =
    '100.64.1.1 0.0.0.0 :: ff02::1 172.32.0.1 8.8.8.8 256.1.1.1 ::ffff:8.8.8.8 2001:db8::1 fd00::2::3 fd000::1 fd00';
  assert.deepEqual([...local, ...other.split(' ')].filter(isLocalAddress), local);
});
