// Gives the part of the network profiles that needs one its place in the application. Loaded with the first profile.
import type { Logger } from '../../base/logging/log';
import { resolveHubUrl } from '../../online/hub/link/hub-address';
import type { ServiceBindings } from '../../privacy/network/bindings/service-bindings';
import { resolveTunnelCommand } from '../../privacy/network/endpoints/tunnel-command';
import { parseNetworkTestOverrides } from '../../privacy/network/network-overrides';
import { createNetworkProfiles, type NetworkProfiles } from '../../privacy/network/network-profiles';
import { createNetworkPlatform } from '../../privacy/network/platform/network-platform';
import type { ProfileStore } from '../../privacy/network/profiles/profile-store';
import { onWakeUp } from '../recovery/wake-ups';
import type { FeatureDeps } from './feature';

export type NetworkProfilesWiring = { deps: FeatureDeps; store: ProfileStore; bindings: ServiceBindings; log: Logger };

export function wireNetworkProfiles({ deps, store, bindings, log }: NetworkProfilesWiring): NetworkProfiles {
  const { host, environment, userData, core, lang, now, timers } = deps;
  const { app } = host;
  const { tunnelProgram, idleMs, dohUrl, echoUrl } = parseNetworkTestOverrides(environment, app.isPackaged);
  return createNetworkProfiles({
    userData,
    store,
    bindings,
    settings: core.settings,
    registry: core.registry,
    secrets: host.secrets,
    platform: createNetworkPlatform({ host, dohUrl, timers, log: log.child('platform') }),
    osPlatform: app.platform,
    echoUrl: echoUrl ?? `${resolveHubUrl(app.isPackaged, environment)}/v1/ip`,
    tunnelCommand: () => resolveTunnelCommand(app, tunnelProgram),
    reloadService: core.views.reload,
    onWake: (tell) => onWakeUp(host, tell),
    notifyUser: (message) => core.notices.notify({ kind: 'info', message }),
    timing: idleMs === null ? {} : { sidecarIdleMs: idleMs, relayIdleMs: idleMs },
    lang,
    now,
    timers,
    log,
  });
}
