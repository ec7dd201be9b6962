// Brings the core to life once the browser runs: first the window, then what nobody waits for. At the end it takes
// everything down again.
import { join } from 'node:path';
import type { Host, Window } from '../../host/api';
import type { Unsubscribe } from '../../shared/event';
import type { AppInfo } from '../../shared/ui-records/app-info';
import { handleAppProtocol } from '../app-pages/page-server';
import { getDefinition } from '../catalog/catalog';
import type { TestOverrides } from '../development/test-overrides';
import type { Logger } from '../logging/log';
import { createStorageMarker, STORAGE_MARKER_FILE } from '../sessions/storage-marker';
import { forceIndexRebuild, serviceWorkerCacheDirs } from '../sessions/worker-caches';
import type { Timers } from '../timing/timers';
import { hardenUiSession } from '../views/hardening/ui-session';
import type { StartState } from '../window/first-show';
import type { MainWindowController } from '../window/main-window';
import type { Splash } from '../window/splash/splash-window';
import { applyThemeSource } from '../window/theme-colors';
import { pickRestoreTarget } from '../workspaces/service-choice';
import type { Core } from './create-core';
import type { DesktopParts } from './desktop-parts';
import type { NeededFeatures } from './feature';
import type { Features } from './features';
import { followChanges } from './follow-changes';
import { openWindow } from './open-window';
import type { Push } from './pushes/event-pusher';
import type { QuitGate } from './quit/quit-gate';
import type { Restart } from './quit/restart';
import type { Saving } from './quit/saving';
import { createGpuFallback } from './recovery/gpu-fallback';
import { createLostWindowRestart } from './recovery/lost-window';
import { createListSweeps } from './restore/list-sweeps';
import { createLostLists } from './restore/lost-lists';
import { createPartitionSweep, partitionsFolder } from './restore/partition-sweep';
import { createRestore } from './restore/restore';
import { followServicePages } from './service-pages';
import { followSharing } from './share-marks';
import { afterFirstPaint } from './startup/first-paint';
import { createLoginItem } from './startup/login-item';
import { followSystemEvents } from './system-events';
import { createUiAnswers } from './ui-answers';

const SNOOZE_SWEEP_MS = 30_000;

export type StartCoreDeps = {
  host: Host;
  userData: string;
  /** What the user-data folder held before this run wrote anything. */
  namesAtStart: readonly string[] | null;
  isFreshInstall: boolean;
  environment: Readonly<Record<string, string | undefined>>;
  overrides: TestOverrides;
  info: AppInfo;
  core: Core;
  features: Features;
  desktop: DesktopParts;
  push: Push;
  gate: QuitGate;
  isShuttingDown: () => boolean;
  saving: Saving;
  restart: Restart;
  launchedAtLogin: boolean;
  startState: StartState;
  splash: Splash | null;
  /** As soon as there is one: somebody may already want to see it. */
  onWindow: (mainWindow: MainWindowController) => void;
  timers: Timers;
  log: Logger;
};
export type RunningCore = ReturnType<typeof startCore>;

export function startCore(deps: StartCoreDeps) {
  const { host, userData, environment, overrides, core, features, desktop, push, gate, saving, restart } = deps;
  const { splash, timers, log } = deps;
  const { settings, registry, workspaces, views, notices, lang, signIns } = core;
  const { privacyScreen }: NeededFeatures = features;
  const undo: Unsubscribe[] = [];

  // What the page needs before it loads.
  const session = host.session('');
  handleAppProtocol(session, {
    rootFolder: join(host.app.appFolder, 'dist/ui'),
    log: log.child('app-protocol'),
    hasBlankPage: overrides.blankUi,
  });
  applyThemeSource(settings.get().theme, host.theme);

  const mainWindow = openWindow({
    ...deps,
    servePage: (page) => uiAnswers.serve(page),
    onWindowLost: createLostWindowRestart({ gate, restart, timers, log }),
  });
  deps.onWindow(mainWindow);
  hardenUiSession({
    session,
    isUiPage: (page) => page === mainWindow.window()?.page,
    mayReadDeviceNames: core.media.devicesLeaseActive,
  });
  const { session: sessionSettings } = settings.get();
  const restore = createRestore({
    target: pickRestoreTarget({
      restore: sessionSettings.restoreLastService,
      lastServiceId: sessionSettings.lastServiceId,
      legacyLast: mainWindow.takeLegacyLastActive(),
      services: registry.list(),
      activeWorkspace: workspaces.active(),
    }),
    views,
    registry,
    getDefinition,
    wakesOthers: !overrides.noWarmup,
    tellActive: (id) => push('services:activeChanged', id),
    isQuitting: gate.isDecided,
    timers,
  });
  const uiAnswers = createUiAnswers({
    ...deps,
    mainWindow,
    restoreTarget: restore.pendingTarget,
    quit: gate.quitThrough,
    relaunch: () => gate.quitThrough({ prepare: restart.schedule }),
  });

  const gpuFallback = createGpuFallback({
    mainWindow,
    settings,
    dialogs: host.dialogs,
    isPrivacyActive: privacyScreen.isActive,
    onHidingChange: core.dialogGate.onChange,
    isQuitting: gate.isDecided,
    restart: () => gate.quitThrough({ prepare: restart.schedule }),
    lang,
    log,
  });
  const loginItem = createLoginItem({ app: host.app, environment, log });

  // Service storage opens with the first view.
  const marker = createStorageMarker({ path: join(userData, STORAGE_MARKER_FILE) });
  if (marker.begin()) {
    const caches = forceIndexRebuild(serviceWorkerCacheDirs(partitionsFolder(userData)), Date.now());
    log.info('indeks Cache Storage layanan dibangun ulang sesudah keluar tidak bersih', { caches });
  }
  signIns.snapshots.load();

  const window = mainWindow.create();
  // After the page's own events: it hears of a change before anything else acts on it.
  undo.push(
    followChanges({ ...deps, mainWindow, loginItem, gpuFallback }),
    followServicePages({ app: host.app, core, features, notifications: desktop.notifications, timers, log }),
    followSharing({ features, tray: desktop.tray, mainWindow, log }),
    features.hub.onChange(desktop.tray.refreshMenu),
    followSystemEvents({ host, mainWindow, gate, saving, onGpuCrash: gpuFallback.noteCrash, log }),
    privacyScreen.onChange(() => {
      if (privacyScreen.isActive()) splash?.dismiss('privacy');
    }),
  );
  views.attach(window);
  undo.push(afterFirstPaint(window, timers, finishStart));

  function finishStart() {
    restore.run();
    desktop.installMenu();
    desktop.tray.start();
    desktop.aiNotices.start();
    desktop.globalShortcut.apply();
    applyLoginItem();
    tidyUp();
  }

  function applyLoginItem() {
    const outcome = loginItem.apply(settings.get().launchAtStartup, { keepsUserChoice: !deps.isFreshInstall });
    if (outcome !== 'removed_by_user') return;
    log.info('entri buka otomatis dihapus pengguna di luar aplikasi; setelan dimatikan');
    settings.update({ launchAtStartup: false });
  }

  function tidyUp() {
    const lostLists = createLostLists({ userData, namesAtStart: deps.namesAtStart, log });
    const lists = createListSweeps({ registry, workspaces, lostLists, log });
    lists.clearExpiredSnoozes();
    undo.push(timers.every(SNOOZE_SWEEP_MS, lists.clearExpiredSnoozes));
    void lists.clearLostWorkspaces();
    void createPartitionSweep({ userData, registry, lostLists, log })();
  }

  const attempt = (what: string, step: () => void) => {
    try {
      step();
    } catch (err) {
      log.warn('bagian inti gagal ditutup', { what, err });
    }
  };
  const hideWindow = (shown: Window | null) => shown?.hide();

  return Object.freeze({
    mainWindow,
    storageClosed: marker.end,

    /** For the user the application is gone when it returns. */
    beginShutdown() {
      saving.begin();
      attempt('splash', () => splash?.dismiss('shutdown'));
      attempt('window', () => hideWindow(mainWindow.window()));
      attempt('popups', views.hidePopups);
      attempt('tray', desktop.tray.destroy);
    },
    async shutdown() {
      restore.stop();
      notices.dispose();
      for (const end of undo.splice(0)) attempt('langganan', end);
      desktop.aiNotices.stop();
      desktop.globalShortcut.dispose();
      await saving.all();
      views.dispose();
      desktop.notifications.dispose();
      uiAnswers.dispose();
      for (const part of [
        signIns.snapshots,
        signIns.keeper,
        signIns.forensics,
        core.runtime,
        workspaces,
        core.downloads,
      ]) {
        attempt('modul', part.dispose);
      }
    },
  });
}
