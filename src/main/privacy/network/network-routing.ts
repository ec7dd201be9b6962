// Puts together all that decides which way the requests of each service take, and follows what changes it.

import type { Settings } from '../../../shared/app/settings';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import { createQuietLog } from '../../base/limits/quiet-log';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import type { ServiceRegistry } from '../../services/registry/registry';
import { createNetworkHook } from './bindings/network-hook';
import { createProxyLogins } from './bindings/proxy-logins';
import { createReapplication } from './bindings/reapplication';
import { createRoutes } from './bindings/routes';
import type { ServiceBindings } from './bindings/service-bindings';
import { createViewOverrides } from './bindings/view-overrides';
import type { EndpointManager } from './endpoints/endpoint-manager';
import type { DescribeError } from './errors/describe-error';
import { createLoadWatch } from './health/load-watch';
import type { ProfileReach } from './health/profile-reach';
import { createProfileStatuses } from './health/profile-statuses';
import { createRecovery } from './health/recovery';
import type { NetworkTiming } from './network-timing';
import type { NetworkPlatform } from './platform/platform-contract';
import type { ProfileChange } from './profiles/profile-operations';
import type { ProfileStore } from './profiles/profile-store';

export type NetworkRoutingDeps = {
  bindings: ServiceBindings;
  store: ProfileStore;
  reach: ProfileReach;
  endpoints: EndpointManager;
  platform: NetworkPlatform;
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  registry: Pick<ServiceRegistry, 'get'>;
  reloadService: (serviceId: string) => void;
  onWake: (listener: () => void) => Unsubscribe;
  describe: DescribeError;
  timing: NetworkTiming;
  now: () => number;
  timers: Timers;
  log: Logger;
};

export function createNetworkRouting(deps: NetworkRoutingDeps) {
  const { bindings, store, reach, endpoints, platform, settings, registry, describe, timing, now, timers, log } = deps;
  const quietLog = createQuietLog(log, timers.monotonicMs);
  const ends = createEndings();
  let isStopped = false;

  const usersOf = (profileId: string) =>
    bindings.wanting(profileId).flatMap(({ mainView, instanceId }) => (mainView ? [instanceId] : []));
  const statuses = createProfileStatuses({ store, endpoints, usersOf, describe, log });
  const recovery = createRecovery({
    reach,
    statuses,
    onRecovered: (profileId, serviceId) => changes.bringBack(profileId, serviceId),
    delaysMs: timing.recoveryDelaysMs,
    timers,
    log,
  });
  const syncBinding = createViewOverrides({ store, settings, bindings, log });
  const routes = createRoutes({ bindings, endpoints, reach, statuses, recovery, syncBinding, describe, quietLog });
  const reloadService = (serviceId: string) => isStopped || deps.reloadService(serviceId);
  const changes = createReapplication({
    bindings,
    routes,
    endpoints,
    reach,
    statuses,
    recovery,
    reloadService,
    quietLog,
  });
  const { handshakeWaitMs } = timing;
  const loads = createLoadWatch({ store, endpoints, statuses, handshakeWaitMs, now, timers, quietLog });
  const { onLoad } = loads;

  function followSettings(next: Settings, previous: Settings) {
    if (next.network.defaultProfileId !== previous.network.defaultProfileId) {
      const followers = bindings.all().filter((binding) => bindings.recordOf(binding).networkProfileId === null);
      for (const binding of followers) void changes.reapplyAndReload(binding);
    }
    if (next.privacy.webrtcProtection !== previous.privacy.webrtcProtection) bindings.all().forEach(syncBinding);
    if (next.language !== previous.language) statuses.noteChange();
  }

  function followWake() {
    const waiting = recovery.waitingProfiles();
    for (const profileId of waiting) recovery.kick(profileId);
    for (const binding of bindings.all()) {
      const { state } = binding.route;
      if (state.name === 'blocked' && !waiting.includes(state.profileId)) void changes.reapplyAndReload(binding);
    }
  }

  return Object.freeze({
    statuses,
    hook: createNetworkHook({
      bindings,
      routes,
      registry,
      platform,
      endpoints,
      statuses,
      recovery,
      syncBinding,
      onLoad,
    }),

    /** Settles when the services of a changed or removed profile are on their new route, or blocked. */
    async followProfile(profileId: string, change: ProfileChange) {
      statuses.noteChange();
      if (change === 'created' || change === 'renamed') return changes.reviveBindings(profileId);
      recovery.cancel(profileId);
      loads.forget(profileId);
      await changes.reapplyProfile(profileId);
    },

    /** A test got through. */
    noteWorking(profileId: string) {
      statuses.heal(profileId);
      if (recovery.waitingProfiles().includes(profileId)) recovery.kick(profileId);
      else changes.reviveBindings(profileId);
    },

    start() {
      ends.add(
        platform.onProxyLogin(createProxyLogins({ bindings, endpoints, statuses })),
        endpoints.onChange(changes.followEndpoint),
        endpoints.onState(statuses.noteChange),
        endpoints.onUpstream((profileId, { ok }) => ok || changes.verifyUpstreamDown(profileId)),
        settings.onChange(followSettings),
        deps.onWake(followWake),
      );
    },

    /** Sessions keep their routes, except to the local ports that are about to be free. */
    async stop() {
      isStopped = true;
      for (const end of [ends.endAll, recovery.stop, loads.stop, statuses.stop]) end();
      await Promise.all(bindings.all().map(changes.leaveLocalEndpoint));
    },
  });
}
