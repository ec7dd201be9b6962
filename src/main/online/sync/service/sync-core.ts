// Puts sync together.
import type { Unsubscribe } from '../../../../shared/base/event';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { SyncService } from '../contract';
import { createLocalAdapter, SYNC_ADAPTER_OPTIONS } from '../local/local-adapter';
import { createGroupOperations } from './group-operations';
import { createMembership } from './membership';
import { createRounds } from './rounds';
import type { SyncDeps } from './sync-deps';
import { STOP_WAIT_MS } from './sync-timing';
import { followTriggers } from './triggers';

/**
 * Joins the parts of sync into one service and decides when its triggers are followed. Operations
 * of the user and local bulk work pass through the one exclusive queue of the rounds, while
 * syncNow asks for a round. Triggers exist only between start and stop, and only while the status
 * is enabled; each status change checks this again. Stopping cuts off new causes first, then waits
 * for a limited time, and saves last.
 */
export type SyncCore = SyncService & { start(): void; stop(): Promise<void> };

export function createSyncCore(deps: SyncDeps): SyncCore {
  const { timers } = deps;
  // The sync options are spread last, so they win over a dependency of the same name.
  const adapter = createLocalAdapter({ ...deps, ...SYNC_ADAPTER_OPTIONS });
  const membership = createMembership(deps, adapter);
  const rounds = createRounds(deps, membership);
  const operations = createGroupOperations(deps, membership, rounds);
  const { exclusive } = rounds;
  let isStarted = false;
  let endTriggers: Unsubscribe | null = null;

  // Safe to call repeatedly: ??= keeps the triggers that are already followed, and ending them
  // twice does nothing. It runs on start, on stop and on every status change, so joining or
  // leaving a group takes effect without a restart.
  function updateTriggers() {
    if (isStarted && rounds.status().enabled) {
      endTriggers ??= followTriggers(deps, rounds, adapter);
      return;
    }
    endTriggers?.();
    endTriggers = null;
  }

  membership.load();
  rounds.onStatus(updateTriggers);

  return Object.freeze<SyncCore>({
    status: rounds.status,
    onStatus: rounds.onStatus,

    create: () => exclusive(operations.create),
    join: (code) => exclusive(() => operations.join(code)),
    leave: (options) => exclusive(() => operations.leave(options)),
    recreate: () => exclusive(operations.recreate),
    resolveHold: (choice) => exclusive(() => operations.resolveHold(choice)),
    // Without a group it answers with the present status and makes no round.
    async syncNow() {
      if (membership.isMember()) await rounds.requestRound('manual');
      return rounds.status();
    },

    // Work that changes much local data at once runs in the same queue as the operations, with the
    // engine paused meanwhile. The engine is picked up inside the queue, since an operation that
    // ran earlier may have changed the membership. Without a group the work still runs, just
    // without a pause.
    exclusiveLocal: (work) =>
      exclusive(async () => {
        const engine = membership.active()?.engine;
        engine?.pause();
        try {
          return await work();
        } finally {
          // Runs also when the work throws, as it may have changed part of the data. The same
          // engine that was paused is resumed, and the change is then reported so that it gets
          // sent.
          engine?.resume();
          rounds.noteLocalChange();
        }
      }),

    // Does not wait in the queue. The service in front passes removedIds on as undefined when it
    // is left out, and the default turns that into an empty list here.
    noteLocalRestore: (kind, restoredIds, removedIds = []) =>
      membership.localEngine()?.noteLocalRestore(kind, restoredIds, removedIds),

    start() {
      // Must be set before updateTriggers, which reads it.
      isStarted = true;
      rounds.start();
      updateTriggers();
    },
    // The flag falls first, so that updateTriggers ends the triggers even though the status is
    // still enabled. After that no timer or signal adds a round during the wait.
    async stop() {
      isStarted = false;
      rounds.stop();
      updateTriggers();
      const isIdle = rounds.whenIdle().then(() => true);
      // Gives false when the running work takes longer than 5 s, so a hanging request cannot hold
      // up the shutdown.
      const isSettled = await withTimeLimit(timers, STOP_WAIT_MS, isIdle, () => false);
      // Asked for only after the wait, because an operation that was still running may have joined
      // or left a group.
      const group = membership.active();
      group?.engine.takeDirty();
      // The order of the conditions matters: the stores are saved here only if the work has
      // settled, and noteSaved follows only when that save succeeded. The shadow is saved in
      // either case.
      if (group && isSettled && deps.saveStores()) group.engine.noteSaved();
      group?.shadow.save();
    },
  });
}
