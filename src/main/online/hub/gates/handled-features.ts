// Which optional features both sides handle at this moment, and what the desktop therefore tells the hub it can do.
import type { InboxObserver } from '../../../../shared/assistant/inbox-observation';
import { DESKTOP_APP_FEATURES_V055, type DesktopAppFeature } from '../../../../shared/online/hub-contract';
import { isSubstitute } from '../../../base/substitutes/substitute';
import type { Forwarding } from '../forwarding/forwarding';
import type { HubNeighbours } from '../hub-deps';
import type { HubFeatures } from './hub-features';

export type HandledFeatures = ReturnType<typeof createHandledFeatures>;

export function createHandledFeatures(
  hub: HubFeatures,
  neighbours: HubNeighbours,
  { liveView, config, notices }: Forwarding,
  inboxObserver: () => InboxObserver,
) {
  const isReal = (name: keyof HubNeighbours) => !isSubstitute(neighbours[name]);

  const liveViewHandled = () => isReal('liveView') && liveView.hasListeners();
  const guardActive = () => isReal('sendGuard');
  const callsHandled = () => hub.callsSupported() && isReal('calls');
  const teamHandled = () => hub.teamSupported() === true && isReal('team');

  function appFeatures(): DesktopAppFeature[] {
    const holds: Partial<Record<DesktopAppFeature, boolean>> = {
      'app.update': neighbours.updates.remoteUpdate !== undefined,
      update_available: neighbours.updates.handleAnnouncement !== undefined,
      live_view: liveViewHandled(),
      automation_policy: guardActive(),
      inbox: hub.inboxSupported() && !isSubstitute(inboxObserver()),
      sync_changed: notices.hasSyncListeners(),
      'live_view.v2': liveViewHandled() && neighbours.liveView.isEngineV2 === true,
      calls: callsHandled(),
      team: teamHandled(),
      'live_view.team': teamHandled() && liveViewHandled() && neighbours.liveView.enforcesTeamRights === true,
      config_changed: config.isFollowed(),
    };
    return DESKTOP_APP_FEATURES_V055.filter((feature) => holds[feature] !== false);
  }

  return Object.freeze({ liveViewHandled, guardActive, callsHandled, teamHandled, appFeatures });
}
