// Gives the updater a place in the application.
import type { UpdateService } from '../../online/updater/contract';
import { createImageEngine } from '../../online/updater/engine/image-engine';
import type { Fetch } from '../../online/updater/engine/release-download';
import { releaseKeysFor } from '../../online/updater/release/release-keys';
import { detectDisabledReason, readReleaseFacts, testFeedUrl } from '../../online/updater/release-facts';
import { parseUpdateTestOverrides } from '../../online/updater/test-overrides';
import { updatesUiPart } from '../../online/updater/ui-part';
import { createUpdateService } from '../../online/updater/update-service';
import { createQuietSources } from '../guards/quiet-sources';
import { createLoginItem } from '../startup/login-item';
import type { Feature, FeatureDeps } from './feature';

export function wireUpdates(deps: FeatureDeps): Feature<UpdateService, 'updates'> {
  const { host, environment, overrides, userData, core, desktop, features, diagnostics, gate, restart, updateInstall } =
    deps;
  const { mainWindow, lang, now, timers, showWindow } = deps;
  const { app, power } = host;
  const { isPackaged, platform, appFolder, version } = app;
  const log = deps.log.child('updater');
  const warn = (message: string) => log.warn(message);
  const { idleSeconds, ...timing } = parseUpdateTestOverrides(overrides.e2e ? environment : {}, warn);
  const quiet = createQuietSources({ host, core, features, gate });

  const release = readReleaseFacts(appFolder);
  const testFeed = testFeedUrl(isPackaged, environment, warn);
  const image = environment['APPIMAGE'] ?? '';
  const feedUrl = testFeed ?? release?.feedUrl ?? '';
  const reason = testFeed ? null : detectDisabledReason({ isPackaged, platform, appFolder, env: environment, release });
  const fetch: Fetch = (address, options) => host.session('').fetch(address, options);

  const updates = createUpdateService({
    engine: reason ?? createImageEngine({ feedUrl, image, currentVersion: version, userData, fetch, timers }),
    keys: releaseKeysFor(release?.keys ?? [], isPackaged, environment, warn),
    currentVersion: version,
    platform,
    userData,
    settings: core.settings,
    steps: {
      confirm: updateInstall.confirm,
      begin: updateInstall.begin,
      prepare: updateInstall.prepare,
      abort: updateInstall.abort,
      mustKeepImage: () => gate.isSystemEnding() || restart.isScheduled(),
      onImageMoved(program) {
        const { launchAtStartup } = core.settings.get();
        if (launchAtStartup) createLoginItem({ app, environment, log }).apply(true, { keepsUserChoice: true, program });
      },
      quitAndStart: (program) => gate.quitNow(() => restart.schedule(program)),
      exit: () => app.exit(0),
    },
    desktop: {
      notifications: desktop.buttonNotifications,
      activations: desktop.activations,
      privacy: () => features.privacyScreen,
      showWindow,
    },
    quiet: idleSeconds === undefined ? quiet : { ...quiet, idleSeconds: () => idleSeconds },
    timing,
    windowState() {
      const window = mainWindow()?.window();
      if (!window?.isVisible) return 'hidden';
      if (window.isMinimized) return 'minimized';
      return window.isFocused ? 'focused' : 'background';
    },
    restart: updateInstall.restartAfterFailure,
    refreshAccount: (maxDelayMs) => features.account.refreshMeSoon(maxDelayMs),
    onRejected: ({ reason: why, version: target_version }) =>
      diagnostics.record({ kind: 'update_rejected', reason: why, target_version }),
    onWindowFocused: (listener) => app.onWindowFocused(listener),
    onWake(listener) {
      const ends = [
        app.onNetworkReturned(listener),
        power.onResumed(listener),
        power.onScreenUnlocked(listener),
        features.hub.onReconnectedAfterGap(listener),
      ];
      return () => ends.forEach((end) => void end());
    },
    lang,
    now,
    timers,
    log,
  });

  function start() {
    updates.start();
    restart.setWaitingUpdate({
      noteWindowWanted: updates.noteWindowWanted,
      installAndRelaunchOnExit() {
        const next = updates.installOnQuit();
        if (next !== null) restart.schedule(next);
        return next !== null;
      },
    });
    app.onProcessEnding(() => void updates.installOnQuit());
  }
  return { service: updates, ui: updatesUiPart(updates, showWindow), start };
}
