// Gives sync a place in the application.
import { createEndings } from '../../../shared/base/endings';
import type { SyncService } from '../../online/sync/contract';
import { createSyncService } from '../../online/sync/sync-service';
import { syncUiPart } from '../../online/sync/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireSync(deps: FeatureDeps): Feature<SyncService, 'sync'> {
  const { host, userData, core, features, lang, now, timers, log } = deps;
  const { app, power } = host;
  const stores = [core.settings, core.registry, core.workspaces, features.network];
  const sync = createSyncService({
    userData,
    saveStores() {
      for (const store of stores) store.flush();
      return stores.every((store) => store.isSaved());
    },
    settings: core.settings,
    registry: core.registry,
    workspaces: core.workspaces,
    network: features.network,
    secrets: host.secrets,
    fetch: (address, options) => host.session('').fetch(address, options),
    hubUrl: deps.servers.hub,
    hub: features.hub,
    isInCall: (id) => features.calls.isTalking(id),
    onNetworkOnline: app.onNetworkReturned,
    onSystemResume: (tell) => createEndings([power.onResumed(tell), power.onScreenUnlocked(tell)]).endAll,
    lang,
    now,
    random: Math.random,
    timers,
    log: log.child('sync'),
  });
  return {
    service: sync,
    ui: syncUiPart(sync),
    start: sync.start,
    stop: sync.stop,
    stopSharing: () => sync.leave({ deleteRemote: false }),
  };
}
