// What starts after us. Anybody may ask for a new start until the last moment of the process; only then it is decided.
//
// Whoever opens the application while it ends is not our concern: that process waits, and goes on by itself.
import type { App } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import { resolveStartCommand } from '../startup/start-command';
import { relaunchAfterExit } from './image-restart';

export type RestartDeps = {
  app: Pick<App, 'executable' | 'arguments' | 'relaunch'>;
  environment: Readonly<Record<string, string | undefined>>;
  isSystemEnding: () => boolean;
  log: Logger;
};
export type Restart = ReturnType<typeof createRestart>;

export function createRestart({ app, environment, isSystemEnding, log }: RestartDeps) {
  let wanted: { newImage: string | undefined } | null = null;

  return Object.freeze({
    /** An update may have put another image in the place of the running one. */
    schedule(newImage?: string) {
      wanted ??= { newImage };
    },
    /** The file that will then start must stay where it is. */
    relaunchScheduled: () => wanted !== null,
    /** For the last moment of the process. */
    relaunchSelf() {
      if (!wanted || isSystemEnding()) return;
      const { image: ownImage, program, script, words } = resolveStartCommand(app, environment);
      const image = wanted.newImage ?? ownImage;
      const imageWords = words.filter((word) => word !== '--no-sandbox'); // the image adds it by itself where needed
      if (image && relaunchAfterExit([image, ...imageWords], environment, log)) return;
      app.relaunch({ executable: image ?? program, arguments: [...script, ...words] });
    },
  });
}
