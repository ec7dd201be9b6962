// For each service that was opened in this run: the route that it wants, and the one that its session is on.
import type { Session } from '../../../../host/api';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { HookContext } from '../../../services/views/hooks/feature-hook';
import type { ActiveEndpoint } from '../endpoints/endpoint-spec';
import type { NetworkView } from '../platform/platform-contract';
import { createStepQueue, type Enqueue } from '../step-queue';

export type ServiceBinding = {
  readonly instanceId: string;
  readonly session: Session;
  /** The service's page and its popups. */
  readonly views: Set<NetworkView>;
  /** Every change of the route waits its turn here. */
  readonly enqueue: Enqueue;
  /** Takes the service's page away. */
  readonly stopView: HookContext['failClosed'];
  /** For when the registry no longer has the service. */
  instance: ServiceInstance;
  /** The profile's id, as of the last time that a route was set up. */
  wanted: string | null;
  applied: ActiveEndpoint | 'system' | 'fail-closed' | null;
  /** The profile whose endpoint it keeps running. */
  lease: string | null;
  mainView: NetworkView | null;
  /** Blocked until a route could be set up again. */
  failed: boolean;
  removed: boolean;
};

export const activeEndpointOf = ({ applied }: ServiceBinding) => (typeof applied === 'string' ? null : applied);

export const isSameRoute = (one: ServiceBinding['applied'], other: ServiceBinding['applied']) =>
  JSON.stringify(one) === JSON.stringify(other);

export type ServiceBindingsDeps = { registry: Pick<ServiceRegistry, 'get'>; settings: Pick<SettingsService, 'get'> };
export type ServiceBindings = ReturnType<typeof createServiceBindings>;

export function createServiceBindings({ registry, settings }: ServiceBindingsDeps) {
  const bindings = new Map<string, ServiceBinding>();
  const all = () => [...bindings.values()];
  const recordOf = ({ instanceId, instance }: ServiceBinding) => registry.get(instanceId) ?? instance;
  /** Null: the computer's own route. */
  const profileIdOf = (service: ServiceInstance | undefined) =>
    service?.networkProfileId ?? settings.get().network.defaultProfileId;

  return Object.freeze({
    all,
    recordOf,
    profileIdOf,
    get: (serviceId: string) => bindings.get(serviceId),
    ofSession: (session: Session) => all().find((binding) => binding.session === session),
    wanting: (profileId: string) => all().filter(({ wanted }) => wanted === profileId),
    add({ instance, session, failClosed }: HookContext): ServiceBinding {
      const binding: ServiceBinding = {
        instanceId: instance.id,
        session,
        views: new Set(),
        enqueue: createStepQueue(),
        stopView: failClosed,
        instance,
        wanted: null,
        applied: null,
        lease: null,
        mainView: null,
        failed: false,
        removed: false,
      };
      bindings.set(instance.id, binding);
      return binding;
    },
    remove(binding: ServiceBinding) {
      binding.removed = true;
      binding.mainView = null;
      binding.views.clear();
      bindings.delete(binding.instanceId);
    },
  });
}
