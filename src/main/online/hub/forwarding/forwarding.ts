// The frames of other features, which the link checks and hands on without understanding them.
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { HubFeatures } from '../gates/hub-features';
import type { HubNeighbours } from '../hub-deps';
import type { HubLink } from '../link/hub-link';
import { createConfigForwarding } from './config-forwarding';
import { createLiveViewForwarding } from './live-view-forwarding';
import { createNoticeForwarding } from './notice-forwarding';

export type ForwardingDeps = {
  link: Pick<HubLink, 'linkId' | 'sendText'>;
  hub: HubFeatures;
  neighbours: HubNeighbours;
  /** What the desktop offers the hub may have changed. */
  onOfferChange(): void;
  quiet: QuietLog;
};
export type Forwarding = ReturnType<typeof createForwarding>;

export const createForwarding = (deps: ForwardingDeps) =>
  Object.freeze({
    liveView: createLiveViewForwarding(deps),
    config: createConfigForwarding(deps),
    notices: createNoticeForwarding(deps),
  });
