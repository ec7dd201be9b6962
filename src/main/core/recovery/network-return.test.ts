import { expect, test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { retryWhenNetworkReturns } from './network-return';

test('services are tried again as soon as the network or the hub is back or the computer wakes up, until it ends', () => {
  const host = createMemoryHost();
  const timers = createManualTimers();
  let tries = 0;
  let hubIsBack = (_gapMs: number) => {};
  const end = retryWhenNetworkReturns({
    host,
    core: {
      views: { retryNetworkErrorsNow: () => void tries++, retryProxyErrorsNow() {} },
      signIns: { info: { noteNetworkBack() {} } as never },
    },
    hub: {
      onReconnectedAfterGap(listener) {
        hubIsBack = listener;
        return () => {};
      },
    },
    timers,
  });
  host.drive.networkReturned();
  expect(tries).toBe(1);
  timers.advance(10_000);
  host.drive.power('resumed');
  expect(tries).toBe(2);
  timers.advance(10_000);
  hubIsBack(60_000);
  expect(tries).toBe(3);
  end();
  timers.advance(10_000);
  host.drive.networkReturned();
  expect(tries).toBe(3);
});
