// Puts the stored lists and folders in order, once at the start; snoozes also end while the application runs.
import type { Unsubscribe } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { Core } from '../wiring/create-core';
import { createListSweeps } from './list-sweeps';
import { createLostLists } from './lost-lists';
import { createPartitionSweep } from './partition-sweep';

const SNOOZE_SWEEP_MS = 30_000;

export type TidyUpDeps = {
  userData: string;
  /** What the user-data folder held before this run wrote anything. */
  namesAtStart: readonly string[] | null;
  core: Pick<Core, 'registry' | 'workspaces'>;
  timers: Pick<Timers, 'every'>;
  log: Logger;
};

export function tidyUp({ userData, namesAtStart, core, timers, log }: TidyUpDeps): Unsubscribe {
  const lostLists = createLostLists({ userData, namesAtStart, log });
  const { clearExpiredSnoozes, clearLostWorkspaces } = createListSweeps({
    registry: core.registry,
    workspaces: core.workspaces,
    lostLists,
    log,
  });
  clearExpiredSnoozes();
  void clearLostWorkspaces();
  void createPartitionSweep({ userData, registry: core.registry, lostLists, log })();
  return timers.every(SNOOZE_SWEEP_MS, clearExpiredSnoozes);
}
