// For each service that was opened in this run: its session, its pages, and the route that they are on.
import type { Session } from '../../../../host/api';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { Logger } from '../../../base/logging/log';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { HookContext } from '../../../services/views/hooks/feature-hook';
import type { NetworkView } from '../platform/platform-contract';
import { createStepQueue, type Enqueue } from '../step-queue';
import { createServiceRoute, profileOf, type ServiceRoute } from './service-route';

export type ServiceBinding = {
  readonly instanceId: string;
  readonly session: Session;
  readonly route: ServiceRoute;
  /** The service's page and its popups. */
  readonly views: Set<NetworkView>;
  /** Every change of the route waits its turn here. */
  readonly enqueue: Enqueue;
  /** Takes the service's page away. */
  readonly stopView: HookContext['failClosed'];
  /** For when the registry no longer has the service. */
  instance: ServiceInstance;
  mainView: NetworkView | null;
};

export type ServiceBindingsDeps = {
  registry: Pick<ServiceRegistry, 'get'>;
  settings: Pick<SettingsService, 'get'>;
  log: Logger;
};
export type ServiceBindings = ReturnType<typeof createServiceBindings>;

export function createServiceBindings({ registry, settings, log }: ServiceBindingsDeps) {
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
    wanting: (profileId: string) => all().filter(({ route }) => profileOf(route.state) === profileId),
    add({ instance, session, failClosed }: HookContext): ServiceBinding {
      const binding: ServiceBinding = {
        instanceId: instance.id,
        session,
        route: createServiceRoute({ serviceId: instance.id, session, log }),
        views: new Set(),
        enqueue: createStepQueue(),
        stopView: failClosed,
        instance,
        mainView: null,
      };
      bindings.set(instance.id, binding);
      return binding;
    },
    remove(binding: ServiceBinding) {
      binding.route.remove();
      binding.mainView = null;
      binding.views.clear();
      bindings.delete(binding.instanceId);
    },
  });
}
