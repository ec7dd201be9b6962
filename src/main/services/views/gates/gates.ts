// Opens and closes the gates of all views when the owner of the data, the privacy screen, a service lock or a session
// transfer changes.
import { createEvent } from '../../../../shared/base/event';
import { resolveLifecycle, resolveSleepPolicy } from '../../../../shared/services/service-options';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { WITHOUT_PAGE } from '../../registry/runtime';
import type { LeaseTable } from '../leases/lease-table';
import type { DestroyEntry } from '../life/view-closing';
import type { OpenView } from '../life/view-opening';
import type { ViewManagerDeps } from '../manager/manager-deps';
import type { HookRecovery } from '../recovery/hook-recovery';
import type { FindInPage } from '../screen/find-in-page';
import type { HtmlFullscreen } from '../screen/html-fullscreen';
import type { Layout } from '../screen/layout';
import type { ViewEntry } from '../service-view';
import type { BackgroundWakes } from '../sleep/background-wakes';
import type { Sleep } from '../sleep/sleep';
import { warmsAtStart } from '../sleep/warmup-plan';
import { attachAllowed, liveWindow, livingView, type Stage } from '../stage';
import { composeGateSources, createBlock, type GateOverrides, type ViewGateSources } from './gate-sources';
import type { PageGates } from './page-gates';

export type Gates = ReturnType<typeof createGates>;
export type GatesDeps = {
  application: Pick<ViewManagerDeps, 'registry' | 'runtime' | 'getDefinition' | 'overrides' | 'timers' | 'log' | 'now'>;
  stage: Stage;
  destroyEntry: DestroyEntry;
  layout: Pick<Layout, 'applyBounds'>;
  fullscreen: Pick<HtmlFullscreen, 'exit' | 'exitAll'>;
  hookRecovery: Pick<HookRecovery, 'clearHookRetry'>;
  leases: Pick<LeaseTable, 'clear'>;
  sleep: Pick<Sleep, 'yieldToTransfer'>;
  openView: OpenView;
  find: Pick<FindInPage, 'endIn'>;
  pageGates: Pick<PageGates, 'applyAllSounds'>;
  wakes: Pick<BackgroundWakes, 'openLater'>;
};

export function createGates(deps: GatesDeps) {
  const { application, stage, layout, fullscreen, pageGates } = deps;
  const { registry, runtime, log } = application;
  const quietLog = createQuietLog(log, application.now);
  const changed = createEvent<void>((error) => log.warn('pendengar gerbang gagal', { err: error }));
  let isRefreshing = false;
  let isStale = false;

  const all = () => [...stage.views.values()]; // what follows may close some

  function endFullscreens() {
    if (stage.gates.privacyActive()) fullscreen.exitAll('privacy');
    else for (const { id } of all()) if (stage.gates.serviceLocked(id)) fullscreen.exit(id, 'service_locked');
  }

  function closeToOwner(id: string) {
    deps.hookRecovery.clearHookRetry(id);
    deps.leases.clear(id);
    const view = livingView(stage, id);
    if (view) deps.destroyEntry(view, 'owner');
    runtime.patch(id, { ...WITHOUT_PAGE, aiBusy: null, ownerBlocked: true });
    log.info('layanan ditutup: data lokal milik akun lain', { id });
  }

  function openToOwner(id: string) {
    runtime.patch(id, { ownerBlocked: false });
    log.info('layanan boleh dibuka lagi oleh pemilik data', { id });
    const service = registry.get(id);
    if (!service?.enabled) return;
    const lifecycle = resolveLifecycle(application.getDefinition(service.type));
    if (stage.activeId === id) deps.openView(id);
    else if (!application.overrides.noWarmup && warmsAtStart({ lifecycle, sleep: resolveSleepPolicy(service) })) {
      deps.wakes.openLater(id);
    }
  }

  function applyOwner() {
    for (const { id } of registry.list()) {
      const isBlocked = createBlock(stage.gates, id) === 'owner';
      if (isBlocked === (runtime.get(id)?.ownerBlocked === true)) continue;
      if (isBlocked) closeToOwner(id);
      else openToOwner(id);
    }
  }

  function attach(view: ViewEntry) {
    stage.changeView(view, { isAttached: true });
    liveWindow(stage)?.addView(view.view);
    layout.applyBounds(view);
  }

  function detach(view: ViewEntry) {
    stage.changeView(view, { isAttached: false });
    view.view.setVisible(false);
    liveWindow(stage)?.removeView(view.view);
    deps.find.endIn(view);
  }

  /** The active view comes last, so that it lies on top. */
  function applyAttachment() {
    if (!liveWindow(stage)) return;
    const isActive = ({ id }: ViewEntry) => id === stage.activeId;
    for (const view of [...all().filter((other) => !isActive(other)), ...all().filter(isActive)]) {
      const isAllowed = attachAllowed(stage, view.id);
      if (isAllowed === view.isAttached) continue;
      if (isAllowed) attach(view);
      else detach(view);
    }
  }

  function apply() {
    endFullscreens();
    applyOwner();
    for (const { id } of all()) deps.sleep.yieldToTransfer(id);
    stage.inOneGo(() => {
      applyAttachment();
      pageGates.applyAllSounds();
      stage.recheck(); // popups and the team panel ask the gates themselves
    });
  }

  /** After any of the facts behind the gates changed. What it changes itself may ask for another round. */
  function refresh() {
    if (stage.isDisposed) return;
    isStale = true;
    if (isRefreshing) return;
    isRefreshing = true;
    try {
      while (isStale && !stage.isDisposed) {
        isStale = false;
        apply();
      }
    } finally {
      isRefreshing = false;
    }
    changed.emit();
  }

  return Object.freeze({
    refresh,
    setSources(sources: ViewGateSources, overrides?: () => GateOverrides) {
      const onError = (gate: string, error: unknown) =>
        quietLog.warn(gate, 'sumber gerbang view gagal; gerbang memakai nilai aman', { gate, err: error });
      stage.change({ gates: composeGateSources(sources, onError, overrides) });
      refresh();
    },
    onChange: changed.on,
    /** Tells the listeners once the current work is done. */
    announceSoon() {
      application.timers.after(0, () => {
        if (!stage.isDisposed) changed.emit();
      });
    },
  });
}
