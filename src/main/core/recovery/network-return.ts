// Loads the services again that could not be reached, as soon as the network is there or the computer wakes up.
import type { Host } from '../../../host/api';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Timers } from '../../base/timing/timers';
import type { HubClient } from '../../online/hub/contract';
import type { Core } from '../wiring/create-core';
import { createTriggerCoalescer } from './trigger-coalescer';
import { onWakeUp } from './wake-ups';

const NETWORK_RETRY_GAP_MS = 2_000;

export type NetworkReturnDeps = {
  host: Pick<Host, 'app' | 'power'>;
  core: {
    views: Pick<Core['views'], 'retryNetworkErrorsNow' | 'retryProxyErrorsNow'>;
    signIns: Pick<Core['signIns'], 'info'>;
  };
  hub: Pick<HubClient, 'onReconnectedAfterGap'>;
  timers: Timers;
};

export function retryWhenNetworkReturns({ host, core, hub, timers }: NetworkReturnDeps): Unsubscribe {
  const { views, signIns } = core;
  const retry = createTriggerCoalescer(timers, NETWORK_RETRY_GAP_MS, () => {
    views.retryNetworkErrorsNow();
    views.retryProxyErrorsNow();
    signIns.info.noteNetworkBack();
  });
  return onWakeUp(host, retry, hub);
}
