// Opens the view of a service, gives it its storage session and features, and sends it to its first address.

import type { ServiceLoadError } from '../../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../../shared/services/service';
import { isHttpUrl } from '../../../base/addresses/address-policy';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { t } from '../../../base/texts/texts';
import { createTitleUnreadStabilizer } from '../../registry/title-unread-stabilizer';
import type { PageEvents } from '../events/page-events';
import { createBlock } from '../gates/gate-sources';
import type { PageGates } from '../gates/page-gates';
import { HookFailure } from '../hooks/feature-hook';
import { partitionOf } from '../hooks/hook-runner';
import { createCrashTracker } from '../recovery/crash-tracker';
import type { HookRecovery } from '../recovery/hook-recovery';
import { createSlotTimers } from '../recovery/slot-timers';
import type { Layout } from '../screen/layout';
import type { ServiceAddresses } from '../service-addresses';
import type { ViewEntry } from '../service-view';
import type { RememberedPages } from '../sessions/remembered-pages';
import type { ServiceSessions } from '../sessions/service-sessions';
import { applyUserAgent, effectiveUserAgent } from '../sessions/user-agent';
import { createLastUse } from '../sleep/last-use';
import { attachAllowed, isCurrent, liveWindow, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { createPageLoad, isHung, isPainted, type LoadState, statusOf } from './page-load';
import { createViewDelays } from './view-delays';

export type OpenView = (serviceId: string, options?: { isHookRetry?: boolean }) => ViewEntry | null;
export type ViewOpeningDeps = {
  application: Pick<
    ViewsDeps,
    | 'host'
    | 'log'
    | 'timers'
    | 'now'
    | 'registry'
    | 'runtime'
    | 'getDefinition'
    | 'resolveUserAgent'
    | 'lang'
    | 'hooks'
    | 'viewBackground'
  >;
  stage: Stage;
  addresses: Pick<ServiceAddresses, 'effectiveUrl' | 'effectiveAllowedHosts'>;
  sessions: Pick<ServiceSessions, 'open' | 'sessionCtx'>;
  events: Pick<PageEvents, 'wireEntry'>;
  layout: Pick<Layout, 'applyBounds'>;
  pages: Pick<RememberedPages, 'takeAddress'>;
  pageGates: Pick<PageGates, 'apply'>;
  hookRecovery: Pick<HookRecovery, 'failWithHook'>;
};

/** The answer opens the view, unless there is one. Null: the service may have none now; its runtime state says why. */
export function createViewOpening(deps: ViewOpeningDeps): OpenView {
  const { application, stage, addresses, layout } = deps;
  const { host, log, now, registry, runtime, getDefinition, hooks } = application;
  const quietLog = createQuietLog(log, now);

  function refuse(id: string, error: Omit<ServiceLoadError, 'retryAt'>): null {
    runtime.patch(id, { status: 'error', error: { ...error, retryAt: null } });
    return null;
  }

  function makeRecord(service: ServiceInstance, errorToRetry: ServiceLoadError | null): ViewEntry {
    const { id } = service;
    const view = host.createView({
      partition: partitionOf(id),
      firstScript: 'service-page',
      zoom: service.zoom,
      background: application.viewBackground(),
    });
    const delays = createViewDelays({
      timers: application.timers,
      isClosing: () => record.isClosing,
      onError: (error) => log.error('tugas tertunda view gagal', { id, err: error }),
    });
    const load = createPageLoad(errorToRetry, (last) => {
      if (!record.isClosing) showLoad(id, load, last);
    });
    const record: ViewEntry = {
      id,
      view,
      page: view.page,
      load,
      delays,
      retries: createSlotTimers(delays.after),
      crashes: createCrashTracker(),
      // A service that wakes up must not show its count drop to zero and come back.
      titleUnread: createTitleUnreadStabilizer({ initial: runtime.get(id)?.unread }),
      lastUse: createLastUse(now),
      popups: new Set(),
      waiters: new Set(),
      input: { gestureAt: null, localAt: null, remoteAt: null, activationFloor: null },
      document: {
        docGen: 0,
        docPathQuery: '',
        lastNavTrusted: true,
        offHost: null,
        offHostWarned: new Set(),
        navUrl: null,
        navInitiator: null,
        isLeavingHosts: false,
      },
      isClosing: false,
      isAttached: attachAllowed(stage, id),
      allowedHosts: addresses.effectiveAllowedHosts(service),
      automation: null,
      sleepAttempt: null,
      prewarmUntil: null,
      boundsCalls: 0,
      isThrottled: false,
      restoredAt: null,
      violationAt: null,
      forcedCrash: null,
      hangToastPending: false,
      watchdogBusy: false,
      pageDialogSenders: new Set(),
      dialogPendingUntil: 0,
    };
    return record;
  }

  function showLoad(id: string, load: LoadState, last: LoadState) {
    runtime.patch(id, statusOf(load));
    if (isPainted(load) !== isPainted(last) || isHung(load) !== isHung(last)) stage.recheck();
  }

  function announce({ id, load }: ViewEntry) {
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

  function create(service: ServiceInstance, isHookRetry: boolean): ViewEntry | null {
    const { id, type } = service;
    const window = liveWindow(stage);
    if (stage.isDisposed || !window) return null;
    if (!getDefinition(type)) {
      const message = t(application.lang(), 'load.unknownType');
      return refuse(id, { code: 'unknown_type', kind: 'unknown_type', message });
    }
    if (!isHttpUrl(addresses.effectiveUrl(service))) {
      log.warn('URL layanan bukan http(s); view tidak dibuat', { id });
      const code = 'ERR_INVALID_URL';
      return refuse(id, { code, kind: 'generic', message: t(application.lang(), 'load.generic', { code }) });
    }

    const wasAsleep = runtime.get(id)?.status === 'hibernated';
    deps.sessions.open(id).setHome(addresses.effectiveUrl(service));

    const lastError = runtime.get(id)?.error ?? null;
    // The error of a lost network route stays on screen until its retry is through.
    const view = makeRecord(service, isHookRetry && lastError?.kind === 'proxy' ? lastError : null);
    stage.views.set(id, view);
    view.view.setBackground(application.viewBackground());
    applyUserAgent(view.page, effectiveUserAgent(service, application), log);
    deps.events.wireEntry(view);
    view.view.setVisible(false);
    if (view.isAttached) window.addView(view.view);
    deps.pageGates.apply(view);
    layout.applyBounds(view);
    announce(view);
    stage.opened.emit(view);
    log.info('view layanan dibuat', { id, type });
    startLoading(view, wasAsleep).catch((error) => log.error('memuat layanan gagal', { id, err: error }));
    return view;
  }

  /** Nothing of the page is asked for before every feature is ready. */
  async function setUpFeatures(view: ViewEntry): Promise<void> {
    const service = registry.get(view.id);
    const { session } = view.page;
    if (!service) return;
    await hooks.ensureSession(deps.sessions.sessionCtx(service, session));
    if (!isCurrent(stage, view)) return;
    const current = registry.get(view.id);
    if (!current) return;
    await hooks.view({ ...deps.sessions.sessionCtx(current, session), page: view.page });
  }

  async function startLoading(view: ViewEntry, wasAsleep: boolean) {
    const { id, page } = view;
    try {
      await setUpFeatures(view);
    } catch (error) {
      if (!isCurrent(stage, view)) return;
      const failure = error instanceof HookFailure ? error : new HookFailure('core', 'generic', 'session');
      deps.hookRecovery.failWithHook(id, failure);
      return;
    }
    const service = registry.get(id);
    if (!isCurrent(stage, view) || page.isDestroyed || !service) return;

    view.allowedHosts = addresses.effectiveAllowedHosts(service);
    view.load.note('asked');
    if (page.isCrashed) page.reload(); // it ended meanwhile, and would take nothing
    const home = addresses.effectiveUrl(service);
    const remembered = deps.pages.takeAddress(view, service, home, wasAsleep);
    if (remembered !== null) view.restoredAt = now();
    // A failure comes as an event of the page.
    await page.load(remembered ?? home, { userAgent: effectiveUserAgent(service, application) }).catch(() => {});
  }

  return (id, { isHookRetry = false } = {}) => {
    const known = stage.views.get(id);
    if (known) return known;
    const service = registry.get(id);
    if (!service?.enabled) return null;
    const gate = createBlock(stage.gates, id);
    if (gate) {
      quietLog.debug(`${id}:${gate}`, 'view layanan tidak dibuat: gerbang', { id, gate });
      return null;
    }
    return create(service, isHookRetry);
  };
}
