// The network profiles' part in the life of every service view: no page loads before its route stands.
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { FeatureHook, HookContext, PageHookContext } from '../../../services/views/hooks/feature-hook';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import type { ProfileStatuses } from '../health/profile-statuses';
import type { Recovery } from '../health/recovery';
import type { LoadResult, NetworkPlatform } from '../platform/platform-contract';
import type { Routes } from './routes';
import type { ServiceBinding, ServiceBindings } from './service-bindings';
import { profileOf } from './service-route';
import type { SyncBinding } from './view-overrides';

export type NetworkHookDeps = {
  bindings: ServiceBindings;
  routes: Routes;
  registry: Pick<ServiceRegistry, 'get'>;
  platform: Pick<NetworkPlatform, 'view'>;
  endpoints: Pick<EndpointManager, 'resume'>;
  statuses: Pick<ProfileStatuses, 'noteChange'>;
  recovery: Pick<Recovery, 'kick' | 'cancelFor'>;
  syncBinding: SyncBinding;
  onLoad: (binding: ServiceBinding, result: LoadResult) => void;
};

export function createNetworkHook(deps: NetworkHookDeps): FeatureHook {
  const { bindings, routes, registry, platform, endpoints, statuses, recovery, syncBinding, onLoad } = deps;

  function dropBinding(serviceId: string) {
    const binding = bindings.get(serviceId);
    if (!binding) return;
    const { route } = binding;
    routes.releaseEndpoint(binding);
    // Its endpoint will stop without anybody telling this session.
    if (profileOf(route.state) !== null) void binding.enqueue(() => route.close({ name: 'new' }));
    bindings.remove(binding);
    recovery.cancelFor(serviceId);
    statuses.noteChange();
  }

  function ensureBinding(context: HookContext): ServiceBinding {
    const known = bindings.get(context.instance.id);
    if (known?.session === context.session) return Object.assign(known, { instance: context.instance });
    dropBinding(context.instance.id);
    return bindings.add(context);
  }

  function attachView(binding: ServiceBinding, { page }: PageHookContext, isMain: boolean) {
    const view = platform.view(page);
    if (binding.views.has(view) || view.isDestroyed()) return;
    binding.views.add(view);
    if (isMain) {
      binding.mainView = view;
      view.onMainFrameLoad((result) => onLoad(binding, result));
    }
    view.onDestroyed(() => {
      binding.views.delete(view);
      if (binding.mainView === view) binding.mainView = null;
      statuses.noteChange();
    });
  }

  async function setUpRoute(binding: ServiceBinding) {
    await binding.enqueue(async () => {
      if (routes.isHealthy(binding)) return syncBinding(binding);
      const { state } = binding.route;
      const shouldProbe = state.name === 'blocked' || profileOf(state) !== routes.wantedNow(binding);
      await routes.applyBinding(binding, { shouldProbe });
    });
    statuses.noteChange();
  }

  return Object.freeze({
    name: 'network',

    onSession(context) {
      const binding = ensureBinding(context);
      return binding.enqueue(() => routes.applyBinding(binding, { shouldProbe: true }));
    },

    async onView(context) {
      const binding = ensureBinding(context);
      attachView(binding, context, true);
      await setUpRoute(binding);
    },

    /** The route may be closed, with nobody left to open it: a tunnel rests after too many crashes. */
    onReload: (context) => setUpRoute(ensureBinding(context)),

    /** A popup shares the session, and so the route, of its opener. */
    onPopup(context) {
      const binding = bindings.get(context.instance.id);
      if (!binding) return;
      attachView(binding, context, false);
      syncBinding(binding);
    },

    async onInstanceChanged(_previous, next, context) {
      if (!context) return false;
      const binding = Object.assign(ensureBinding(context), { instance: next });
      // In the queue: a change of the route may be under way, or waiting before this one.
      return binding.enqueue(async () => {
        const { state } = binding.route;
        const isSetUp = state.name !== 'new' && state.name !== 'blocked';
        if (isSetUp && routes.wantedNow(binding) === profileOf(state)) {
          syncBinding(binding); // the service's own language may be new
          return false;
        }
        const isChanged = await routes.applyBinding(binding, { shouldProbe: true });
        if (!binding.mainView) routes.releaseEndpoint(binding);
        return isChanged;
      });
    },

    onViewDestroyed(serviceId) {
      const binding = bindings.get(serviceId);
      if (!binding) return;
      binding.mainView = null;
      binding.views.clear();
      void binding.enqueue(() => binding.mainView ?? routes.releaseEndpoint(binding));
      statuses.noteChange();
    },

    onInstanceRemoved: dropBinding,

    onUserRetry(serviceId) {
      const binding = bindings.get(serviceId);
      const profileId = (binding && profileOf(binding.route.state)) ?? bindings.profileIdOf(registry.get(serviceId));
      if (profileId === null) return;
      endpoints.resume(profileId);
      recovery.kick(profileId);
    },
  } satisfies FeatureHook);
}
