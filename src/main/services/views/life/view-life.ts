// Opens the view of a service, gives it its storage session and features, sends it to its first address and closes it.

import type { ServiceLoadError } from '../../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../../shared/services/service';
import { isHttpUrl } from '../../../base/addresses/address-policy';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { t } from '../../../base/texts/texts';
import { createTitleUnreadStabilizer } from '../../registry/title-unread-stabilizer';
import type { HtmlFullscreen } from '../capture/html-fullscreen';
import type { PageEvents } from '../events/page-events';
import type { PageVisibilitySync } from '../focus/page-visibility';
import { createBlockOf } from '../gates/gate-sources';
import { HookFailure } from '../hooks/feature-hook';
import { partitionOf } from '../hooks/hook-runner';
import type { Layout } from '../layout/layout';
import type { SwitchHold } from '../layout/switch-hold';
import type { ManagerDuties } from '../manager-duties';
import { createCrashHistory } from '../recovery/crash-history';
import type { HookRecovery } from '../recovery/hook-recovery';
import { createRetrySlots } from '../recovery/retry-slots';
import type { ServiceAddresses } from '../service-addresses';
import type { ServiceView } from '../service-view';
import type { ServiceSessions } from '../sessions/service-sessions';
import { applyUserAgent } from '../sessions/user-agent';
import { isAttachAllowed, isCurrent, liveWindow, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { HangWatchdog } from '../watchdog/hang-watchdog';
import { createPageLoad, isHung, isPainted, type LoadState, statusOf } from './page-load';
import { createViewDelays } from './view-delays';
import type { ViewWaiters } from './view-waiters';

/**
 * "hibernate" is sleep, "transfer" a session on its way to another computer, "hook" a failed feature, "owner" somebody
 * else's account, "gone" a page that vanished by itself. The others are what the user does to the service.
 */
export type CloseReason =
  'hibernate' | 'transfer' | 'hook' | 'disable' | 'remove' | 'clear' | 'owner' | 'dispose' | 'gone';

const KEEPS_ADDRESS: ReadonlySet<CloseReason> = new Set(['hook', 'transfer', 'owner']);
const DROPS_PAGE_STATE: ReadonlySet<CloseReason> = new Set(['clear', 'remove', 'disable']);

export type ViewLife = ReturnType<typeof createViewLife>;
export type ViewLifeDeps = Pick<
  ViewsDeps,
  'host' | 'log' | 'timers' | 'now' | 'registry' | 'runtime' | 'getDefinition' | 'lang' | 'hooks' | 'viewBackground'
> & {
  stage: Stage;
  addresses: ServiceAddresses;
  userAgentOf: (service: ServiceInstance) => string;
  sessions: ServiceSessions;
  events: Pick<PageEvents, 'follow'>;
  layout: Pick<Layout, 'applyBounds'>;
  switchHold: Pick<SwitchHold, 'set'>;
  fullscreen: Pick<HtmlFullscreen, 'pageGone'>;
  pageVisibility: Pick<PageVisibilitySync, 'forget'>;
  waiters: ViewWaiters;
  watchdog: Pick<HangWatchdog, 'reset'>;
  hookRecovery: Pick<HookRecovery, 'fail'>;
  recheckDialogs: () => void;
  duties: ManagerDuties;
};

export function createViewLife(deps: ViewLifeDeps) {
  const { stage, host, log, now, registry, runtime, getDefinition, hooks, addresses, duties, layout } = deps;
  const quietLog = createQuietLog(log, now);

  function refuse(id: string, error: Omit<ServiceLoadError, 'retryAt'>): null {
    runtime.patch(id, { status: 'error', error: { ...error, retryAt: null } });
    return null;
  }

  function makeRecord(service: ServiceInstance, errorToRetry: ServiceLoadError | null): ServiceView {
    const { id } = service;
    const view = host.createView({
      partition: partitionOf(id),
      firstScript: 'service-page',
      zoom: service.zoom,
      hasDeveloperTools: !host.app.isPackaged,
      background: deps.viewBackground(),
    });
    const delays = createViewDelays({
      timers: deps.timers,
      isClosing: () => record.isClosing,
      onError: (error) => log.error('tugas tertunda view gagal', { id, err: error }),
    });
    const load = createPageLoad(errorToRetry, (last) => {
      if (!record.isClosing) showLoad(id, load, last);
    });
    const record: ServiceView = {
      id,
      view,
      page: view.page,
      load,
      delays,
      retries: createRetrySlots(delays.after),
      crashes: createCrashHistory(),
      // A service that wakes up must not show its count drop to zero and come back.
      titleUnread: createTitleUnreadStabilizer({ initial: runtime.get(id)?.unread }),
      popups: new Set(),
      waiters: new Set(),
      input: { gestureAt: null, localAt: null, remoteAt: null, gestureFloor: null },
      document: {
        number: 0,
        address: '',
        isTrusted: true,
        offHost: null,
        warnedHosts: new Set(),
        navigationUrl: null,
        initiator: null,
        isLeavingHosts: false,
      },
      isClosing: false,
      isAttached: false,
      allowedHosts: addresses.hostsOf(service),
      lastActivityAt: now(),
      automation: null,
      snapshot: null,
      prewarmedUntil: null,
      boundsChanges: 0,
      isThrottled: false,
      networkRetries: 0,
      slowRetries: 0,
      activationRetriedAt: null,
      restoredAt: null,
      violationAt: null,
      forcedCrashBy: null,
      isHangNoticePending: false,
      isHangCheckPending: false,
      dialogPages: new Set(),
      dialogGraceUntil: 0,
    };
    return record;
  }

  function showLoad(id: string, load: LoadState, last: LoadState) {
    runtime.patch(id, statusOf(load));
    if (isPainted(load) !== isPainted(last) || isHung(load) !== isHung(last)) stage.changed.emit();
  }

  function announce({ id, load }: ServiceView) {
    runtime.patch(id, {
      ...statusOf(load),
      title: null,
      url: null,
      offHost: null,
      canGoBack: false,
      canGoForward: false,
      aiBusy: null,
      sleepReason: null,
    });
  }

  function create(service: ServiceInstance, isHookRetry: boolean): ServiceView | null {
    const { id, type } = service;
    const window = liveWindow(stage);
    if (stage.isDisposed || !window) return null;
    if (!getDefinition(type)) {
      const message = t(deps.lang(), 'load.unknownType');
      return refuse(id, { code: 'unknown_type', kind: 'unknown_type', message });
    }
    if (!isHttpUrl(addresses.homeOf(service))) {
      log.warn('URL layanan bukan http(s); view tidak dibuat', { id });
      const code = 'ERR_INVALID_URL';
      return refuse(id, { code, kind: 'generic', message: t(deps.lang(), 'load.generic', { code }) });
    }

    const wasAsleep = runtime.get(id)?.status === 'hibernated';
    deps.sessions.open(id).setHome(addresses.homeOf(service));

    const lastError = runtime.get(id)?.error ?? null;
    // The error of a lost network route stays on screen until its retry is through.
    const view = makeRecord(service, isHookRetry && lastError?.kind === 'proxy' ? lastError : null);
    deps.watchdog.reset(id);
    stage.views.set(id, view);
    view.view.setBackground(deps.viewBackground());
    applyUserAgent(view.page, deps.userAgentOf(service), log);
    deps.events.follow(view);
    duties.viewCreated(view);

    view.view.setVisible(false);
    if (isAttachAllowed(stage, id)) {
      window.addView(view.view);
      view.isAttached = true;
    }
    duties.applyGates(view);
    layout.applyBounds(view);
    announce(view);
    log.info('view layanan dibuat', { id, type });
    startLoading(view, wasAsleep).catch((error) => log.error('memuat layanan gagal', { id, err: error }));
    return view;
  }

  /** Nothing of the page is asked for before every feature is ready. */
  async function setUpFeatures(view: ServiceView): Promise<void> {
    const service = registry.get(view.id);
    const { session } = view.page;
    if (!service) return;
    await hooks.ensureSession(deps.sessions.hookContext(service, session));
    if (!isCurrent(stage, view)) return;
    const current = registry.get(view.id);
    if (!current) return;
    await hooks.view({ ...deps.sessions.hookContext(current, session), page: view.page });
  }

  async function startLoading(view: ServiceView, wasAsleep: boolean) {
    const { id, page } = view;
    try {
      await setUpFeatures(view);
    } catch (error) {
      if (!isCurrent(stage, view)) return;
      const failure = error instanceof HookFailure ? error : new HookFailure('core', 'generic', 'session');
      deps.hookRecovery.fail(id, failure);
      return;
    }
    const service = registry.get(id);
    if (!isCurrent(stage, view) || page.isDestroyed || !service) return;

    view.allowedHosts = addresses.hostsOf(service);
    view.load.note('asked');
    const home = addresses.homeOf(service);
    const remembered = duties.sessions.takeAddress(view, service, home, wasAsleep);
    if (remembered !== null) view.restoredAt = now();
    // A failure comes as an event of the page.
    await page.load(remembered ?? home, { userAgent: deps.userAgentOf(service) }).catch(() => {});
  }

  function forget(view: ServiceView) {
    const { id } = view;
    view.delays.cancelAll();
    if (stage.views.get(id) === view) {
      stage.views.delete(id);
      deps.watchdog.reset(id);
      deps.pageVisibility.forget(id);
      if (stage.activeId === id) stage.changed.emit();
    }
    if (view.dialogPages.size > 0) deps.recheckDialogs();
  }

  function close(view: ServiceView, reason: CloseReason) {
    if (view.isClosing) return;
    const { id, page } = view;
    if (KEEPS_ADDRESS.has(reason)) duties.sessions.rememberAddress(view);
    if (DROPS_PAGE_STATE.has(reason)) duties.sessions.drop(id);

    view.isClosing = true;
    if (stage.heldId === id) deps.switchHold.set(null);
    duties.viewClosing(view);
    deps.waiters.reject(view, 'removed');
    if (view.automation) {
      view.automation = null;
      runtime.patch(id, { aiBusy: null });
    }
    const unread = view.titleUnread.flush();
    if (unread !== null && reason !== 'remove' && reason !== 'dispose') runtime.patch(id, { unread });
    forget(view);

    deps.fullscreen.pageGone(page, 'destroyed');
    for (const { window } of [...view.popups]) if (!window.isDestroyed) window.destroy();
    if (view.isAttached) liveWindow(stage)?.removeView(view.view);
    view.isAttached = false;
    if (!page.isDestroyed) page.close();
    log.info('view layanan ditutup', { id, reason });
    if (reason !== 'dispose') hooks.viewDestroyed(id);
  }

  return Object.freeze({
    /** Null when the service may not have a view now; its runtime state says why. */
    getOrCreate(id: string, { isHookRetry = false } = {}): ServiceView | null {
      const known = stage.views.get(id);
      if (known) return known;
      const service = registry.get(id);
      if (!service?.enabled) return null;
      const gate = createBlockOf(stage.gates, id);
      if (gate) {
        quietLog.debug(`${id}:${gate}`, 'view layanan tidak dibuat: gerbang', { id, gate });
        return null;
      }
      return create(service, isHookRetry);
    },
    close,
  });
}
