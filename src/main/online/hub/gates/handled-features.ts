// Which optional features both sides handle at this moment, and what the desktop therefore tells the hub of them.
import { attempt } from '../../../../shared/base/attempt';
import { DESKTOP_APP_FEATURES, type DesktopAppFeature } from '../../../../shared/online/hub-contract';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { Forwarding } from '../forwarding/forwarding';
import type { HubNeighbours } from '../hub-deps';
import type { InventoryParts } from '../inventory/inventory-parts';
import type { HubFeatures } from './hub-features';

export type HandledFeaturesDeps = {
  hub: HubFeatures;
  forwarding: Forwarding;
  neighbours: Pick<HubNeighbours, 'liveView' | 'sendGuard' | 'calls' | 'team'>;
  quiet: QuietLog;
};
export type HandledFeatures = ReturnType<typeof createHandledFeatures>;

export function createHandledFeatures({ hub, forwarding, neighbours, quiet }: HandledFeaturesDeps) {
  const { liveView, config, notices } = forwarding;
  const teamHandled = () => hub.teamSupported() === true;

  function appFeatures(): DesktopAppFeature[] {
    const holds: Partial<Record<DesktopAppFeature, boolean>> = {
      live_view: liveView.hasListeners(),
      inbox: hub.inboxSupported(),
      sync_changed: notices.hasSyncListeners(),
      'live_view.v2': liveView.hasListeners(),
      calls: hub.callsSupported(),
      team: teamHandled(),
      'live_view.team': teamHandled() && liveView.hasListeners(),
      config_changed: config.isFollowed(),
    };
    return DESKTOP_APP_FEATURES.filter((feature) => holds[feature] !== false);
  }

  /** A feature that fails to tell of itself costs only its own part. */
  const read = <Part>(part: () => Part, failure: string): Part | null =>
    attempt(part, (err) => {
      quiet.warn(failure, failure, { err });
      return null;
    });

  function inventoryParts(): InventoryParts {
    const applied = config.appliedVersions();
    const team =
      teamHandled() && read(() => neighbours.team.inventoryTeam(), 'inventory tim tidak terbaca; tidak dikirim');
    const live =
      hub.liveViewSupported() && liveView.hasListeners()
        ? read(() => neighbours.liveView.inventory(), 'inventory Tampilan Langsung tidak terbaca; dilaporkan mati')
        : null;
    const guardExtras = (id: string) =>
      read(() => neighbours.sendGuard.inventoryExtras(id), 'field pagar kirim inventory tidak terbaca') ?? {};
    return {
      features: appFeatures(),
      ...(applied && { config: applied }),
      ...(team && { team }),
      ...(live?.liveView ? { liveView: { record: live.liveView, permission: (id) => live.permissions[id] } } : {}),
      ...(hub.automationPolicySupported() && { sendGuard: guardExtras }),
    };
  }

  return Object.freeze({ teamHandled, appFeatures, inventoryParts });
}
