// Installs a verified update: when the person asks for it, or in the last moment of a quit.
import { existsSync } from 'node:fs';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { ReadyUpdate, UpdateEngine } from './engine/image-engine';
import type { UpdateStateKeeper } from './update-state';

/** What happens to the rest of the application around an installation. */
export type InstallSteps = {
  /** False: the person has unfinished work and wants to wait. */
  confirm: () => Promise<boolean>;
  begin: () => void;
  prepare: () => Promise<void>;
  abort: () => void;
  /** A computer that is going down gets no new program, and a restart that is planned starts the old one. */
  mustKeepImage: () => boolean;
  /** The image has another name now. */
  onImageMoved: (image: string) => void;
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
/** Refused: there is nothing to install now, or the person wants to wait. */
export type InstallOutcome = 'refused' | 'failed' | 'under way';
export type Installation = ReturnType<typeof createInstallation>;

const PREPARE_LIMIT_MS = 3_000;
const QUIT_LIMIT_MS = 15_000;

export function createInstallation({ engine, state, steps, timers, log }: InstallationDeps) {
  let ready: ReadyUpdate | null = null;
  let installsOnQuit = false;
  let isInstalling = false;

  const isReady = () => {
    const { state: phase, version } = state.get();
    return !isInstalling && phase === 'downloaded' && ready !== null && ready.version === version;
  };

  /** Null after a failure, which the status then tells. */
  function replaceImage(): string | null {
    try {
      const image = engine.install(ready!);
      steps.onImageMoved(image);
      return image;
    } catch (error) {
      installsOnQuit = false;
      state.fail(error);
      return null;
    }
  }

  async function installNow(): Promise<InstallOutcome> {
    isInstalling = true;
    steps.begin();
    const preparing = steps
      .prepare()
      .catch((err) => log.warn('persiapan pemasangan gagal; pemasangan dilanjutkan', { err }));
    await withTimeLimit(timers, PREPARE_LIMIT_MS, preparing, () =>
      log.warn('persiapan pemasangan melewati batas waktu; pemasangan dilanjutkan'),
    );
    if (steps.mustKeepImage()) {
      isInstalling = false;
      return 'refused';
    }
    log.info('memasang pembaruan lalu memulai ulang', { version: ready?.version });
    const image = replaceImage();
    if (image === null) {
      isInstalling = false;
      steps.abort();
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
    isReady,
    isInstalling: () => isInstalling,
    setReady(next: ReadyUpdate, onQuit: boolean) {
      ready = next;
      installsOnQuit = onQuit;
    },
    forget() {
      ready = null;
      installsOnQuit = false;
    },
    hasFile: () => ready !== null && existsSync(ready.path),
    /** `isAsked`: the person did, and may have unfinished work. */
    async install({ isAsked }: { isAsked: boolean }): Promise<InstallOutcome> {
      const isPossible = () => !steps.mustKeepImage() && isReady();
      if (!isPossible()) {
        log.info('install diabaikan', { state: state.get().state });
        return 'refused';
      }
      if (isAsked) {
        const isConfirmed = await steps.confirm().catch(() => true);
        if (!isConfirmed) log.info('pemasangan pembaruan ditunda atas pilihan pengguna');
        if (!isConfirmed || !isPossible()) return 'refused'; // the question may have stood for long
      }
      return installNow();
    },
    /** The last moment of the process: nothing may wait. Answers the image to start instead of the old one. */
    installOnQuit(): string | null {
      if (!installsOnQuit || steps.mustKeepImage() || !isReady()) return null;
      isInstalling = true;
      return replaceImage();
    },
  });
}
