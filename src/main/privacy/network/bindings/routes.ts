// Brings a service's session onto the route that it wants. Until that route is proven the session lets nothing out.
// All of this runs in the binding's queue.
import { attempt } from '../../../../shared/base/attempt';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import type { ActiveEndpoint } from '../endpoints/endpoint-spec';
import { networkErrorOf } from '../errors/classify-errors';
import type { DescribeError } from '../errors/describe-error';
import { type NetworkError, NetworkSetupError, networkError, SetupFailure } from '../errors/network-error';
import type { ProfileReach } from '../health/profile-reach';
import type { ProfileStatuses } from '../health/profile-statuses';
import type { Recovery } from '../health/recovery';
import { PROXY_CHECK_URL, proxyConfigFor, resolutionMatches } from '../profiles/proxy-config';
import { closeRoute, leaveOldRoute, useSystemRoute } from './plain-routes';
import { activeEndpointOf, isSameRoute, type ServiceBinding, type ServiceBindings } from './service-bindings';
import type { SyncBinding } from './view-overrides';

export type RoutesDeps = {
  bindings: Pick<ServiceBindings, 'recordOf' | 'profileIdOf'>;
  endpoints: Pick<EndpointManager, 'acquire' | 'release' | 'current'>;
  reach: Pick<ProfileReach, 'specOf' | 'probeUnlessFresh'>;
  statuses: Pick<ProfileStatuses, 'fail' | 'heal' | 'noteChange'>;
  recovery: Pick<Recovery, 'schedule' | 'cancelFor'>;
  syncBinding: SyncBinding;
  describe: DescribeError;
  quietLog: QuietLog;
  log: Logger;
};
export type Routes = ReturnType<typeof createRoutes>;

export function createRoutes(deps: RoutesDeps) {
  const { bindings, endpoints, reach, statuses, recovery, syncBinding, describe, quietLog, log } = deps;
  const setFailClosed = (binding: ServiceBinding) => closeRoute(binding, log);
  const wantedNow = (binding: ServiceBinding) => bindings.profileIdOf(bindings.recordOf(binding));

  function releaseLease(binding: ServiceBinding) {
    if (binding.lease !== null) endpoints.release(binding.lease, binding.instanceId);
    binding.lease = null;
  }

  function isOnTarget(binding: ServiceBinding, profileId: string | null): boolean {
    if (profileId === null) return binding.applied === 'system';
    const active = activeEndpointOf(binding);
    return active !== null && binding.lease === profileId && isSameRoute(active, endpoints.current(profileId));
  }

  /** After a failure the caller must close the session: it may have taken the setting. */
  async function pointTo(binding: ServiceBinding, endpoint: ActiveEndpoint) {
    const { session } = binding;
    const config = attempt(
      () => proxyConfigFor(endpoint.proxy, endpoint.bypass),
      () => null,
    );
    if (!config) throw new SetupFailure(networkError('config'));
    await session.setProxy(config);
    if (!resolutionMatches(await session.resolveProxy(PROXY_CHECK_URL), endpoint.proxy)) {
      throw new SetupFailure(networkError('config', 'net.verifyFailed'));
    }
    if (!isSameRoute(binding.applied, endpoint)) await leaveOldRoute(session);
    binding.applied = endpoint;
  }

  async function failClosed(binding: ServiceBinding, profileId: string, error: NetworkError): Promise<never> {
    const { instanceId: id } = binding;
    releaseLease(binding);
    await setFailClosed(binding);
    binding.failed = true;
    statuses.fail(profileId, error);
    syncBinding(binding);
    const message = 'proxy/VPN layanan gagal dipasang; koneksi diblokir (gagal-tertutup)';
    quietLog.warn(`failclosed:${profileId}:${id}`, message, { id, profileId, reason: error.code });
    throw new NetworkSetupError(error, describe(error).message);
  }

  async function useProfile(binding: ServiceBinding, profileId: string, shouldProbe: boolean) {
    const spec = reach.specOf(profileId);
    if (binding.lease !== profileId) releaseLease(binding);
    if (!isOnTarget(binding, profileId) && binding.applied !== 'fail-closed') await setFailClosed(binding);
    syncBinding(binding); // before the first request on the new route

    const endpoint = await endpoints.acquire(profileId, binding.instanceId, () => spec);
    binding.lease = profileId;
    const verdict = shouldProbe && !binding.removed ? await reach.probeUnlessFresh(profileId, spec) : null;
    if (binding.removed) return releaseLease(binding);
    if (verdict && !verdict.ok) {
      recovery.schedule(profileId, binding.instanceId);
      throw new SetupFailure(verdict.error);
    }
    await pointTo(binding, endpoint);
    statuses.heal(profileId);
  }

  return Object.freeze({
    wantedNow,
    releaseLease,
    setFailClosed,
    pointTo,
    isHealthy: (binding: ServiceBinding) =>
      wantedNow(binding) === binding.wanted && !binding.failed && isOnTarget(binding, binding.wanted),

    /** Answers whether the route is another one now. Fails with a `NetworkSetupError`. */
    async applyBinding(binding: ServiceBinding, { shouldProbe }: { shouldProbe: boolean }): Promise<boolean> {
      if (binding.removed) return false;
      const before = binding.applied;
      const wanted = wantedNow(binding);
      binding.wanted = wanted;
      if (wanted === null) {
        releaseLease(binding);
        await useSystemRoute(binding);
      } else {
        await useProfile(binding, wanted, shouldProbe).catch((error) =>
          failClosed(binding, wanted, networkErrorOf(error)),
        );
      }
      if (binding.removed) return false;
      binding.failed = false;
      recovery.cancelFor(binding.instanceId);
      syncBinding(binding);
      statuses.noteChange();
      return !isSameRoute(before, binding.applied);
    },
  });
}
