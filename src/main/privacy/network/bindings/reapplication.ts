// Keeps the routes of services in line with what happens later: a profile changes, an endpoint dies or comes back.
import { attempt } from '../../../../shared/base/attempt';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { EndpointChange } from '../endpoints/endpoint';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import { networkErrorOf } from '../errors/classify-errors';
import type { ProfileReach } from '../health/profile-reach';
import type { ProfileStatuses } from '../health/profile-statuses';
import type { Recovery } from '../health/recovery';
import type { Routes } from './routes';
import type { ServiceBinding, ServiceBindings } from './service-bindings';
import { profileOf } from './service-route';

export type ReapplicationDeps = {
  bindings: Pick<ServiceBindings, 'get' | 'wanting'>;
  routes: Routes;
  endpoints: Pick<EndpointManager, 'invalidate' | 'current'>;
  reach: Pick<ProfileReach, 'specOf' | 'probeNow' | 'forget'>;
  statuses: Pick<ProfileStatuses, 'fail' | 'forget' | 'noteChange'>;
  recovery: Pick<Recovery, 'schedule'>;
  /** Also opens a service whose page was taken away. */
  reloadService: (serviceId: string) => void;
  quietLog: QuietLog;
};

export function createReapplication(deps: ReapplicationDeps) {
  const { bindings, routes, endpoints, reach, statuses, recovery, reloadService, quietLog } = deps;
  const upstreamChecks = new Set<string>();

  /** The step runs for those that still want the profile when their turn comes. */
  const forEachWanting = (profileId: string, step: (binding: ServiceBinding) => unknown) =>
    Promise.all(
      bindings
        .wanting(profileId)
        .map((binding) => binding.enqueue(() => profileOf(binding.route.state) === profileId && step(binding))),
    );

  /** Its port may go to any other program. */
  const leaveLocalEndpoint = async ({ route }: ServiceBinding) => {
    const { state } = route;
    if (state.name === 'routed' && state.endpoint.local) {
      await route.close({ name: 'switching', profileId: state.profileId });
    }
  };

  const reapplyAndReload = (binding: ServiceBinding) =>
    binding.enqueue(async () => {
      const wasBlocked = binding.route.state.name === 'blocked';
      const isChanged = await routes.applyBinding(binding, { shouldProbe: true }).catch(() => true);
      if (isChanged && (binding.mainView || (wasBlocked && binding.route.state.name !== 'blocked')))
        reloadService(binding.instanceId);
      else if (!binding.mainView) routes.releaseEndpoint(binding); // a sleeping service keeps no tunnel running
    });

  return Object.freeze({
    reapplyAndReload,
    leaveLocalEndpoint,

    /** After a profile was changed or removed. */
    async reapplyProfile(profileId: string) {
      const affected = bindings.wanting(profileId);
      reach.forget(profileId);
      statuses.forget(profileId);
      await forEachWanting(profileId, leaveLocalEndpoint);
      await endpoints.invalidate(profileId);
      const all = new Set([...affected, ...bindings.wanting(profileId)]);
      await Promise.all([...all].map(reapplyAndReload));
    },

    reviveBindings(profileId: string) {
      for (const binding of bindings.wanting(profileId)) {
        if (binding.route.state.name === 'blocked') void reapplyAndReload(binding);
      }
    },

    /** The proxy has just answered. */
    bringBack(profileId: string, serviceId: string) {
      const binding = bindings.get(serviceId);
      const step = async (blocked: ServiceBinding) => {
        const { state } = blocked.route;
        if (state.name !== 'blocked' || state.profileId !== profileId) return;
        if (await routes.applyBinding(blocked, { shouldProbe: false }).catch(() => false)) reloadService(serviceId);
      };
      void binding?.enqueue(() => step(binding));
    },

    /** Pages are not reloaded: their requests fail meanwhile, and pass again afterwards. */
    followEndpoint({ profileId, active }: EndpointChange) {
      void forEachWanting(profileId, async (binding) => {
        if (!active) return leaveLocalEndpoint(binding);
        if (binding.route.state.name === 'blocked') return;
        if (endpoints.current(profileId) !== active) return; // it has ended again
        await routes
          .pointTo(binding, profileId, active)
          .catch((error) => statuses.fail(profileId, networkErrorOf(error)));
      });
      statuses.noteChange();
    },

    /** A relay could not get through. One lost connection is no outage, so the proxy behind it is asked first. */
    async verifyUpstreamDown(profileId: string) {
      const spec = attempt(
        () => reach.specOf(profileId),
        () => null,
      );
      if (!spec || upstreamChecks.has(profileId)) return;
      upstreamChecks.add(profileId);
      const relay = endpoints.current(profileId);
      const result = await reach.probeNow(profileId, spec);
      upstreamChecks.delete(profileId);
      if (result.ok || endpoints.current(profileId) !== relay) return;

      statuses.fail(profileId, result.error);
      const message = 'proxy hulu profil tidak terjangkau; layanan pemakainya diblokir sampai pulih';
      quietLog.warn(`upstream-down:${profileId}`, message, { profileId, reason: result.error.code });
      await forEachWanting(profileId, async (binding) => {
        if (binding.route.state.name !== 'routed') return;
        await binding.route.close({ name: 'blocked', profileId });
        if (binding.mainView) recovery.schedule(profileId, binding.instanceId); // it would wake a sleeping service
      });
    },
  });
}
