// Puts the stored lists and folders in order, once at the start; snoozes also end while the application runs.
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';
import { createRecurringTask } from '../../base/timing/recurring-task';
import type { Timers } from '../../base/timing/timers';
import type { Core } from '../wiring/create-core';
import { createListSweeps } from './list-sweeps';
import { createLostLists } from './lost-lists';
import { createPartitionSweep } from './partition-sweep';

const SNOOZE_SWEEP_MS = 30_000;

export type TidyUpDeps = {
  userData: string;
  core: Pick<Core, 'registry' | 'workspaces' | 'notices'>;
  timers: Pick<Timers, 'every'>;
  log: Logger;
};

export function tidyUp({ userData, core, timers, log }: TidyUpDeps): Unsubscribe {
  const lostLists = createLostLists({
    userData,
    onGone: (file) => core.notices.fileGone(file === 'services.json' ? 'services' : 'workspaces'),
    log,
  });
  const { sweepSnoozes, sweepDanglingWorkspaces } = createListSweeps({
    registry: core.registry,
    workspaces: core.workspaces,
    lostLists,
    log,
  });
  const snoozeSweep = createRecurringTask({
    timers,
    periodMs: SNOOZE_SWEEP_MS,
    isNeeded: () => core.registry.list().some(({ snoozeUntil }) => snoozeUntil !== null),
    run: sweepSnoozes,
  });
  const ends = createEndings([core.registry.onChange(snoozeSweep.look), snoozeSweep.stop]);
  snoozeSweep.look();
  void sweepDanglingWorkspaces();
  void createPartitionSweep({ userData, registry: core.registry, lostLists, log })();
  return ends.endAll;
}
