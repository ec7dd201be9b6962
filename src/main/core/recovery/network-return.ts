// Loads the services again that could not be reached, as soon as the network is there or the computer wakes up.
import type { Host } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Timers } from '../../base/timing/timers';
import type { HubClient } from '../../online/hub/contract';
import type { Core } from '../wiring/create-core';
import { createTriggerCoalescer } from './trigger-coalescer';

const BETWEEN_RETRIES_MS = 2_000;

export type NetworkReturnDeps = {
  host: Pick<Host, 'app' | 'power'>;
  core: {
    views: Pick<Core['views'], 'retryNetworkErrorsNow' | 'retryProxyErrorsNow'>;
    signIns: Pick<Core['signIns'], 'info'>;
  };
  /** A link that comes back tells of a network that was there all along but led nowhere. */
  hub: Pick<HubClient, 'onReconnectedAfterGap'>;
  timers: Timers;
};

export function retryWhenNetworkReturns({ host, core, hub, timers }: NetworkReturnDeps): Unsubscribe {
  const { views, signIns } = core;
  const retry = createTriggerCoalescer(timers, BETWEEN_RETRIES_MS, () => {
    views.retryNetworkErrorsNow();
    views.retryProxyErrorsNow();
    signIns.info.noteNetworkBack();
  });
  const ends = createEndings([
    host.app.onNetworkReturned(retry),
    host.power.onResumed(retry),
    host.power.onScreenUnlocked(retry),
    hub.onReconnectedAfterGap(retry),
  ]);
  return ends.endAll;
}
