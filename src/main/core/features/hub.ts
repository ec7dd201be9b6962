// Gives the link to the hub a place in the application.
import { createEndings } from '../../../shared/base/endings';
import type { HubClient } from '../../online/hub/contract';
import { createHubClient } from '../../online/hub/hub-client';
import type { HubClientDeps } from '../../online/hub/hub-deps';
import { hubUiPart } from '../../online/hub/ui-part';
import type { Feature, FeatureDeps } from './feature';

/**
 * The hub link stands on the commands, which are read here and so made before it. The other
 * features reach it as `neighbours`, each made when it is read.
 */
export function wireHub(deps: FeatureDeps): Feature<HubClient, 'hub'> {
  const { host, servers, environment, userData, core, desktop, features, lang, now, timers, log } = deps;
  const { app, power } = host;
  const session = () => host.session('');
  // Works back from now to the start of the process, as `uptime` counts in seconds: with a clock
  // at 100,000 ms and an uptime of 2.5, the result is 97,500.
  const hubDeps: HubClientDeps = {
    hubUrl: servers.hub,
    userData,
    appInfo: app,
    startedAt: now() - process.uptime() * 1_000,
    settings: core.settings,
    registry: core.registry,
    runtime: core.runtime,
    reloadService(id) {
      core.hooks.userRetry(id); // it is a person who asks
      core.views.reload(id);
    },
    onNotification: desktop.notifications.bus.onNotification,
    commands: features.commands,
    neighbours: features,
    secrets: host.secrets,
    // The session is looked up at each use, because at wiring the browser does not run yet.
    fetch: (address, options) => session().fetch(address, options),
    resolveProxy: (address) => session().resolveProxy(address),
    checkServer: app.checkServer,
    lookup: app.lookup,
    tlsCa: () => session().trustedCaCertificates(),
    // Joins two sources into one listener that learns which of them spoke. The returned `endAll`
    // takes back both subscriptions together.
    onSystemResume: (tell) =>
      createEndings([power.onResumed(() => tell('resume')), power.onScreenUnlocked(() => tell('unlock'))]).endAll,
    onSystemSuspend: (tell) =>
      createEndings([power.onSuspended(() => tell('suspend')), power.onShuttingDown(() => tell('shutdown'))]).endAll,
    onNetworkOnline: app.onNetworkReturned,
    lang,
    now,
    timers,
    log: log.child('hub'),
  };
  const hub = createHubClient(hubDeps, environment);
  return {
    service: hub,
    ui: hubUiPart(hub),
    // Nothing may come in from elsewhere unless all that guards it runs.
    needs: ['team', 'sendGuard', 'liveView', 'screenShare'],
    start() {
      // The handler is connected before the link starts, so that no early frame finds nobody
      // listening.
      hub.onLiveViewFrame(features.liveView.handleHubFrame);
      hub.start();
    },
    stop: hub.stop,
  };
}
