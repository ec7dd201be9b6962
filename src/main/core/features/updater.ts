// Hands the updater what it needs. Loaded only where there can be updates.
import type { Logger } from '../../base/logging/log';
import { createImageEngine } from '../../online/updater/engine/image-engine';
import { type ReleaseKey, releaseKeysFor } from '../../online/updater/release/release-keys';
import { createUpdaterTestHook } from '../../online/updater/test-hook';
import { parseUpdateTestOverrides } from '../../online/updater/test-overrides';
import { createUpdater, type UpdaterParts } from '../../online/updater/updater';
import { createQuietSources } from '../guards/quiet-sources';
import { onWakeUp } from '../recovery/wake-ups';
import { createLoginItem } from '../startup/login-item';
import type { FeatureDeps } from './feature';

export type UpdaterWiring = {
  parts: UpdaterParts;
  feed: { url: string; keys: readonly ReleaseKey[] };
  log: Logger;
};

export function wireUpdater(deps: FeatureDeps, { parts, feed, log }: UpdaterWiring) {
  const { host, environment, overrides, userData, core, desktop, features, diagnostics, gate, restart, updateInstall } =
    deps;
  const { mainWindow, lang, now, timers, showWindow } = deps;
  const { app } = host;
  const { isPackaged, platform, version: currentVersion } = app;
  const warn = (message: string) => log.warn(message);
  const { idleSeconds, ...timing } = parseUpdateTestOverrides(overrides.e2e ? environment : {}, warn);
  const quiet = createQuietSources({ host, core, features, gate });

  const engine = createImageEngine({
    feedUrl: feed.url,
    image: environment['APPIMAGE'] ?? '',
    currentVersion,
    userData,
    fetch: (address, options) => host.session('').fetch(address, options),
    timers,
  });
  const test = overrides.e2e ? createUpdaterTestHook(engine, log) : null;

  const updater = createUpdater({
    parts,
    engine: test?.engine ?? engine,
    keys: releaseKeysFor(feed.keys, isPackaged, environment, warn),
    currentVersion,
    platform,
    settings: core.settings,
    steps: {
      confirmInstall: updateInstall.confirmInstall,
      beforeQuitForUpdate: updateInstall.beforeQuitForUpdate,
      prepareForInstall: updateInstall.prepareForInstall,
      onInstallAborted: updateInstall.onInstallAborted,
      mustKeepImage: () => gate.isSystemEnding() || restart.relaunchScheduled(),
      onAppImageRenamed(program) {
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
    restartAfterFailedInstall: updateInstall.restartAfterFailedInstall,
    refreshAccount: (maxDelayMs) => features.account.refreshMeSoon(maxDelayMs),
    onRejected: ({ reason, version }) =>
      diagnostics.record({ kind: 'update_rejected', reason, target_version: version }),
    onWindowFocused: (listener) => app.onWindowFocused(listener),
    onWake: (listener) => onWakeUp(host, listener, features.hub),
    lang,
    now,
    timers,
    log,
  });
  test?.publish(updater);
  return updater;
}
