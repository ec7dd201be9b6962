// Brings the core to life once the browser runs: first the window, then what nobody waits for. At the end it takes
// everything down again.
import { join } from 'node:path';
import type { Host } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import type { Unsubscribe } from '../../../shared/base/event';
import type { TestOverrides } from '../../base/development/test-overrides';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';
import type { Timers } from '../../base/timing/timers';
import type { Push } from '../../base/ui-parts/event-pusher';
import { handleAppProtocol } from '../../desktop/app-pages/page-server';
import type { StartState } from '../../desktop/window/first-show';
import type { MainWindowController } from '../../desktop/window/main-window';
import type { Splash } from '../../desktop/window/splash/splash-window';
import { getDefinition } from '../../services/catalog/catalog';
import { createStorageMarker, STORAGE_MARKER_FILE } from '../../services/sessions/storage-marker';
import { forceIndexRebuild, serviceWorkerCacheDirs } from '../../services/sessions/worker-caches';
import { hardenDefaultSession } from '../../services/views/hardening/ui-session';
import { pickRestoreTarget } from '../../services/workspaces/service-choice';
import { createGpuFallback } from '../recovery/gpu-fallback';
import { createLostBrowserRestart } from '../recovery/lost-browser';
import { createLostWindowRestart } from '../recovery/lost-window';
import { retryWhenNetworkReturns } from '../recovery/network-return';
import { partitionsFolder } from '../restore/partition-sweep';
import { createRestore } from '../restore/restore';
import { tidyUp } from '../restore/tidy-up';
import { describeApplication } from '../startup/app-info';
import { afterFirstPaint } from '../startup/first-paint';
import { applyFreshInstallSettings } from '../startup/fresh-install';
import { logLoadTimes } from '../startup/load-times';
import { createLoginItem } from '../startup/login-item';
import { writeMenuEntry } from '../startup/menu-entry';
import type { ComposedApplication } from './compose-application';
import type { Core } from './create-core';
import { followChanges } from './follow-changes';
import { openWindow } from './open-window';
import { followServicePages } from './service-pages';
import { followSharing } from './share-marks';
import { followSystemEvents } from './system-events';
import { createUiAnswers } from './ui-answers';

export type StartCoreDeps = {
  composed: ComposedApplication;
  host: Host;
  environment: Readonly<Record<string, string | undefined>>;
  overrides: TestOverrides;
  userData: string;
  logsFolder: string;
  isFreshInstall: boolean;
  launchedAtLogin: boolean;
  startState: StartState;
  splash: Splash | null;
  push: Push;
  /** As soon as there is one: somebody may already want to see it. */
  onWindow: (mainWindow: MainWindowController) => void;
  timers: Timers;
  log: Logger;
};

export function startCore(deps: StartCoreDeps) {
  const { host, environment, overrides, userData, push, timers, log } = deps;
  const { launchedAtLogin, startState, splash } = deps;
  const { core, desktop, features, featureUiParts, diagnostics, gate, restart, restartNow, saving, servers, testHook } =
    deps.composed;
  const { settings, views, signIns, lang } = core;
  const { privacyScreen } = features;
  const undo: Unsubscribe[] = [];

  // What the page needs before it loads.
  const session = host.session('');
  handleAppProtocol(session, {
    rootFolder: join(host.app.appFolder, 'dist/ui'),
    log: log.child('app-protocol'),
    hasBlankPage: overrides.blankUi,
  });

  const mainWindow = openWindow({
    host,
    userData,
    core,
    features,
    desktop,
    push,
    gate,
    saving,
    launchedAtLogin,
    startState,
    splash,
    overrides,
    environment,
    timers,
    log,
    servePage: (page) => uiAnswers.serve(page),
    onWindowLost: createLostWindowRestart({ gate, restart, timers, log }),
  });
  deps.onWindow(mainWindow);
  hardenDefaultSession({
    session,
    isUiPage: (page) => page === mainWindow.window()?.page,
  });
  const restore = createRestore({
    views,
    registry: core.registry,
    target: computeRestoreTarget(core, mainWindow),
    getDefinition,
    wakesOthers: !overrides.noWarmup,
    tellActive: (id) => push('services:activeChanged', id),
    isQuitting: gate.isQuitting,
    timers,
  });
  const uiAnswers = createUiAnswers({
    host,
    core,
    features,
    featureUiParts,
    desktop,
    push,
    timers,
    log,
    mainWindow,
    info: describeApplication(host, userData, servers),
    restoreTarget: restore.pendingRestore,
    finishFirst: deps.composed.finishFirst,
    quit: gate.quitThrough,
    relaunch: restartNow,
  });
  const gpuFallback = createGpuFallback({
    settings,
    lang,
    mainWindow,
    dialogs: host.dialogs,
    isPrivacyActive: privacyScreen.isActive,
    onHidingChange: core.dialogGate.onChange,
    isQuitting: gate.isQuitting,
    restart: restartNow,
    log,
  });
  const loginItem = createLoginItem({ environment, log, app: host.app });

  // Service storage opens with the first view.
  const marker = createStorageMarker({ path: join(userData, STORAGE_MARKER_FILE) });
  if (marker.begin()) {
    const caches = forceIndexRebuild(serviceWorkerCacheDirs(partitionsFolder(userData)), Date.now());
    log.info('indeks Cache Storage layanan dibangun ulang sesudah keluar tidak bersih', { caches });
  }
  signIns.snapshots.load();

  const window = mainWindow.create();
  if (overrides.perfLog) undo.push(...logLoadTimes(window, host.app, log));
  undo.push(
    // After the page's own events: it hears of a change before anything else acts on it.
    followChanges({
      host,
      userData,
      core,
      features,
      desktop,
      push,
      mainWindow,
      loginItem,
      gpuFallback,
      closedGates: testHook?.closedGates,
    }),
    followServicePages({ core, features, timers, log, app: host.app, notifications: desktop.notifications }),
    followSharing({ features, tray: desktop.tray, mainWindow, log }),
    features.hub.onChange(desktop.tray.refreshMenu),
    followSystemEvents({
      host,
      gate,
      saving,
      log,
      mainWindow,
      onGpuCrash: gpuFallback.noteCrash,
      onBrowserGone: createLostBrowserRestart({
        host,
        gate,
        restart,
        saving,
        hasCrashedBefore: diagnostics.hasCrashedBefore,
        tellPerson: tellOfCrashes,
      }),
    }),
    retryWhenNetworkReturns({ host, core, hub: features.hub, timers }),
    privacyScreen.onChange(() => {
      if (privacyScreen.isActive()) splash?.dismiss('privacy');
    }),
  );
  views.attach(window);
  testHook?.publish({ core, desktop, features, window: mainWindow.window });
  undo.push(afterFirstPaint(window, timers, finishStart));

  function finishStart() {
    if (gate.isShuttingDown()) return;
    const { tray, aiNotices, globalShortcut } = desktop;
    const steps = [
      restore.restoreAndWarmUp,
      desktop.rebuildMenu,
      tray.start,
      aiNotices.start,
      globalShortcut.apply,
      applyLoginItem,
      () => writeMenuEntry({ app: host.app, environment, log }),
    ];
    for (const step of steps) attemptStep(step);
    undo.push(tidyUp({ userData, core, timers, log }));
  }

  function tellOfCrashes() {
    if (privacyScreen.isActive()) return; // the message names the application
    host.dialogs.errorBox(t(lang(), 'crashes.title'), t(lang(), 'crashes.body', { logs: deps.logsFolder }));
  }

  function applyLoginItem() {
    // Not before: a first start that finds no browser leaves the next one as fresh.
    if (deps.isFreshInstall) applyFreshInstallSettings(settings, log);
    const outcome = loginItem.apply(settings.get().launchAtStartup, { keepsUserChoice: !deps.isFreshInstall });
    if (outcome !== 'removed_by_user') return;
    log.info('entri buka otomatis dihapus pengguna di luar aplikasi; setelan dimatikan');
    settings.update({ launchAtStartup: false });
  }

  /** None of the steps of a start or an end may keep the others from their turn. */
  function attemptStep(step: () => void) {
    attempt(step, (err) => log.error('langkah mulai atau keluar gagal', { err }));
  }

  return Object.freeze({
    mainWindow,
    markStorageClosed: marker.end,

    /** For the user the application is gone when it returns. */
    beginShutdown() {
      attemptStep(saving.begin);
      attemptStep(() => splash?.dismiss('shutdown'));
      attemptStep(() => mainWindow.window()?.hide());
      attemptStep(views.hidePopups);
      attemptStep(desktop.tray.destroy);
      saving.flushStores(); // the features may take seconds to stop, and the system may not wait
    },
    async shutdown() {
      const ends = [restore.stop, core.notices.dispose, desktop.aiNotices.stop, desktop.globalShortcut.dispose];
      for (const end of [...undo.splice(0), ...ends]) attemptStep(end);
      await saving.finish(); // the pages must still be there
      const { snapshots, keeper, forensics } = signIns;
      const parts = [views, desktop.notifications, uiAnswers, snapshots, keeper, forensics, core.runtime];
      for (const part of [...parts, core.workspaces, core.downloads, core.rasterizer]) attemptStep(part.dispose);
    },
  });
}

/** The service that the user saw last, if it belongs to the workspace that will be shown. */
function computeRestoreTarget(
  { settings, registry, workspaces }: Core,
  mainWindow: MainWindowController,
): string | null {
  const { restoreLastService, lastServiceId } = settings.get().session;
  return pickRestoreTarget({
    restore: restoreLastService,
    lastServiceId,
    legacyLast: mainWindow.takeLegacyLastActive(),
    services: registry.list(),
    activeWorkspace: workspaces.active(),
  });
}
