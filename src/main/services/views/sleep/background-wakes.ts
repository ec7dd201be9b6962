// Opens services in the background: those that were kept closed for a while, one after the other, and a sleeping one
// that the user is about to click.

import { createQuietLog } from '../../../base/limits/quiet-log';
import type { CancelTimer } from '../../../base/timing/timers';
import { createBlock } from '../gates/gate-sources';
import type { LeaseTable } from '../leases/lease-table';
import type { OpenView } from '../life/view-opening';
import type { ViewManagerDeps } from '../manager/manager-deps';
import type { Stage } from '../stage';
import { type MemorySample, memoryPressure } from './memory-pressure';
import { PREWARM_MIN_AWAKE_MS, prewarmBlock } from './prewarm-block';

const WARM_INTERVAL_MS = 1_200;

export type BackgroundWakes = ReturnType<typeof createBackgroundWakes>;
export type BackgroundWakesDeps = {
  application: Pick<ViewManagerDeps, 'registry' | 'runtime' | 'overrides' | 'timers' | 'log' | 'now'>;
  stage: Stage;
  openView: OpenView;
  leases: Pick<LeaseTable, 'isHeld'>;
  sampleMemory: () => MemorySample | null;
};

export function createBackgroundWakes(deps: BackgroundWakesDeps) {
  const { application, stage } = deps;
  const { registry, runtime, timers, log, now } = application;
  const quietLog = createQuietLog(log, now);
  const waiting = new Set<string>();
  const prewarmedAt = new Map<string, number>();
  let cancelNext: CancelTimer | null = null;

  function scheduleNext() {
    if (cancelNext || waiting.size === 0) return;
    cancelNext = timers.after(WARM_INTERVAL_MS, () => {
      cancelNext = null;
      if (stage.isDisposed) return;
      const [id] = waiting;
      if (id === undefined) return;
      waiting.delete(id);
      deps.openView(id);
      scheduleNext();
    });
  }

  return Object.freeze({
    /** Opens the service when its turn comes. */
    openLater(id: string) {
      waiting.add(id);
      scheduleNext();
    },

    /** The pointer rests on a service that fell asleep by itself: it wakes without being shown. */
    prewarm(id: string) {
      if (!registry.get(id)?.enabled) return;
      const { gates } = stage;
      const at = now();
      const state = runtime.get(id);
      const why = prewarmBlock({
        isDisposed: stage.isDisposed,
        isAppLocked: stage.isAppLocked,
        isPrivacyActive: gates.privacyActive(),
        hasUiFailed: stage.uiSuspended,
        hasTeamPanel: stage.teamPanel !== null,
        hasView: stage.views.has(id),
        runtime: state,
        isCreationBlocked: createBlock(gates, id) !== null,
        isServiceLocked: gates.serviceLocked(id),
        isAutomated: !!state?.aiBusy || deps.leases.isHeld(id, at),
        isMemoryShort: () => memoryPressure(deps.sampleMemory()),
        prewarmedAt: prewarmedAt.get(id) ?? null,
        now: at,
      });
      if (why) {
        quietLog.debug(`prewarm:${id}:${why}`, 'pramuat hover dilewati', { id, why });
        return;
      }
      prewarmedAt.set(id, at);
      const view = deps.openView(id);
      if (!view) return;
      view.prewarmUntil = at + (application.overrides.hibernateMs ?? PREWARM_MIN_AWAKE_MS);
      log.info('pramuat hover: layanan tidur otomatis dibangunkan di latar', { id });
    },
    forget(id: string) {
      waiting.delete(id);
      prewarmedAt.delete(id);
    },
    stop: () => cancelNext?.(),
  });
}
