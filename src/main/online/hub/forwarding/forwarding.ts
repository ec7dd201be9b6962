// The frames of other features, which the link checks and hands on without understanding them.
import { createEvent } from '../../../../shared/base/event';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { HubFeatures } from '../gates/hub-features';
import { createConfigForwarding } from './config-forwarding';
import { createLiveViewForwarding, type LinkForLiveView } from './live-view-forwarding';
import { createNoticeForwarding, type NoticeTakers } from './notice-forwarding';

/** What each of them uses. */
export type ForwardingDeps = {
  hub: HubFeatures;
  /** What the desktop offers the hub may have changed. */
  onOfferChange(): void;
  quiet: QuietLog;
};
export type Forwarding = ReturnType<typeof createForwarding>;

export function createForwarding(hub: HubFeatures, link: LinkForLiveView, takers: NoticeTakers, quiet: QuietLog) {
  const offer = createEvent<void>((err) => quiet.error('offer', 'kesalahan tak terduga di klien hub', { err }));
  const deps: ForwardingDeps = { hub, onOfferChange: offer.emit, quiet };
  return Object.freeze({
    liveView: createLiveViewForwarding(deps, link),
    config: createConfigForwarding(deps),
    notices: createNoticeForwarding(deps, takers),
    onOfferChange: offer.on,
  });
}
