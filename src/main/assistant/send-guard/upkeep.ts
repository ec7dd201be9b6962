// Keeps what the guard remembers fresh: what time alone has ended is noticed, and what is left of removed services goes.
import { resolveWebPermissions } from '../../../shared/services/service-options';
import type { Logger } from '../../base/logging/log';
import { createRecurringTask } from '../../base/timing/recurring-task';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';
import type { GuardedService } from './guarded-service';
import type { HealthTracker } from './health-tracker';
import { knownInstances, pruneLedger, purgeInstance } from './ledger/ledger';
import type { LedgerStore } from './ledger/ledger-store';
import type { PolicyKeeper } from './policy-keeper';

const MAINTENANCE_MS = 10 * 60_000;
const WAKE_MARGIN_MS = 50;

const isOpenToOthers = (service: GuardedService) =>
  [service.ai, resolveWebPermissions(service)].some(({ read, send }) => read || send);

export type UpkeepDeps = {
  store: Pick<LedgerStore, 'get' | 'save'>;
  registry: { list(): readonly GuardedService[]; loadedCleanly(): boolean };
  policies: Pick<PolicyKeeper, 'current' | 'confirm'>;
  health: Pick<HealthTracker, 'nextExpiry'>;
  expireTickets: () => void;
  /** What is remembered of a service beside the ledger. */
  forgetService: (id: string) => void;
  announceChange: () => void;
  now: () => number;
  timers: Timers;
  log: Logger;
};

export function createUpkeep(deps: UpkeepDeps) {
  const { store, registry, policies, health, expireTickets, forgetService, announceChange, now, timers, log } = deps;
  const wake = createTimerSlot(timers);
  let isRunning = false;

  function maintain() {
    expireTickets();
    const isPruned = pruneLedger(store.get(), now());
    if (policies.confirm() || isPruned) store.save();
    announceChange();
  }

  /** While nobody else may use a service, and nothing is remembered of one, there is nothing to keep fresh. */
  const maintenance = createRecurringTask({
    timers,
    periodMs: MAINTENANCE_MS,
    isNeeded: () => isRunning && (knownInstances(store.get()).size > 0 || registry.list().some(isOpenToOthers)),
    run: maintain,
  });

  /** A pause, a lock or a kill rule ends, or a failure is long ago. */
  function wakeAtNextEnd() {
    const { pauses, lockedUntil } = store.get();
    const ends = [
      health.nextExpiry(now()) ?? 0,
      lockedUntil ?? 0,
      ...Object.values(pauses).map(({ until }) => until),
      ...policies.current().kill.map((rule) => Date.parse(rule.expires_at ?? '')),
    ].filter((end) => end > now());
    if (ends.length > 0) wake.set(Math.min(...ends) - now() + WAKE_MARGIN_MS, maintain);
    else wake.cancel();
  }

  function purgeRemoved() {
    if (!registry.loadedCleanly()) return; // a damaged list must not erase consents, pauses or counts
    const present = new Set(registry.list().map(({ id }) => id));
    const removed = [...knownInstances(store.get())].filter((id) => !present.has(id));
    if (removed.length === 0) return;
    for (const id of removed) {
      purgeInstance(store.get(), id);
      forgetService(id);
    }
    store.save();
    log.info('catatan layanan yang dihapus dibersihkan', { count: removed.length });
  }

  /** After each change. */
  function look() {
    maintenance.look();
    if (isRunning) wakeAtNextEnd();
  }

  return Object.freeze({
    start() {
      isRunning = true;
      purgeRemoved();
      look();
    },
    look,
    purgeRemoved,
    stop() {
      isRunning = false;
      maintenance.stop();
      wake.cancel();
    },
  });
}
