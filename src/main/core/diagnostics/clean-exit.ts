// Tells when this run comes to an end that somebody wanted.
import type { App, Power } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';

export type CleanExitDeps = {
  app: Pick<App, 'onQuitting' | 'onWindowCreated'>;
  power: Pick<Power, 'onShuttingDown'>;
};

export function followCleanExits({ app, power }: CleanExitDeps, onCleanExit: () => void): Unsubscribe {
  const ends = createEndings([
    app.onQuitting((request) => {
      // Held back before it came here, perhaps to ask the user: the real quit is another one.
      if (!request.isPrevented) onCleanExit();
    }),
    app.onWindowCreated((window) => void window.onSessionEnding(onCleanExit)),
    power.onShuttingDown(onCleanExit),
  ]);
  return ends.endAll;
}
