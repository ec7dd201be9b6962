// The browser is gone, and the host ends this process right after telling so. Saves what is not on the disk yet, and
// lets the application start again after a crash. One that breaks soon, time and again, says so instead.
import type { App, GoneReason } from '../../../host/api';
import type { QuitGate } from '../quit/quit-gate';
import type { Restart } from '../quit/restart';
import type { Saving } from '../quit/saving';

const WORKED_FOR_MS = 60_000;

export type LostBrowserDeps = {
  host: { readonly app: Pick<App, 'uptimeMs'> };
  gate: Pick<QuitGate, 'isQuitting' | 'isSystemEnding'>;
  restart: Pick<Restart, 'schedule'>;
  saving: Pick<Saving, 'flushStores'>;
  /** The run before this one ended suddenly, too. */
  hasCrashedBefore: () => boolean;
  /** Waits until the person has read it. */
  tellPerson: () => void;
};

export const createLostBrowserRestart =
  ({ host, gate, restart, saving, hasCrashedBefore, tellPerson }: LostBrowserDeps) =>
  (reason: GoneReason): void => {
    saving.flushStores();
    // When the user logs out, the browser loses its screen. Some then end with a failure, others in order, as after a
    // `killall chromium`, which was meant for the user's own browser: only the host can tell the two apart.
    const isCrash = reason !== 'crashed' && !gate.isQuitting() && !gate.isSystemEnding();
    if (!isCrash) return;
    if (host.app.uptimeMs >= WORKED_FOR_MS || !hasCrashedBefore()) restart.schedule();
    else tellPerson();
  };
