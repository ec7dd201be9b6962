// For each service that was opened in this run: its session, its pages, and the route that they are on.
import type { Session } from '../../../../host/api';
import { createEvent, type Unsubscribe } from '../../../../shared/base/event';
import type { ServiceInstance } from '../../../../shared/services/service';
import { effectiveNetworkProfileId } from '../../../../shared/services/service-options';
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
  /** Every change of the route waits its turn here. */
  readonly enqueue: Enqueue;
  readonly views: Map<NetworkView, 'main' | 'popup'>;
  /** Takes the service's page away. */
  readonly stopView: HookContext['failClosed'];
  /** For when the registry no longer has the service. */
  instance: ServiceInstance;
  readonly endListening: Unsubscribe;
};

export type ServiceBindingsDeps = {
  registry: Pick<ServiceRegistry, 'get'>;
  settings: Pick<SettingsService, 'get'>;
  log: Logger;
};
export type ServiceBindings = ReturnType<typeof createServiceBindings>;

/** A service without its page sleeps. */
export const isOpen = ({ views }: ServiceBinding) => [...views.values()].includes('main');

export function createServiceBindings({ registry, settings, log }: ServiceBindingsDeps) {
  const bindings = new Map<string, ServiceBinding>();
  const changed = createEvent<void>((err) => log.error('pendengar rute layanan gagal', { err }));
  const proxyDown = createEvent<string>((err) => log.error('pendengar proxy profil gagal', { err }));
  const all = () => [...bindings.values()];
  const recordOf = ({ instanceId, instance }: ServiceBinding) => registry.get(instanceId) ?? instance;
  /** Those whose route belongs to the profile, whether it leads out or not. */
  const usersOf = (profileId: string) => all().filter(({ route }) => profileOf(route.state) === profileId);

  return Object.freeze({
    all,
    get: (serviceId: string) => bindings.get(serviceId),
    ofSession: (session: Session) => all().find((binding) => binding.session === session),
    usersOf,
    /** The step runs for those that still use the profile when their turn comes. */
    forEachUser: (profileId: string, step: (binding: ServiceBinding) => unknown) =>
      Promise.all(
        usersOf(profileId).map((binding) =>
          binding.enqueue(() => profileOf(binding.route.state) === profileId && step(binding)),
        ),
      ),
    recordOf,
    /** The profile that the service shall use. Null: the computer's own route. */
    wantedBy: (serviceId: string) =>
      effectiveNetworkProfileId(registry.get(serviceId) ?? bindings.get(serviceId)?.instance, settings.get()),

    add({ instance, session, failClosed }: HookContext): ServiceBinding {
      const route = createServiceRoute({ serviceId: instance.id, session, onChange: changed.emit, log });
      const binding: ServiceBinding = {
        instanceId: instance.id,
        session,
        route,
        endListening: session.onProxyDown(() => {
          // A tunnel program tells of its own troubles.
          if (route.state.name === 'routed' && !route.state.endpoint.local) proxyDown.emit(route.state.profileId);
        }),
        enqueue: createStepQueue(),
        views: new Map(),
        stopView: failClosed,
        instance,
      };
      bindings.set(instance.id, binding);
      return binding;
    },
    addView({ views }: ServiceBinding, view: NetworkView, kind: 'main' | 'popup') {
      views.set(view, kind);
      view.onDestroyed(() => {
        views.delete(view);
        changed.emit();
      });
      changed.emit();
    },
    dropViews({ views }: ServiceBinding) {
      views.clear();
      changed.emit();
    },
    remove(binding: ServiceBinding) {
      binding.endListening();
      binding.views.clear();
      bindings.delete(binding.instanceId);
      binding.route.remove();
    },
    /** A route, or the pages on it. */
    onChange: changed.on,
    /** The profile whose proxy could not be reached. */
    onProxyDown: proxyDown.on,
  });
}
