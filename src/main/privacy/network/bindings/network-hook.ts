// The network profiles' part in the life of every service view: no page loads before its route stands.
import type { FeatureHook, HookContext, PageHookContext } from '../../../services/views/hooks/feature-hook';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import type { LoadWatch } from '../health/load-watch';
import type { Recovery } from '../health/recovery';
import type { NetworkPlatform } from '../platform/platform-contract';
import type { Routes } from './routes';
import { isOpen, type ServiceBinding, type ServiceBindings } from './service-bindings';
import { profileOf } from './service-route';
import type { SyncBinding } from './view-overrides';

export type NetworkHookDeps = {
  bindings: Omit<ServiceBindings, 'all' | 'onChange'>;
  routes: Pick<Routes, 'applyBinding' | 'isHealthy' | 'releaseEndpoint'>;
  platform: Pick<NetworkPlatform, 'view'>;
  endpoints: Pick<EndpointManager, 'resume'>;
  recovery: Pick<Recovery, 'kickRecovery' | 'cancelRecoveryFor'>;
  loads: Pick<LoadWatch, 'onLoad'>;
  syncBinding: SyncBinding;
};

export function createNetworkHook(deps: NetworkHookDeps): FeatureHook {
  const { bindings, routes, platform, endpoints, recovery, loads, syncBinding } = deps;

  function dropBinding(serviceId: string) {
    const binding = bindings.get(serviceId);
    if (!binding) return;
    const { route } = binding;
    routes.releaseEndpoint(binding);
    // Its endpoint will stop without anybody telling this session.
    if (profileOf(route.state) !== null) void binding.enqueue(() => route.close({ name: 'new' }));
    bindings.remove(binding);
    recovery.cancelRecoveryFor(serviceId);
  }

  function ensureBinding(context: HookContext): ServiceBinding {
    const { instance, session } = context;
    const known = bindings.get(instance.id);
    if (known?.session !== session) {
      dropBinding(instance.id);
      return bindings.add(context);
    }
    known.instance = instance;
    return known;
  }

  function addView(binding: ServiceBinding, { page }: PageHookContext, kind: 'main' | 'popup') {
    const view = platform.view(page);
    if (binding.views.has(view) || view.isDestroyed()) return;
    bindings.addView(binding, view, kind);
    if (kind === 'main') view.onMainFrameLoad((result) => loads.onLoad(binding, result));
  }

  const setUpRoute = (binding: ServiceBinding) =>
    binding.enqueue(async () => {
      if (routes.isHealthy(binding)) return syncBinding(binding);
      const { state } = binding.route;
      const shouldProbe = state.name === 'blocked' || profileOf(state) !== bindings.wantedBy(binding.instanceId);
      await routes.applyBinding(binding, { shouldProbe });
    });

  return Object.freeze({
    name: 'network',

    onSession(context) {
      const binding = ensureBinding(context);
      return binding.enqueue(() => routes.applyBinding(binding, { shouldProbe: true }));
    },

    onView(context) {
      const binding = ensureBinding(context);
      addView(binding, context, 'main');
      return setUpRoute(binding);
    },

    /** The route may be closed, with nobody left to open it: a tunnel rests after too many crashes. */
    onReload: (context) => setUpRoute(ensureBinding(context)),

    /** A popup shares the session, and so the route, of its opener. */
    onPopup(context) {
      const binding = bindings.get(context.instance.id);
      if (!binding) return;
      addView(binding, context, 'popup');
      syncBinding(binding);
    },

    async onInstanceChanged(_previous, next, context) {
      if (!context) return false;
      const binding = ensureBinding({ ...context, instance: next });
      // In the queue: a change of the route may be under way, or waiting before this one.
      return binding.enqueue(async () => {
        const { state } = binding.route;
        const isSetUp = state.name !== 'new' && state.name !== 'blocked';
        if (isSetUp && bindings.wantedBy(binding.instanceId) === profileOf(state)) {
          syncBinding(binding); // the service's own language may be new
          return false;
        }
        const isChanged = await routes.applyBinding(binding, { shouldProbe: true });
        if (!isOpen(binding)) routes.releaseEndpoint(binding);
        return isChanged;
      });
    },

    onViewDestroyed(serviceId) {
      const binding = bindings.get(serviceId);
      if (!binding) return;
      bindings.dropViews(binding);
      void binding.enqueue(() => isOpen(binding) || routes.releaseEndpoint(binding));
    },

    onInstanceRemoved: dropBinding,

    onUserRetry(serviceId) {
      const binding = bindings.get(serviceId);
      const profileId = (binding && profileOf(binding.route.state)) ?? bindings.wantedBy(serviceId);
      if (profileId === null) return;
      endpoints.resume(profileId);
      recovery.kickRecovery(profileId);
    },
  } satisfies FeatureHook);
}
