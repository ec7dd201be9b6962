// Brings a service's session onto the route that it wants. Until that route is proven the session lets nothing out.
// All of this runs in the binding's queue.
import { attempt } from '../../../../shared/base/attempt';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import type { ActiveEndpoint } from '../endpoints/endpoint-spec';
import { networkErrorOf } from '../errors/classify-errors';
import type { DescribeError } from '../errors/describe-error';
import { type NetworkError, NetworkSetupError, networkError, SetupFailure } from '../errors/network-error';
import type { ProfileReach } from '../health/profile-reach';
import type { ProfileStatuses } from '../health/profile-statuses';
import type { Recovery } from '../health/recovery';
import { PROXY_CHECK_URL, proxyConfigFor, resolutionMatches } from '../profiles/proxy-config';
import type { ServiceBinding, ServiceBindings } from './service-bindings';
import { isSameEndpoint, isSameWay, profileOf } from './service-route';
import type { SyncBinding } from './view-overrides';

export type RoutesDeps = {
  bindings: Pick<ServiceBindings, 'wantedBy'>;
  endpoints: Pick<EndpointManager, 'acquire' | 'release' | 'current' | 'info'>;
  reach: Pick<ProfileReach, 'specOf' | 'probeUnlessFresh'>;
  statuses: Pick<ProfileStatuses, 'fail' | 'heal'>;
  recovery: Pick<Recovery, 'scheduleRecovery' | 'cancelRecoveryFor'>;
  syncBinding: SyncBinding;
  describe: DescribeError;
  quietLog: QuietLog;
};
export type Routes = ReturnType<typeof createRoutes>;

export function createRoutes(deps: RoutesDeps) {
  const { bindings, endpoints, reach, statuses, recovery, syncBinding, describe, quietLog } = deps;

  /** The profile's endpoint may stop once no service holds it. */
  function releaseEndpoint({ instanceId, route }: ServiceBinding) {
    const profileId = profileOf(route.state);
    if (profileId !== null) endpoints.release(profileId, instanceId);
  }

  function isOnTarget({ instanceId, route }: ServiceBinding, wanted: string | null): boolean {
    const { state } = route;
    if (wanted === null || state.name !== 'routed') return wanted === null && state.name === 'system';
    const isHeld = endpoints.info(wanted).holders.includes(instanceId);
    return state.profileId === wanted && isHeld && isSameEndpoint(state.endpoint, endpoints.current(wanted));
  }

  function pointTo({ session, route }: ServiceBinding, profileId: string, endpoint: ActiveEndpoint) {
    const config = attempt(
      () => proxyConfigFor(endpoint.proxy, endpoint.bypass),
      () => null,
    );
    return route.open({ name: 'routed', profileId, endpoint }, async () => {
      if (!config) throw new SetupFailure(networkError('config'));
      await session.setProxy(config);
      if (!resolutionMatches(await session.resolveProxy(PROXY_CHECK_URL), endpoint.proxy)) {
        throw new SetupFailure(networkError('config', 'net.verifyFailed'));
      }
    });
  }

  async function block(binding: ServiceBinding, profileId: string, error: NetworkError): Promise<never> {
    const { instanceId: id, route } = binding;
    releaseEndpoint(binding);
    await route.close({ name: 'blocked', profileId });
    statuses.fail(profileId, error);
    syncBinding(binding);
    const message = 'proxy/VPN layanan gagal dipasang; koneksi diblokir (gagal-tertutup)';
    quietLog.warn(`failclosed:${profileId}:${id}`, message, { id, profileId, reason: error.code });
    throw new NetworkSetupError(error, describe(error).message);
  }

  async function useProfile(binding: ServiceBinding, profileId: string, shouldProbe: boolean) {
    const { instanceId, route } = binding;
    const spec = reach.specOf(profileId);
    if (profileOf(route.state) !== profileId) releaseEndpoint(binding);
    if (!isOnTarget(binding, profileId)) await route.close({ name: 'switching', profileId });
    syncBinding(binding); // before the first request on the new route

    const endpoint = await endpoints.acquire(profileId, instanceId, () => spec);
    const verdict = shouldProbe && !route.isRemoved ? await reach.probeUnlessFresh(profileId, spec) : null;
    if (route.isRemoved) return endpoints.release(profileId, instanceId);
    if (verdict && !verdict.ok) {
      recovery.scheduleRecovery(profileId, instanceId);
      throw new SetupFailure(verdict.error);
    }
    await pointTo(binding, profileId, endpoint);
    statuses.heal(profileId);
  }

  return Object.freeze({
    releaseEndpoint,
    pointTo,
    isHealthy: (binding: ServiceBinding) => isOnTarget(binding, bindings.wantedBy(binding.instanceId)),

    /** Answers whether the route is another one now. Fails with a `NetworkSetupError`. */
    async applyBinding(binding: ServiceBinding, { shouldProbe }: { shouldProbe: boolean }): Promise<boolean> {
      const { instanceId, route } = binding;
      const before = route.state;
      if (before.name === 'removed') return false;
      const wanted = bindings.wantedBy(binding.instanceId);
      if (wanted === null) {
        releaseEndpoint(binding);
        await route.useSystem();
      } else {
        await useProfile(binding, wanted, shouldProbe).catch((error) => block(binding, wanted, networkErrorOf(error)));
      }
      if (route.isRemoved) return false;
      recovery.cancelRecoveryFor(instanceId);
      syncBinding(binding);
      return !isSameWay(before, route.state);
    },
  });
}
