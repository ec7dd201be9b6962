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
import { activeEndpointOf, type ServiceBinding, type ServiceBindings } from './service-bindings';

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
        .map((binding) => binding.enqueue(() => !binding.removed && binding.wanted === profileId && step(binding))),
    );

  /** Its port may go to any other program. */
  const leaveLocalEndpoint = (binding: ServiceBinding) =>
    activeEndpointOf(binding)?.local && routes.setFailClosed(binding);

  const reapplyAndReload = (binding: ServiceBinding) =>
    binding.enqueue(async () => {
      const wasFailed = binding.failed;
      const isChanged = await routes.applyBinding(binding, { shouldProbe: true }).catch(() => true);
      if (isChanged && (binding.mainView || (wasFailed && !binding.failed))) reloadService(binding.instanceId);
      else if (!binding.mainView) routes.releaseLease(binding); // a sleeping service keeps no tunnel running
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
      for (const binding of all) if (binding.lease === profileId) binding.lease = null;
      await Promise.all([...all].map(reapplyAndReload));
    },

    reviveBindings(profileId: string) {
      for (const binding of bindings.wanting(profileId)) if (binding.failed) void reapplyAndReload(binding);
    },

    /** The proxy has just answered. */
    bringBack(profileId: string, serviceId: string) {
      const binding = bindings.get(serviceId);
      const step = async (blocked: ServiceBinding) => {
        if (blocked.wanted !== profileId || !blocked.failed) return;
        if (await routes.applyBinding(blocked, { shouldProbe: false }).catch(() => false)) reloadService(serviceId);
      };
      void binding?.enqueue(() => step(binding));
    },

    /** Pages are not reloaded: their requests fail meanwhile, and pass again afterwards. */
    followEndpoint({ profileId, active }: EndpointChange) {
      void forEachWanting(profileId, async (binding) => {
        if (!active) return leaveLocalEndpoint(binding);
        if (binding.failed || binding.applied === 'system' || binding.applied === null) return;
        if (endpoints.current(profileId) !== active) return; // it has ended again
        await routes.pointTo(binding, active).catch(async (error) => {
          await routes.setFailClosed(binding);
          statuses.fail(profileId, networkErrorOf(error));
        });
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
        if (!activeEndpointOf(binding)) return;
        binding.failed = true;
        await routes.setFailClosed(binding);
        if (binding.mainView) recovery.schedule(profileId, binding.instanceId); // it would wake a sleeping service
      });
    },
  });
}
