// The door to sync. What is behind it is loaded only once this computer belongs to a group, or is about to.
import { existsSync } from 'node:fs';
import { createEvent } from '../../../shared/base/event';
import { loadOnce } from '../../../shared/base/load-once';
import { SYNC_OFF, type SyncStatus } from '../../../shared/online/sync-status';
import type { SyncCore } from './service/sync-core';
import { type SyncDeps, syncFiles } from './service/sync-deps';

/**
 * Offers the full sync interface while the core is imported only on demand. A key file on the disk
 * is the sign of membership: with it, start loads the core at once; without it, loading waits for
 * the first operation. Until then the status is answered from that sign alone, and listeners
 * subscribe to an event of this service, so they need not know whether the core is there. This
 * constant is what a member shows while loading: enabled and idle, with no error.
 */
const WHILE_LOADING: SyncStatus = Object.freeze({ ...SYNC_OFF, state: 'idle', enabled: true });

/**
 * Returns the interface of the core itself, so callers cannot tell the two apart.
 */
export function createSyncService(deps: SyncDeps): SyncCore {
  const { userData, log } = deps;
  const statusChanged = createEvent<SyncStatus>((err) => log.error('listener status sinkron gagal', { err }));
  // Null until the import has finished. Calls that must not cause loading read it with ?. and cope
  // with its absence.
  let core: SyncCore | null = null;
  let isStarted = false;

  // Reads the disk on each call, so a key that was written or removed since is noticed.
  const hasKey = () => existsSync(syncFiles(userData).key);

  // Wrapped in loadOnce because several operations may ask at the same time, and two cores would
  // work on the same files.
  const load = loadOnce(async () => {
    const { createSyncCore } = await import('./service/sync-core');
    core = createSyncCore(deps);
    // Subscribed before start, so that changes of status made while starting reach the listeners.
    core.onStatus(statusChanged.emit);
    // Read after the import, not before: a stop that came meanwhile leaves the core unstarted, and
    // a start that came meanwhile is caught up on here.
    if (isStarted) core.start();
    // Listeners may still show WHILE_LOADING, so they are told the real status, such as a key that
    // cannot be read. Without a key they were shown "off".
    if (hasKey()) statusChanged.emit(core.status());
    return core;
  });

  return Object.freeze<SyncCore>({
    status: () => core?.status() ?? (hasKey() ? WHILE_LOADING : SYNC_OFF),
    onStatus: statusChanged.on,

    // The operations wait for the core, so a failed import rejects the call and the caller hears
    // of it.
    create: async () => (await load()).create(),
    join: async (code) => (await load()).join(code),
    leave: async (options) => (await load()).leave(options),
    syncNow: async () => (await load()).syncNow(),
    resolveHold: async (choice) => (await load()).resolveHold(choice),
    recreate: async () => (await load()).recreate(),
    exclusiveLocal: async (work) => (await load()).exclusiveLocal(work),
    // Does not load the core. Before that the note is dropped.
    noteLocalRestore: (kind, restoredIds, removedIds) => core?.noteLocalRestore(kind, restoredIds, removedIds),

    start() {
      isStarted = true;
      // With a core it starts directly. Otherwise loading begins in the background, and load calls
      // core.start itself, as isStarted is already true. Nobody awaits this promise, so a failure
      // has to be caught and logged here.
      if (core) core.start();
      else if (hasKey()) load().catch((err) => log.error('sinkron gagal dimuat', { err }));
    },
    async stop() {
      isStarted = false;
      // Waits until the core has settled and saved. If none was loaded, there is nothing to wait
      // for.
      await core?.stop();
    },
  });
}
