// The one owner of the service views. Everything else reaches the services' pages through it.
//
// The core makes it before there is a window, hands in the gate sources, and attaches the main window. Each group of
// operations has a file of its own; this one only connects them.
import type { Settings } from '../../../../shared/app/settings';
import { createServiceViews } from '../create-service-views';
import { createHoldTable } from '../leases/hold-table';
import { createLeaseTable } from '../leases/lease-table';
import type { ManagerDuties } from '../manager-duties';
import type { MemorySample } from '../sleep/memory-pressure';
import { createActivation } from './activation';
import { createAppLock } from './app-lock';
import { createAutomation } from './automation';
import { createAwakeHolds } from './awake-holds';
import { createBackgroundWakes } from './background-wakes';
import { createCaptureViolation } from './capture-violation';
import { createDataClearing } from './data-clearing';
import { createFindInPage } from './find-in-page';
import { createGates } from './gates';
import { createLiveHolds } from './live-holds';
import type { ViewManagerDeps } from './manager-deps';
import { createMemorySampler } from './memory-sampler';
import { createNotificationClicks } from './notification-clicks';
import { createOverlay } from './overlay';
import { createPageChecks } from './page-checks';
import { createPageGates } from './page-gates';
import { createPanel } from './panel';
import { createPictures } from './pictures';
import { createProcessFacts } from './process-facts';
import { createProxyRetry } from './proxy-retry';
import { createRememberedPages } from './remembered-pages';
import { createRemoteControl } from './remote-control';
import { createServiceChanges } from './service-changes';
import { createSleep } from './sleep';
import { createSleepSweep } from './sleep-sweep';
import { createSwitchPictures } from './switch-pictures';
import { createTestHooks } from './test-hooks';
import { createUnloadCheck } from './unload-check';
import { createUpkeep } from './upkeep';
import { createViewFacts } from './view-facts';

export type ViewManager = ReturnType<typeof createViewManager>;

export function createViewManager(all: ViewManagerDeps) {
  const { settings, now, overrides } = all;
  const { host, random, registry, runtime, getDefinition, hooks, viewBackground, resolveUserAgent } = all;
  const { openExternal, notifyUser, onUserInput, keys, buildContextMenu, permissions, askMedia } = all;
  const { mediaUsage, sessionKeeper, downloads, onSessionEvent, screenShare, lang, onFindResult } = all;
  const { onSessionTaken, pageDebugger, log, timers, storage } = all;
  const common = { log, timers, lang, now };
  const leaseTable = createLeaseTable();
  const awakeTable = createHoldTable();
  const leases = {
    isLeased: (id: string) => leaseTable.isHeld(id, now()),
    isHeldAwake: awakeTable.isHeld,
  };

  // The views call these once they live; by then all that follows below exists.
  const remote: ManagerDuties['remote'] = {
    isWatched: (id) => liveHolds.isWatched(id),
    isAnyWatched: () => liveHolds.isAnyWatched(),
    isControlled: (id) => remoteControl.isControlled(id),
    notice: (id, kind) => remoteControl.notice(id, kind),
    offerUrl: (id, address, kind) => remoteControl.offerUrl(id, address, kind),
    documentReady: (view) => remoteControl.documentReady(view),
  };
  const duties: ManagerDuties = {
    leases,
    remote,
    sleep: {
      documentCommitted: (view) => sleep.attempts.documentCommitted(view),
      pageObjects: (view) => sleep.attempts.pageObjects(view),
      processGone: (view) => sleep.attempts.processGone(view),
      pageDestroyed: (view) => sleep.attempts.pageDestroyed(view),
      isClosingPage: (view) => sleep.attempts.isClosingPage(view),
    },
    sessions: {
      takeAddress: (...facts) => pages.takeAddress(...facts),
      rememberAddress: (view) => pages.rememberAddress(view),
      drop: (id) => pages.drop(id),
    },
    viewCreated(view) {
      remoteControl.viewCreated(view);
      sweep.viewCreated();
    },
    viewClosing(view) {
      sleep.attempts.drop(view);
      find.endIn(view);
      remoteControl.viewClosing(view);
    },
    findResult: (view, result) => find.received(view, result),
    applyGates: (view) => pageGates.apply(view),
  };

  const views = createServiceViews({
    ...common,
    host,
    random,
    settings,
    registry,
    runtime,
    getDefinition,
    overrides,
    hooks,
    viewBackground,
    resolveUserAgent,
    openExternal,
    notifyUser,
    onUserInput,
    askCursor: all.askCursor,
    keys,
    buildContextMenu,
    permissions,
    askMedia,
    mediaUsage,
    sessionKeeper,
    downloads,
    onSessionEvent,
    screenShare,
    duties,
    syncsAllPages: overrides.pageVisibility,
  });
  const { stage, layout, throttling, pageVisibility, dialogs, switchHold, hookRecovery, sessions, watchdog } = views;
  const { focus, addresses, life, waiters, fullscreen, teamPanel, recovery, instanceChanges, zoom, titles } = views;

  const find = createFindInPage({ lang, onFindResult, stage, focus });
  const pages = createRememberedPages({
    ...common,
    registry,
    getDefinition,
    onSessionEvent,
    onSessionTaken,
    stage,
    addresses,
  });
  const sleep = createSleep({
    ...common,
    runtime,
    onSessionEvent,
    stage,
    life,
    waiters,
    leases,
    remote,
    pages,
  });
  const liveHolds = createLiveHolds({ ...common, registry, stage, life, layout, fullscreen, throttling, sleep });
  const remoteControl = createRemoteControl({
    ...common,
    settings,
    pageDebugger,
    stage,
    fullscreen,
    onChange() {
      throttling.update();
    },
  });

  const measureMemory = createMemorySampler({ ...common, app: all.host.app });
  let testMemory: MemorySample | null | undefined;
  const sampleMemory = () => (testMemory === undefined ? measureMemory() : testMemory);
  const sweep = createSleepSweep({
    ...common,
    settings,
    registry,
    getDefinition,
    overrides,
    stage,
    throttling,
    sleep,
    leases: leaseTable,
    sampleMemory,
  });
  const wakes = createBackgroundWakes({
    ...common,
    registry,
    runtime,
    overrides,
    stage,
    life,
    leases: leaseTable,
    sampleMemory,
  });

  const pageGates = createPageGates({ ...common, stage, settings });
  const gates = createGates({
    ...common,
    registry,
    runtime,
    getDefinition,
    overrides,
    stage,
    life,
    layout,
    fullscreen,
    hookRecovery,
    leases: leaseTable,
    sleep,
    find,
    pageGates,
    openLater: wakes.openLater,
  });
  const pictures = createPictures({ ...common, stage });
  const overlay = createOverlay({ stage, fullscreen, pageGates, pictures });
  const switches = createSwitchPictures({ ...common, registry, stage, focus, fullscreen, switchHold, pictures });
  const appLock = createAppLock({
    log,
    stage,
    fullscreen,
    switchHold,
    find,
    gates,
    pageGates,
    pictures,
  });

  const { clearActive, ...activation } = createActivation({
    ...common,
    settings,
    registry,
    runtime,
    stage,
    life,
    layout,
    focus,
    teamPanel,
    switchHold,
    fullscreen,
    recovery,
    remote,
    find,
    sightChanged() {
      throttling.update();
      dialogs.recheck();
    },
  });
  const clicks = createNotificationClicks({ ...common, stage, addresses });
  const { pageOf, ...automation } = createAutomation({
    ...common,
    registry,
    runtime,
    getDefinition,
    stage,
    life,
    layout,
    fullscreen,
    throttling,
    recovery,
    waiters,
    remote,
    leases: leaseTable,
    sleep,
    onReleased: clicks.deliverWaiting,
  });
  const changes = createServiceChanges({
    registry,
    runtime,
    overrides,
    stage,
    hooks,
    life,
    hookRecovery,
    instanceChanges,
    zoom,
    titles,
    throttling,
    pages,
    sleep,
    clearActive,
    clearLeases: leaseTable.clear,
    forget(id) {
      liveHolds.forget(id);
      awakeTable.clear(id);
      remoteControl.end(id);
      wakes.forget(id);
      hookRecovery.clear(id);
      sessions.forget(id);
    },
  });
  const facts = createProcessFacts({
    stage,
    now,
    hooks,
    sessions,
    pageVisibility,
    remote,
    leases: leaseTable,
    awakeHolds: awakeTable,
    liveHolds,
    attempts: sleep.attempts,
  });

  const stopFollowingSettings = settings.onChange((next, previous) => {
    const hasChanged = (part: keyof Settings) => JSON.stringify(next[part]) !== JSON.stringify(previous[part]);
    if (hasChanged('lock')) pageGates.applyAllSounds();
    if (hasChanged('hibernation') || hasChanged('services')) sweep.restart();
  });

  return Object.freeze({
    ...activation,
    ...appLock,
    ...changes,
    ...facts,
    ...overlay,
    ...switches,
    ...createPanel({ log, stage, teamPanel, fullscreen, find }),
    ...createPageChecks({
      ...common,
      settings,
      registry,
      getDefinition,
      stage,
      addresses,
      titles,
      dialogs,
      pageVisibility,
      permissions: views.permissions,
      remote,
      overlay,
    }),
    ...createUnloadCheck({ stage, timers }),
    ...createUpkeep({
      ...common,
      host,
      keys,
      registry,
      viewBackground,
      stage,
      addresses,
      switchHold,
      reloadPage: views.reloadPage,
      hookRecovery,
      watchdog,
      zoom,
      pages,
      sleep,
    }),
    pageOf,
    find: find.find,
    stopFind: find.stopFind,
    deliverNotificationClick: clicks.deliverNotificationClick,

    // Gates.
    setGateSources: gates.setSources,
    refreshGates: gates.refresh,
    onGatesChange: gates.onChange,
    /** As they are now, for features that show a service elsewhere. */
    gateSources: () => stage.gates,

    clearData: createDataClearing({
      ...common,
      registry,
      runtime,
      storage,
      stage,
      life,
      sessions,
      hookRecovery,
      pages,
      sleep,
    }),

    /** Leases of pages, for whoever works in them in the user's place. */
    automation: Object.freeze(automation),
    /** For viewers on other computers. */
    remote: Object.freeze({
      holdLive: liveHolds.holdLive,
      setRemoteControl: remoteControl.setRemoteControl,
      injectRemote: remoteControl.injectRemote,
      releaseButtons: remoteControl.releaseButtons,
      ...createViewFacts({ stage }),
    }),
    sleep: Object.freeze({
      hibernate: sleep.hibernate,
      wake: sleep.wake,
      wakeBlock: sleep.wakeBlock,
      prewarm: wakes.prewarm,
      holdAwake: createAwakeHolds({ registry, throttling, holds: awakeTable }),
    }),
    /** What pages keep over their sleep and over a restart. */
    pageSessions: Object.freeze({
      takeSessionRestore: pages.takeSessionRestore,
      exportPendingSessions: pages.exportPendingSessions,
      importPendingSessions: pages.importPendingSessions,
      dropPendingSession: pages.drop,
      prunePendingSessions: pages.prunePendingSessions,
      liveSessionViews: pages.liveSessionViews,
      collectLiveSessions: pages.collectLiveSessions,
    }),

    // Screen sharing.
    displayCaptureContext: views.captureContext,
    violation: createCaptureViolation({ ...common, stage, app: all.host.app }),

    // Recovery.
    retryNetworkErrorsNow: views.recovery.retryAllSoon,
    retryProxyErrorsNow: createProxyRetry({ runtime, stage, recovery, hookRecovery }),

    // Page visibility.
    pageVisibility: pageVisibility.of,

    // Storage sessions; a service keeps its own until it is removed.
    sessionOf: sessions.of,
    sessions: sessions.all,

    /** Null outside end-to-end tests. */
    testHooks: overrides.e2e
      ? createTestHooks({
          now,
          stage,
          watchdog,
          sleep,
          sweep: sweep.sweep,
          setMemory: (sample) => void (testMemory = sample),
        })
      : null,

    /** The views go with their window; nothing else happens to them any more. */
    dispose() {
      switchHold.set(null);
      stage.isDisposed = true;
      dialogs.recheck();
      stopFollowingSettings();
      sweep.stop();
      wakes.stop();
      layout.stop();
      hookRecovery.clearAll();
      for (const view of stage.views.values()) view.delays.cancelAll();
      pages.clear();
      views.teamPanel.detach('owner', false);
    },
  });
}
