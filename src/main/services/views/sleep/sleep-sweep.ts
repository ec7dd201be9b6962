// Looks now and then for services that nobody uses, and puts them to sleep; one more while memory is short.
import { resolveSleepConfig } from '../../../../shared/services/auto-sleep';
import { resolveLifecycle, resolveSleepPolicy } from '../../../../shared/services/service-options';
import type { CancelTimer } from '../../../base/timing/timers';
import type { BackgroundThrottling } from '../focus/background-throttling';
import type { LeaseTable } from '../leases/lease-table';
import type { ViewManagerDeps } from '../manager/manager-deps';
import type { ViewEntry } from '../service-view';
import type { Stage } from '../stage';
import { pickAutoSleep, pickMemorySleep, type SleepCandidate, sweepIntervalMs } from './auto-sleep';
import { type MemorySample, memoryPressure } from './memory-pressure';
import type { Sleep } from './sleep';
import { localInputAt, type SleepAttempts } from './sleep-attempts';

export type SleepSweepDeps = {
  application: Pick<
    ViewManagerDeps,
    'settings' | 'registry' | 'getDefinition' | 'overrides' | 'timers' | 'log' | 'now'
  >;
  stage: Stage;
  sleep: Pick<Sleep, 'hibernateNow' | 'isPending' | 'yieldToTransfer'>;
  sleepAttempts: Pick<SleepAttempts, 'isHeld'>;
  leases: Pick<LeaseTable, 'prune'>;
  throttling: Pick<BackgroundThrottling, 'update'>;
  sampleMemory: () => MemorySample | null;
};

export function createSleepSweep(deps: SleepSweepDeps) {
  const { application, stage, sleep } = deps;
  const { registry, overrides, log, now } = application;
  /** Null while no service is awake. */
  let stopTimer: CancelTimer | null = null;

  const config = () => resolveSleepConfig(application.settings.get(), overrides.hibernateMs);

  function candidateOf(view: ViewEntry): SleepCandidate {
    const { id, page } = view;
    const service = registry.get(id);
    return {
      id,
      lifecycle: resolveLifecycle(service && application.getDefinition(service.type)),
      sleep: resolveSleepPolicy(service),
      lastActivityAt: view.lastUse.at(),
      isActive: stage.activeId === id,
      isHeld: deps.sleepAttempts.isHeld(view),
      isAudible: page.isAudible,
      isBusy: view.popups.size > 0 || sleep.isPending(view),
      lastInputAt: localInputAt(view),
      notBefore: view.prewarmUntil,
    };
  }

  function stop() {
    stopTimer?.();
    stopTimer = null;
  }
  function start() {
    stop();
    if (!stage.isDisposed && stage.views.size > 0)
      stopTimer = application.timers.every(sweepIntervalMs(config()), sweep);
  }

  function sweep() {
    if (stage.isDisposed) return;
    if (stage.views.size === 0) stop();
    const at = now();
    deps.leases.prune(at);
    for (const { id } of stage.views.values()) sleep.yieldToTransfer(id);

    const candidates = [...stage.views.values()].map(candidateOf);
    const asleep = new Set(pickAutoSleep(candidates, at, config()).filter((id) => sleep.hibernateNow(id, 'idle')));
    const next = pickMemorySleep(
      candidates.filter(({ id }) => !asleep.has(id)),
      at,
      config(),
    );
    if (next !== null && memoryPressure(deps.sampleMemory()) && sleep.hibernateNow(next, 'memory')) {
      log.info('penjaga memori mencoba menidurkan layanan', { id: next });
    }
    deps.throttling.update();
  }

  stage.opened.on(() => {
    if (!stopTimer) start();
  });

  return Object.freeze({
    sweep,
    /** After the delays have changed. */
    rescheduleHibernation: start,
    stop,
  });
}
