// Puts the pieces together that keep the service views alive. The view manager builds its operations on them.
import type { ServiceInstance } from '../../../shared/services/service';
import { resolvePageVisibilityMode } from '../../../shared/services/service-options';
import { createQuietLog } from '../../base/limits/quiet-log';
import { createRateGate } from '../../base/limits/rate-gate';
import { t } from '../../base/texts/texts';
import { createCaptureFacts } from './capture/capture-facts';
import { createCaptureRequests } from './capture/capture-requests';
import { createHtmlFullscreen } from './capture/html-fullscreen';
import { createPageDialogs } from './dialogs/page-dialogs';
import { createNavigationState } from './events/navigation-state';
import { createNavigations } from './events/navigations';
import { createPageEvents } from './events/page-events';
import { createPageLoading } from './events/page-loading';
import { createProcessEnd } from './events/process-end';
import { createTitleUnread } from './events/title-unread';
import { createBackgroundThrottling } from './focus/background-throttling';
import { createKeyboardFocus } from './focus/keyboard-focus';
import { createPageVisibilitySync } from './focus/page-visibility';
import { createLayout } from './layout/layout';
import { createSwitchHold } from './layout/switch-hold';
import { createTeamPanel } from './layout/team-panel';
import { createInstanceChanges } from './life/instance-changes';
import { createPageZoom } from './life/page-zoom';
import { createViewLife, type ViewLife } from './life/view-life';
import { createViewWaiters } from './life/view-waiters';
import type { ManagerDuties } from './manager-duties';
import { createPermissionHandlers } from './permissions/permission-handlers';
import { createContextMenu } from './popups/context-menu';
import { createPopups } from './popups/popups';
import { createHookRecovery, type HookRecovery } from './recovery/hook-recovery';
import { createPageRecovery } from './recovery/page-recovery';
import { createPageReload } from './recovery/page-reload';
import { createServiceAddresses } from './service-addresses';
import { serviceNameOf } from './service-name';
import { createServiceSessions } from './sessions/service-sessions';
import { createStage } from './stage';
import type { ViewsDeps } from './views-deps';
import { createHangWatchdog } from './watchdog/hang-watchdog';

/** A person sees one notice of a kind about a service in this time, however often its page provokes it. */
const NOTICE_INTERVAL_MS = 10_000;

export type ServiceViewsDeps = ViewsDeps & {
  duties: ManagerDuties;
  /** Development builds: every page hears whether it is seen. */
  syncsAllPages?: boolean;
};

export function createServiceViews(all: ServiceViewsDeps) {
  const { duties, registry, getDefinition, log, now } = all;
  const { overrides, host, runtime, screenShare, timers, lang, random, settings, askMedia, mediaUsage } = all;
  const { downloads, sessionKeeper, openExternal, notifyUser, buildContextMenu, hooks, viewBackground } = all;
  const { onUserInput, keys, onSessionEvent } = all;
  const { remote, sleep, leases } = duties;
  const stage = createStage(log);
  const common = { log, timers, lang, now };
  const quietLog = createQuietLog(log, now);
  const notices = createRateGate(NOTICE_INTERVAL_MS);

  // Pieces that need each other meet through these; nothing calls them before all exist.
  const lifeLater: Pick<ViewLife, 'getOrCreate' | 'close'> = {
    getOrCreate: (id, options) => life.getOrCreate(id, options),
    close: (view, reason) => life.close(view, reason),
  };

  const userAgentOf = (service: ServiceInstance) =>
    all.resolveUserAgent(service.appearance.userAgent ?? getDefinition(service.type)?.userAgent ?? 'chrome');
  const addresses = createServiceAddresses({ registry, getDefinition, overrides, stage });
  const focus = createKeyboardFocus({ timers, host, runtime, stage, askCursor: all.askCursor });
  const teamPanel = createTeamPanel({ log, stage, focus });
  const pageVisibility = createPageVisibilitySync({
    ...common,
    stage,
    remote,
    isSynced(id) {
      const service = registry.get(id);
      const definition = service && getDefinition(service.type);
      return all.syncsAllPages === true || resolvePageVisibilityMode(definition, service) === 'browser';
    },
  });
  const throttling = createBackgroundThrottling({
    log,
    screenShare,
    registry,
    getDefinition,
    stage,
    remote,
    leases,
    pageVisibility,
  });
  const dialogs = createPageDialogs({ ...common, host, stage });
  const layout = createLayout({ timers, stage });
  stage.changed.on(() => {
    if (stage.isDisposed) return;
    layout.update();
    teamPanel.sync();
    throttling.update();
    for (const view of stage.views.values()) if (!view.isClosing && view.popups.size > 0) duties.applyGates(view);
    dialogs.recheck();
    focus.update();
  });
  const switchHold = createSwitchHold({ ...common, stage });
  const waiters = createViewWaiters({ lang, sleep });
  const watchdog = createHangWatchdog({ ...common, random, stage, leases, remote });

  const captureFacts = createCaptureFacts({ now, settings, registry, getDefinition, stage, remote, addresses });
  const captures = createCaptureRequests({
    ...common,
    screenShare,
    remote,
    captureContext: captureFacts.captureContext,
  });
  const fullscreen = createHtmlFullscreen({
    ...common,
    stage,
    remote,
    tellOwner: (id) =>
      host.showNotice(id === null ? null : t(lang(), 'fullscreen.owner', { name: serviceNameOf(id, all) })),
  });
  const permissions = createPermissionHandlers({
    ...common,
    registry,
    getDefinition,
    askMedia,
    mediaUsage,
    stage,
    remote,
    permissions: all.permissions,
    addresses,
    captures,
    fullscreenFacts: captureFacts.fullscreenFacts,
    onFullscreenGranted: fullscreen.granted,
  });

  const hookRecovery: HookRecovery = createHookRecovery({
    ...common,
    registry,
    runtime,
    stage,
    life: lifeLater,
    waiters,
  });
  const sessions = createServiceSessions({
    ...common,
    host,
    downloads,
    getDefinition,
    sessionKeeper,
    permissions,
    captures,
    failClosed: hookRecovery.failClosed,
  });
  const reloadPage = createPageReload({ stage, registry, hooks, sessions });
  const recovery = createPageRecovery({ ...common, random, stage, waiters, reloadPage });
  const zoom = createPageZoom({ log, registry });

  const navigationState = createNavigationState({ log, runtime, addresses });
  const navigations = createNavigations({
    ...common,
    registry,
    runtime,
    getDefinition,
    overrides,
    openExternal,
    notifyUser,
    remote,
    addresses,
    quietLog,
    notices,
  });
  const titles = createTitleUnread({ now, registry, runtime, getDefinition, addresses });
  const contextMenu = createContextMenu({
    ...common,
    host,
    settings,
    openExternal,
    notifyUser,
    buildContextMenu,
    remote,
  });
  const popups = createPopups({
    ...common,
    keys,
    host,
    registry,
    getDefinition,
    hooks,
    viewBackground,
    openExternal,
    notifyUser,
    onUserInput,
    stage,
    remote,
    addresses,
    sessions,
    fullscreen,
    contextMenu,
    quietLog,
    notices,
    focus,
    applyGates: duties.applyGates,
    isRemotelyActivated: navigations.isRemotelyActivated,
  });
  const loading = createPageLoading({
    ...common,
    settings,
    registry,
    getDefinition,
    notifyUser,
    navigationState,
    zoom,
    waiters,
    switchHold,
    heldId: () => stage.heldId,
    recovery,
    hookRecovery,
    watchdog,
  });
  const processEnd = createProcessEnd({
    ...common,
    registry,
    runtime,
    stage,
    addresses,
    fullscreen,
    waiters,
    recovery,
    watchdog,
    life: lifeLater,
    sleep,
  });
  const events = createPageEvents({
    ...common,
    keys,
    registry,
    hooks,
    onUserInput,
    remote,
    navigations,
    loading,
    processEnd,
    navigationState,
    titles,
    popups,
    sessions,
    zoom,
    focus,
    throttling,
    fullscreen,
    dialogs,
    watchdog,
    quietLog,
    findResult: duties.findResult,
    sleep,
  });
  const life: ViewLife = createViewLife({
    ...common,
    host,
    registry,
    runtime,
    getDefinition,
    hooks,
    viewBackground,
    stage,
    duties,
    addresses,
    userAgentOf,
    sessions,
    events,
    layout,
    switchHold,
    fullscreen,
    pageVisibility,
    waiters,
    watchdog,
    hookRecovery,
    recheckDialogs: dialogs.recheck,
  });
  const instanceChanges = createInstanceChanges({
    ...common,
    registry,
    runtime,
    getDefinition,
    hooks,
    onSessionEvent,
    stage,
    addresses,
    userAgentOf,
    sessions,
    hookRecovery,
  });

  return Object.freeze({
    stage,
    addresses,
    focus,
    teamPanel,
    pageVisibility,
    throttling,
    dialogs,
    layout,
    switchHold,
    waiters,
    watchdog,
    captureContext: captureFacts.captureContext,
    captures,
    fullscreen,
    permissions,
    sessions,
    hookRecovery,
    recovery,
    reloadPage,
    zoom,
    titles,
    life,
    instanceChanges,
    quietLog,
    notices,
  });
}
