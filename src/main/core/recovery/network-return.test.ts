import { expect, test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { retryWhenNetworkReturns } from './network-return';

test('services are tried again as soon as the network is back or the computer wakes up, until it ends', () => {
  const host = createMemoryHost();
  const timers = createManualTimers();
  let tries = 0;
  const end = retryWhenNetworkReturns({
    host,
    core: {
      views: { retryNetworkErrorsNow: () => void tries++, retryProxyErrorsNow() {} },
      signIns: { info: { noteNetworkBack() {} } as never },
    },
    timers,
  });
  host.drive.networkReturned();
  expect(tries).toBe(1);
  timers.advance(10_000);
  host.drive.power('resumed');
  expect(tries).toBe(2);
  end();
  timers.advance(10_000);
  host.drive.networkReturned();
  expect(tries).toBe(2);
});
