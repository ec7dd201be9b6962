// Blocks ads and trackers in the services where that is switched on. Nothing here ever keeps a page from loading.
import { join } from 'node:path';
import type { RequestFacts } from '../../../../host/api';
import type { Settings } from '../../../../shared/app/settings';
import { createEndings } from '../../../../shared/base/endings';
import type { ServiceInstance } from '../../../../shared/services/service';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { describeError } from '../../../base/logging/describe-error';
import type { Logger } from '../../../base/logging/log';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { Timers } from '../../../base/timing/timers';
import type { ServiceRegistry } from '../../registry/registry';
import type { FeatureHook, HookContext, PageHookContext } from '../../views/hooks/feature-hook';
import { coreHostsFor, decideRequest, effectiveAdblock, isAdTool } from './blocking-rules';
import { cosmeticCss, cosmeticsAllowedFor } from './cosmetic-style';
import { createEngineKeeper } from './engine-keeper';
import type { Engines } from './load-bundle';
import { createStatsTracker } from './stats-tracker';

export type PrivacyServiceDeps = {
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  registry: Pick<ServiceRegistry, 'get' | 'onChange'>;
  /** The bundle lies in its folder "adblock". */
  resourcesDir: string;
  reloadService: (serviceId: string) => void;
  timers: Timers;
  log: Logger;
};
export type PrivacyService = ReturnType<typeof createPrivacyService>;

/** A service that was opened in this run. It stays while the service sleeps. */
type Attached = {
  webRequest: HookContext['webRequest'];
  definition: HookContext['definition'];
  /**
   * `engines` is what was loaded when the handler was installed, or null if nothing was.
   * `syncHandler` compares it with the present engines to see whether the handler still carries
   * the right filter.
   */
  handler?: { remove: () => void; engines: Engines | null };
  coreHosts?: { address: string; hosts: readonly string[] };
};

export function createPrivacyService(deps: PrivacyServiceDeps) {
  const { settings, registry, resourcesDir, reloadService, timers, log } = deps;
  const attached = new Map<string, Attached>();
  // The ids that have a view now. A service leaves this set when its view is destroyed but stays
  // in `attached`; only those in here may be loaded again.
  const awake = new Set<string>();
  const endings = createEndings();
  const quietLog = createQuietLog(log, timers.monotonicMs);
  const tracker = createStatsTracker({ timers, log });
  const keeper = createEngineKeeper({
    dir: join(resourcesDir, 'adblock'),
    // One attached service with blocking on is enough to keep the engines, even while it sleeps.
    isNeeded: () => [...attached.keys()].some((id) => applies(registry.get(id))),
    // Runs after the probe, after loading and after a refusal. By then the keeper has set its
    // state and engines, so `update` gives the handlers the new filter, or takes them away when
    // the bundle is unavailable.
    onBundle(manifest) {
      tracker.setBundle(manifest);
      update();
    },
    timers,
    log,
  });

  // Passing earlier settings tells whether blocking applied before a change. The definition is
  // known only for attached services; for others `isAdTool` has just the type to go by.
  function applies(service: ServiceInstance | undefined, { privacy } = settings.get()): service is ServiceInstance {
    if (!service) return false;
    const adTool = isAdTool(service.type, attached.get(service.id)?.definition);
    return effectiveAdblock(service.adblock, privacy.adblock, adTool);
  }

  // Worked out once per address, since this is asked for each request. `attach` clears the result
  // because the allowed hosts may have changed with the definition.
  function coreHostsOf(record: Attached, { url: address }: ServiceInstance) {
    if (record.coreHosts?.address !== address) {
      record.coreHosts = { address, hosts: coreHostsFor(record.definition?.allowedHosts ?? [], address) };
    }
    return record.coreHosts.hosts;
  }

  // Engines, service and settings are looked up at each request, so a switch takes effect without
  // a new handler. While the engines are still loading the answer is empty and the request goes
  // on.
  function handleRequest(id: string, record: Attached, request: RequestFacts) {
    try {
      const engines = keeper.engines();
      const service = registry.get(id);
      if (!engines || !applies(service)) return {};
      const { blockTrackers } = settings.get().privacy;
      const { block } = decideRequest(request, { engines, coreHosts: coreHostsOf(record, service), blockTrackers });
      if (block) tracker.count(id);
      return { cancel: block };
    } catch (error) {
      const message = 'handler pemblokir gagal; permintaan diteruskan tanpa diblokir';
      // A fault here can come back with every request, hence the quiet log. The empty answer lets
      // the request pass.
      quietLog.warn('handler', message, { error: describeError(error) });
      return {};
    }
  }

  /** Only while there is a handler do the service's requests wait for the core. */
  function syncHandler(id: string, record: Attached) {
    if (keeper.state() === 'unavailable' || !applies(registry.get(id))) return removeHandler(id, record);
    const engines = keeper.engines();
    // With no handler the left side is undefined, which is not equal to null. So a handler is
    // installed even before the engines exist, without a filter, and is replaced once they are
    // loaded.
    if (record.handler?.engines === engines) return;
    try {
      const handle = (request: RequestFacts) => handleRequest(id, record, request);
      const remove = record.webRequest.onBeforeRequest('privacy', handle, engines?.filter);
      record.handler?.remove(); // only now: in between everything would get through
      record.handler = { remove, engines };
    } catch (error) {
      log.error('handler pemblokir gagal dipasang; layanan dimuat tanpa pemblokir', {
        id,
        error: describeError(error),
      });
    }
  }

  function removeHandler(id: string, record: Attached) {
    try {
      record.handler?.remove();
    } catch (error) {
      log.warn('handler pemblokir gagal dilepas', { id, error: describeError(error) });
    }
    // Cleared even if the removal threw; otherwise `syncHandler` could take the old handler for a
    // current one and install none.
    record.handler = undefined;
  }

  // The handler goes first, while the record that holds its remover can still be found. The
  // service's own count is dropped too, but the total keeps it.
  function forget(id: string) {
    const record = attached.get(id);
    if (record) removeHandler(id, record);
    attached.delete(id);
    awake.delete(id);
    tracker.forget(id);
  }

  /** Brings the handlers and the engines in line with the settings and the services. */
  function update() {
    // Handlers come before the engines. If `followNeed` starts a load, `onBundle` leads back here
    // and the handlers are exchanged for ones with a filter.
    for (const [id, record] of attached) syncHandler(id, record);
    keeper.followNeed();
  }

  function attach({ instance: { id }, webRequest, definition }: HookContext) {
    const known = attached.get(id);
    // Another `webRequest` under the same id means another session. The old handler is taken out
    // of the old one, and a new record starts without a handler, so that `syncHandler` installs
    // one in the new session.
    if (known && known.webRequest !== webRequest) removeHandler(id, known);
    const record: Attached = known?.webRequest === webRequest ? known : { webRequest, definition };
    // A context without a definition must not wipe out the one known from before.
    record.definition = definition ?? known?.definition;
    record.coreHosts = undefined;
    attached.set(id, record);
    update();
  }

  /** So that a page's first load is already filtered. */
  async function prepare(context: HookContext) {
    const { id } = context.instance;
    try {
      attach(context);
    } catch (error) {
      const message = 'pemblokir gagal dipasang ke sesi; layanan dimuat tanpa pemblokir';
      return log.error(message, { id, error: describeError(error) });
    }
    // The registry has the latest mode; the context's instance serves when the id is not
    // registered. Waiting here holds up the first load until the engines are there. It also ends
    // when they are unavailable, because `ensureEngines` then answers null.
    if (applies(registry.get(id) ?? context.instance)) await keeper.ensureEngines();
  }

  function hideAds({ instance: { id }, page }: PageHookContext) {
    try {
      const engines = keeper.engines();
      const isWanted = applies(registry.get(id)) && cosmeticsAllowedFor(attached.get(id)?.definition?.category);
      // `page.url` is read only after the check that the page still exists. Null stands for no
      // style at all: no engines, blocking off, a category without cosmetics, or nothing to
      // insert.
      const css = engines && isWanted && !page.isDestroyed ? cosmeticCss(engines, page.url) : null;
      if (css === null) return;
      // Not awaited, so a rejection would escape the surrounding `try`; it needs its own `catch`.
      page.insertStyle(css, { origin: 'user' }).catch((error: unknown) => {
        log.debug('CSS kosmetik gagal disuntik', { error: describeError(error) });
      });
    } catch (error) {
      log.debug('CSS kosmetik dilewati', { error: describeError(error) });
    }
  }

  /** Without engines no page shows anything of blocking, so none has to load again. */
  const isWorthReloading = async () => keeper.state() !== 'idle' && (await keeper.ensureEngines()) !== null;

  async function followSettings(next: Settings, previous: Settings) {
    const haveTrackersChanged = next.privacy.blockTrackers !== previous.privacy.blockTrackers;
    if (next.privacy.adblock === previous.privacy.adblock && !haveTrackersChanged) return;
    update();
    // Compared before the wait below, against exactly these two settings, so a later change cannot
    // blur the result. If the general switch goes on, a service without its own mode turns from
    // false to true and is affected. A change of tracker blocking matters only where blocking
    // applies.
    const affected = [...awake].filter((id) => {
      const doesApply = applies(registry.get(id), next);
      return doesApply !== applies(registry.get(id), previous) || (doesApply && haveTrackersChanged);
    });
    // Depends on the `update` above, which has started loading if the engines are needed. If the
    // keeper is still idle, nobody needs them, and asking for them would load them in vain.
    if (!(await isWorthReloading())) return;
    for (const id of affected) if (awake.has(id)) reloadService(id); // one that fell asleep meanwhile would wake
  }

  function followServices() {
    // Deleting the current entry while iterating over a Map's keys is allowed and skips none of
    // the others.
    for (const id of attached.keys()) if (!registry.get(id)) forget(id);
    update();
  }

  const hook: FeatureHook = {
    name: 'privacy',
    onSession: prepare,
    onView(context) {
      // Before the wait in `prepare`, so that a settings change during loading already counts this
      // service as awake.
      awake.add(context.instance.id);
      return prepare(context);
    },
    onDomReady: hideAds,
    onInstanceChanged(previous, next, context) {
      if (!context) return false;
      // Has to precede the line below: it brings the record up to date and, if blocking was
      // switched on, starts the loading that `isWorthReloading` waits for.
      attach(context);
      return applies(previous) !== applies(next) && isWorthReloading();
    },
    onViewDestroyed: (id) => void awake.delete(id),
    onInstanceRemoved(id) {
      // `update` follows because this may have been the last service that needed the engines;
      // their two minutes then begin.
      forget(id);
      update();
    },
  };

  return Object.freeze({
    hook,
    stats: tracker.stats,
    onStats: tracker.onStats,
    start() {
      // The listeners are registered before the probe starts, and `endings` keeps their removers
      // for `stop`. The probe reads the manifest only, so the version of the lists is known even
      // if blocking is never used.
      endings.add(settings.onChange(followSettings), registry.onChange(followServices));
      void keeper.probe();
    },
    stop: endings.endAll,
  });
}
