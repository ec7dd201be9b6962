// An installation that nobody asked for. It is tried three times for a version, and the window returns as it was.
import { existsSync } from 'node:fs';
import { attempt } from '../../../../shared/base/attempt';
import type { Logger } from '../../../base/logging/log';
import type { Installation } from '../installation';
import type { UpdateMemory } from '../memory/update-memory';
import type { UpdateStateKeeper } from '../update-state';
import type { FoundMark, RelaunchMark, RelaunchMarks, WindowState } from './relaunch-mark';
import { hasFailed } from './relaunch-mark';

/**
 * Also the count that `giveUpOn` stores, so that a version given up on looks like one whose tries
 * are used up.
 */
const AUTO_INSTALL_MAX_TRIES = 3;

export type UnseenInstallDeps = {
  marks: RelaunchMarks;
  state: Pick<UpdateStateKeeper, 'stage'>;
  memory: Pick<UpdateMemory, 'get' | 'save' | 'isWritable'>;
  installation: Pick<Installation, 'install'>;
  windowState: () => WindowState;
  onFileMissing: () => void;
  restartAfterFailedInstall: () => void;
  log: Logger;
};

/**
 * The mark on disk is for the next start, the count of tries lasts in memory's storage, and `mark`
 * holds only while this process is installing. `mayTry` comes before `install`, which does not
 * check the count itself.
 */
export function createUnseenInstall(deps: UnseenInstallDeps) {
  const { marks, state, memory, installation, log } = deps;
  /** While one is under way. */
  let mark: Omit<RelaunchMark, 'at'> | null = null;

  // Uses up all tries at once, so `mayTry` refuses this version from now on. Other versions are
  // not held back.
  const giveUpOn = (version: string) => memory.save({ autoInstallTries: { version, count: AUTO_INSTALL_MAX_TRIES } });
  const triesOf = (version: string) => {
    const { autoInstallTries: tries } = memory.get();
    // Only one version's count is kept. If 1.4.0 has 3 tries and 1.5.0 is downloaded, the answer
    // for 1.5.0 is 0, and its first try overwrites the old count.
    return tries?.version === version ? tries.count : 0;
  };
  function leaveMark(next: Omit<RelaunchMark, 'at'>) {
    mark = next;
    marks.write(next);
  }

  return Object.freeze({
    /** Without a count that lasts, a version that never starts would be tried for ever. */
    mayTry(): boolean {
      const stage = state.stage();
      return (
        stage.state === 'downloaded' && memory.isWritable() && triesOf(stage.update.version) < AUTO_INSTALL_MAX_TRIES
      );
    },
    /** False: the application goes on. */
    async install(): Promise<boolean> {
      const stage = state.stage();
      if (stage.state !== 'downloaded') return false;
      const { version, path } = stage.update;
      // Checked before anything is counted or marked, so a missing file costs no try.
      if (!existsSync(path)) {
        log.warn('berkas pembaruan hilang sebelum pasang otomatis; diperiksa dan diunduh ulang', { version });
        deps.onFileMissing();
        return false;
      }
      const count = triesOf(version) + 1;
      // Saved before the installation, because the process may not live to do it afterwards. The
      // counts go 1, 2, 3, and after the third `mayTry` answers false.
      memory.save({ autoInstallTries: { version, count } });
      if (count >= AUTO_INSTALL_MAX_TRIES) log.info('percobaan pasang otomatis terakhir untuk versi ini', { version });
      // If the state cannot be read, "focused" is assumed, which leads to an ordinary start with
      // the window in view.
      const window = attempt(deps.windowState, (err) => {
        log.warn('keadaan jendela tidak terbaca', { err });
        return 'focused' as const;
      });
      // The mark must be on disk before the installer starts, since the next start learns from it
      // what was attempted.
      leaveMark({ version, window });
      const outcome = await installation.install({ isAsked: false });
      // The mark stays, in the file and in `mark`, so that `noteWindowWanted` can still change it
      // until the application ends.
      if (outcome === 'under way') return true;
      // Read from `mark` again, because somebody may have asked for the window while the
      // installation was awaited.
      const { window: wanted } = mark ?? { window };
      mark = null;
      marks.clear();
      if (outcome === 'failed') {
        giveUpOn(version);
        // Must follow `clear`, which would remove it. With `recover` the next start brings the
        // window back although the old version still runs, and `readOutcome` takes the attempt as
        // failed.
        marks.write({ version, window: wanted, recover: true });
        log.warn('pasang otomatis gagal sesudah layanan dihentikan; aplikasi dijalankan ulang', { version });
        deps.restartAfterFailedInstall();
      }
      return false;
    },
    /** Somebody wants to see the application: it comes back in front. */
    noteWindowWanted() {
      // Does nothing when no installation is under way or the mark already says "focused", which
      // saves a needless write.
      if (!mark || mark.window === 'focused') return;
      log.info('jendela diminta selama pasang otomatis: tampil sesudah mulai ulang');
      leaveMark({ ...mark, window: 'focused' });
    },
    /** Answers whether the version that now runs came unseen. */
    readOutcome(found: FoundMark | null, currentVersion: string): boolean {
      if (!found) return false;
      // The right version runs. If the mark is too old or could not be removed, the answer is
      // still false, and the version does not count as having come unseen.
      if (!hasFailed(found, currentVersion)) return found.isFresh;
      const { version: wanted, recover = false } = found;
      log.warn('pasang otomatis tidak berhasil; versi ini tidak dicoba otomatis lagi', {
        wanted,
        currentVersion,
        recover,
      });
      // One start with the wrong version is enough to give up, even if tries were left.
      giveUpOn(wanted);
      return false;
    },
  });
}
