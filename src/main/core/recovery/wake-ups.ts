// The moments after which a server that was out of reach may answer again.
import type { Host } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { HubClient } from '../../online/hub/contract';

/**
 * The network is back, the computer woke up, or the screen was unlocked. With `hub` also when its link comes back, which
 * tells of a network that was there all along but led nowhere.
 */
export function onWakeUp(
  { app, power }: Pick<Host, 'app' | 'power'>,
  tell: () => void,
  hub?: Pick<HubClient, 'onReconnectedAfterGap'>,
): Unsubscribe {
  const ends = createEndings([app.onNetworkReturned(tell), power.onResumed(tell), power.onScreenUnlocked(tell)]);
  if (hub) ends.add(hub.onReconnectedAfterGap(tell));
  return ends.endAll;
}
