// Brings to the disk what the core holds in memory: before the application ends, before an update is installed, and in
// the last moments of the user's session.
import type { Session } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { SessionForensics } from '../../services/sessions/session-forensics';
import type { SessionKeeper } from '../../services/sessions/session-keeper';
import type { SessionSnapshots } from '../../services/sessions/session-snapshots';

const SESSIONS_LIMIT_MS = 1_500;

export type ExitReason = 'update' | 'os';
export type SavingDeps = {
  /** In the order in which they are saved. */
  stores: ReadonlyArray<{ flush(): void }>;
  storageSessions: () => Iterable<Pick<Session, 'flushStorage' | 'cookies'>>;
  keeper: Pick<SessionKeeper, 'beforeExit'>;
  snapshots: Pick<SessionSnapshots, 'flushForExit' | 'writeNow' | 'persistNow' | 'resumeAfterAbort'>;
  forensics: Pick<SessionForensics, 'record' | 'flush'>;
  timers: Timers;
  log: Logger;
};
export type Saving = ReturnType<typeof createSaving>;

export function createSaving({ stores, storageSessions, keeper, snapshots, forensics, timers, log }: SavingDeps) {
  let isExitMarked = false;

  function flushStores() {
    for (const store of stores) {
      try {
        store.flush();
      } catch (err) {
        log.error('gagal menyimpan state', { err });
      }
    }
  }

  /** For a browser that runs on; one that is closed writes cookies and page storage by itself, and sooner. Never fails. */
  async function flushSessions() {
    const work = [...storageSessions()].flatMap((session) => [session.flushStorage(), session.cookies.flush()]);
    await withTimeLimit<unknown>(timers, SESSIONS_LIMIT_MS, Promise.allSettled(work), () => {});
  }

  /** The next start reads here whether this run ended in order. */
  function markExit(reason?: ExitReason) {
    if (!isExitMarked) forensics.record({ kind: 'app_exit', svc: null, clean: true, ...(reason && { reason }) });
    isExitMarked = true;
    forensics.flush();
  }

  /** Never fails: everything else still has to be saved. */
  async function saveSignIns(savePages = () => snapshots.flushForExit()) {
    try {
      await Promise.all([keeper.beforeExit(), savePages()]);
    } catch (err) {
      log.error('login gagal disimpan saat keluar', { err });
    }
  }

  /** The system may end the process at any moment, so what takes no time comes first. */
  function beginForSystemEnd() {
    snapshots.writeNow();
    markExit('os');
  }

  /** The rest is on disk once the browser is closed. The services' pages must still be there. */
  async function finish(reason?: ExitReason) {
    flushStores();
    await saveSignIns();
    markExit(reason);
    flushStores();
  }

  return Object.freeze({
    flushStores,

    /** Begins the slow part and does not wait for it. */
    begin() {
      void saveSignIns();
      markExit();
    },
    /** A quit follows at once. */
    beginForSystemEnd,
    /** The person may still call it off: the pages of the services are followed as before. */
    beginForLogOff() {
      beginForSystemEnd();
      void saveSignIns(snapshots.persistNow).then(flushSessions);
    },
    finish,
    /** Everything is on disk when it answers, though the browser runs on. */
    async prepareForInstall() {
      await finish('update');
      await flushSessions();
    },
    /** The application runs on after all. */
    resume() {
      if (isExitMarked) {
        isExitMarked = false;
        forensics.record({ kind: 'app_start', svc: null, clean: true, reason: 'install_aborted' });
      }
      snapshots.resumeAfterAbort();
    },
  });
}
