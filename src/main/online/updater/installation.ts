// Installs a verified update: when the person asks for it, or in the last moment of a quit.
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { ReadyUpdate, UpdateEngine } from './engine/image-engine';
import type { Installable, UpdateStateKeeper } from './update-state';

/** What happens to the rest of the application around an installation. */
export type InstallSteps = {
  /** False: the person has unfinished work and wants to wait. */
  confirmInstall: () => Promise<boolean>;
  beforeQuitForUpdate: () => void;
  prepareForInstall: () => Promise<void>;
  onInstallAborted: () => void;
  /** A computer that is going down gets no new program, and a restart that is planned starts the old one. */
  mustKeepImage: () => boolean;
  /** The image has another name now. */
  onAppImageRenamed: (image: string) => void;
  /** Ends the application; `image` starts once it has gone. */
  quitAndStart: (image: string) => void;
  /** Whatever still hangs must not keep the new version from starting. */
  exit: () => void;
};
export type InstallationDeps = {
  engine: UpdateEngine;
  state: UpdateStateKeeper;
  steps: InstallSteps;
  timers: Timers;
  log: Logger;
};
/**
 * Refused: there is nothing to install now, or the person wants to wait. No room: the status tells it, and nothing has
 * stopped for it.
 */
export type InstallOutcome = 'refused' | 'no room' | 'failed' | 'under way';
export type Installation = ReturnType<typeof createInstallation>;

const PREPARE_LIMIT_MS = 3_000;
const QUIT_LIMIT_MS = 15_000;

export function createInstallation({ engine, state, steps, timers, log }: InstallationDeps) {
  function installable(): Installable | null {
    const stage = state.stage();
    return stage.state === 'downloaded' && !steps.mustKeepImage() ? stage : null;
  }

  /** Null after a failure, which the status then tells. */
  function replaceImage(update: ReadyUpdate): string | null {
    try {
      const image = engine.install(update);
      steps.onAppImageRenamed(image);
      return image;
    } catch (error) {
      state.failed(error);
      return null;
    }
  }

  function hasRoom({ update }: Installable): boolean {
    try {
      engine.requireRoom(update);
      return true;
    } catch (error) {
      state.failed(error);
      return false;
    }
  }

  async function installNow(ready: Installable): Promise<InstallOutcome> {
    const { update } = ready;
    state.installing(ready);
    steps.beforeQuitForUpdate();
    const preparing = steps
      .prepareForInstall()
      .catch((err) => log.warn('persiapan pemasangan gagal; pemasangan dilanjutkan', { err }));
    await withTimeLimit(timers, PREPARE_LIMIT_MS, preparing, () =>
      log.warn('persiapan pemasangan melewati batas waktu; pemasangan dilanjutkan'),
    );
    if (steps.mustKeepImage()) {
      state.ready(ready);
      return 'refused';
    }
    log.info('memasang pembaruan lalu memulai ulang', { version: update.version });
    const image = replaceImage(update);
    if (image === null) {
      steps.onInstallAborted();
      return 'failed';
    }
    timers.after(QUIT_LIMIT_MS, () => {
      log.warn('aplikasi belum keluar untuk memasang pembaruan; keluar paksa');
      steps.exit();
    });
    steps.quitAndStart(image);
    return 'under way';
  }

  return Object.freeze({
    /** `isAsked`: the person did, and may have unfinished work. */
    async install({ isAsked }: { isAsked: boolean }): Promise<InstallOutcome> {
      const found = installable();
      if (!found) {
        log.info('install diabaikan', { state: state.status().state });
        return 'refused';
      }
      if (!hasRoom(found)) return 'no room';
      if (isAsked) {
        const isConfirmed = await steps.confirmInstall().catch(() => true);
        if (!isConfirmed) log.info('pemasangan pembaruan ditunda atas pilihan pengguna');
        if (!isConfirmed) return 'refused';
      }
      const ready = installable(); // the question may have stood for long
      return ready ? installNow(ready) : 'refused';
    },
    /** The last moment of the process: nothing may wait. Answers the image to start instead of the old one. */
    installOnQuit(): string | null {
      const ready = installable();
      if (!ready?.installsOnQuit) return null;
      state.installing(ready);
      return replaceImage(ready.update);
    },
  });
}
