// Brings services that were opened before onto the route that they shall have now.
import type { EndpointManager } from '../endpoints/endpoint-manager';
import type { LoadWatch } from '../health/load-watch';
import type { ProfileReach } from '../health/profile-reach';
import type { ProfileStatuses } from '../health/profile-statuses';
import type { Recovery } from '../health/recovery';
import type { ProfileChange } from '../profiles/profile-operations';
import type { Routes } from './routes';
import { isOpen, type ServiceBinding, type ServiceBindings } from './service-bindings';
import { profileOf } from './service-route';

export type ReapplicationDeps = {
  bindings: Pick<ServiceBindings, 'all' | 'usersOf' | 'forEachUser' | 'recordOf'>;
  routes: Pick<Routes, 'applyBinding' | 'releaseEndpoint'>;
  endpoints: Pick<EndpointManager, 'current' | 'invalidate'>;
  reach: Pick<ProfileReach, 'forget'>;
  statuses: Pick<ProfileStatuses, 'forget' | 'heal'>;
  recovery: Pick<Recovery, 'cancelRecovery' | 'kickRecovery' | 'waitingProfiles'>;
  loads: Pick<LoadWatch, 'forget'>;
  reloadService: (serviceId: string) => void;
  /** Also opens a service whose page was taken away. Nobody has asked for it: what is being written in a page stays. */
  bringPageBack: (serviceId: string) => void;
};

export function createReapplication(deps: ReapplicationDeps) {
  const { bindings, routes, endpoints, reach, statuses, recovery, loads, reloadService, bringPageBack } = deps;

  const reapply = (binding: ServiceBinding) =>
    binding.enqueue(async () => {
      const wasBlocked = binding.route.state.name === 'blocked';
      const isChanged = await routes.applyBinding(binding, { shouldProbe: true }).catch(() => true);
      const isFreed = wasBlocked && binding.route.state.name !== 'blocked';
      if (isFreed) bringPageBack(binding.instanceId);
      else if (isChanged && isOpen(binding)) reloadService(binding.instanceId);
      if (!isOpen(binding)) routes.releaseEndpoint(binding); // a sleeping service keeps no tunnel running
    });

  const reapplyBlocked = (some: readonly ServiceBinding[]) =>
    void some.filter(({ route }) => route.state.name === 'blocked').map(reapply);

  return Object.freeze({
    /** Settles when the services of a changed or removed profile are on their new route, or blocked. */
    async followProfile(profileId: string, change: ProfileChange) {
      if (change === 'created' || change === 'renamed') return reapplyBlocked(bindings.usersOf(profileId));
      for (const { forget } of [reach, statuses, loads]) forget(profileId);
      recovery.cancelRecovery(profileId);
      const before = bindings.usersOf(profileId);
      // Only a port of this computer must be left by all before it is free. Nobody else waits for the slowest.
      const isElsewhere = endpoints.current(profileId)?.local === false;
      if (!isElsewhere) await bindings.forEachUser(profileId, ({ route }) => route.leaveLocalEndpoint());
      await endpoints.invalidate(profileId);
      await Promise.all([...new Set([...before, ...bindings.usersOf(profileId)])].map(reapply));
    },

    followDefaultProfile() {
      bindings
        .all()
        .filter((binding) => bindings.recordOf(binding).networkProfileId === null)
        .forEach(reapply);
    },

    /** The network is back, or the computer has woken up. */
    followWake() {
      const waiting = recovery.waitingProfiles();
      waiting.forEach(recovery.kickRecovery);
      reapplyBlocked(bindings.all().filter(({ route }) => !waiting.some((id) => id === profileOf(route.state))));
    },

    /** A test got through. */
    followSuccess(profileId: string) {
      statuses.heal(profileId);
      if (recovery.waitingProfiles().includes(profileId)) recovery.kickRecovery(profileId);
      else reapplyBlocked(bindings.usersOf(profileId));
    },
  });
}
