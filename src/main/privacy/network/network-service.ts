// The one object through which the application uses network profiles. Where nobody has one, each service takes the
// computer's own route, and no more than this is loaded. The first profile brings the rest; so does a service that wants
// one which is gone. Until the rest is there, such a service stays closed.
import { createEvent } from '../../../shared/base/event';
import type { NetworkProfile, NetworkProfileStatuses } from '../../../shared/privacy/network-profile';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { ServiceRegistry } from '../../services/registry/registry';
import type { FeatureHook, PageHookContext } from '../../services/views/hooks/feature-hook';
import { createServiceBindings, type ServiceBindings } from './bindings/service-bindings';
import type { NetworkProfiles } from './network-profiles';
import type { ProfileStore } from './profiles/profile-store';

export type NetworkServiceDeps = {
  store: ProfileStore;
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  registry: Pick<ServiceRegistry, 'get' | 'list'>;
  /** The rest goes on with the bindings that it is given. */
  load: (bindings: ServiceBindings) => Promise<NetworkProfiles>;
  log: Logger;
};

export function createNetworkService({ store, settings, registry, load, log }: NetworkServiceDeps) {
  const bindings = createServiceBindings({ registry, settings, log });
  /** Open pages of which the rest has not heard yet, with the step that will tell it. */
  const pages = new Map<PageHookContext, 'onView' | 'onPopup'>();
  const onListenerError = (err: unknown) => log.error('pendengar profil jaringan gagal', { err });
  const listChanged = createEvent<readonly NetworkProfile[]>(onListenerError);
  const statusChanged = createEvent<NetworkProfileStatuses>(onListenerError);
  let loading: Promise<NetworkProfiles> | null = null;
  let loaded: NetworkProfiles | null = null;
  let stopFollowingSettings = () => {};

  const isNeeded = () =>
    loading !== null ||
    store.list().length > 0 ||
    Boolean(store.mirror()) ||
    [undefined, ...registry.list()].some((service) => bindings.profileIdOf(service) !== null);

  /** Their pages are open, and would go on meanwhile. */
  function closeThoseInNeed() {
    for (const binding of bindings.all()) {
      const wanted = bindings.profileIdOf(bindings.recordOf(binding));
      if (wanted !== null) void binding.enqueue(() => binding.route.close({ name: 'new' }));
    }
  }

  async function begin(): Promise<NetworkProfiles> {
    const profiles = await load(bindings);
    profiles.onChange(listChanged.emit);
    profiles.onStatus(statusChanged.emit);
    profiles.start();
    loaded = profiles;
    for (const [context, step] of pages) {
      Promise.resolve(profiles.hook[step]?.(context)).catch(() => context.failClosed('config'));
    }
    pages.clear();
    return profiles;
  }

  function use(): Promise<NetworkProfiles> {
    if (!loaded) closeThoseInNeed();
    loading ??= begin().catch((err) => {
      log.error('profil jaringan gagal dimuat; layanan pemakainya tetap diblokir', { err });
      loading = null;
      throw err;
    });
    return loading;
  }

  const later =
    <Given extends unknown[], Answer>(pick: (profiles: NetworkProfiles) => (...given: Given) => Promise<Answer>) =>
    async (...given: Given): Promise<Answer> =>
      pick(await use())(...given);

  function keep(context: PageHookContext, step: 'onView' | 'onPopup') {
    pages.set(context, step);
    context.page.onDestroyed(() => pages.delete(context));
  }

  const hook = Object.freeze<FeatureHook>({
    name: 'network',
    async onSession(context) {
      if (isNeeded()) return (await use()).hook.onSession?.(context);
      const known = bindings.get(context.instance.id);
      const binding = known?.session === context.session ? known : bindings.add(context);
      return binding.enqueue(binding.route.useSystem);
    },
    onView: async (context) => (isNeeded() ? (await use()).hook.onView?.(context) : keep(context, 'onView')),
    onReload: async (context) => isNeeded() && (await use()).hook.onReload?.(context),
    onPopup: (context) => (loaded ? loaded.hook.onPopup?.(context) : keep(context, 'onPopup')),
    onInstanceChanged: async (previous, next, context) =>
      isNeeded() && (await use()).hook.onInstanceChanged?.(previous, next, context),
    onViewDestroyed: (serviceId) => loaded?.hook.onViewDestroyed?.(serviceId),
    onInstanceRemoved(serviceId) {
      const binding = bindings.get(serviceId);
      if (loaded) loaded.hook.onInstanceRemoved?.(serviceId);
      else if (binding) bindings.remove(binding);
    },
    onUserRetry: (serviceId) => loaded?.hook.onUserRetry?.(serviceId),
  });

  return Object.freeze({
    hook,
    list: (): readonly NetworkProfile[] => store.list(),
    loadProblem: store.loadProblem,
    flush: store.flush,
    isSaved: store.isSaved,
    statuses: (): NetworkProfileStatuses => loaded?.statuses() ?? {},
    onChange: listChanged.on,
    onStatus: statusChanged.on,

    create: later(({ create }) => create),
    update: later(({ update }) => update),
    restore: later(({ restore }) => restore),
    upsert: later(({ upsert }) => upsert),
    remove: later(({ remove }) => remove),
    exportSecrets: later(({ exportSecrets }) => exportSecrets),
    test: later(({ test }) => test),
    testDraft: later(({ testDraft }) => testDraft),
    importWireguardDialog: later(({ importWireguardDialog }) => importWireguardDialog),

    /** Before the first view. */
    async start() {
      const loadIfNeeded = async () => {
        if (isNeeded()) await use().catch(() => {}); // its services stay closed
      };
      stopFollowingSettings = settings.onChange(loadIfNeeded);
      await loadIfNeeded();
    },
    async shutdown() {
      stopFollowingSettings();
      await (await loading?.catch(() => null))?.shutdown();
    },
  });
}
