// The only way in which the application starts itself again. It takes effect when this process ends.
import type { App } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import { resolveStartCommand } from '../startup/start-command';
import { restartImageAfterExit } from './image-restart';

/** An update that is ready to be installed when the application ends. */
export type WaitingUpdate = {
  /** A silent installation opens the window after its restart. */
  noteWindowWanted(): void;
  /** False: there was nothing to install. */
  installAndRelaunchOnExit(): boolean | Promise<boolean>;
};
export type RestartDeps = {
  app: Pick<App, 'executable' | 'arguments' | 'relaunch'>;
  environment: Readonly<Record<string, string | undefined>>;
  log: Logger;
};
export type Restart = ReturnType<typeof createRestart>;

export function createRestart({ app, environment, log }: RestartDeps) {
  let isScheduled = false;
  let update: WaitingUpdate | null = null;

  /** An update may have put another image in the place of the running one. */
  function schedule(newImage?: string) {
    if (isScheduled) return;
    isScheduled = true;
    const { image: ownImage, script, words } = resolveStartCommand(app, environment);
    const image = newImage ?? ownImage;
    const imageWords = words.filter((word) => word !== '--no-sandbox'); // the image adds it by itself where needed
    if (image && restartImageAfterExit([image, ...imageWords], environment, log)) return;
    app.relaunch({ arguments: [...script, ...words] });
  }

  return Object.freeze({
    schedule,
    /** The file that will then start must stay where it is. */
    isScheduled: () => isScheduled,
    /** For the updater. */
    setWaitingUpdate(next: WaitingUpdate) {
      update = next;
    },
    noteWindowWanted: () => update?.noteWindowWanted(),
    /** Somebody opened the application while it was ending. A waiting update takes its chance. */
    async scheduleForSecondStart(): Promise<void> {
      if (isScheduled) return;
      update?.noteWindowWanted();
      if (!(await update?.installAndRelaunchOnExit())) schedule();
    },
  });
}
