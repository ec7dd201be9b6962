// What the core does when the system, or a process of the browser, has news.

import type { GoneReason, Host } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import type { Logger } from '../../base/logging/log';
import type { MainWindowController } from '../../desktop/window/main-window';
import type { QuitGate } from '../quit/quit-gate';
import type { Saving } from '../quit/saving';
import { countsAsGpuCrash } from '../recovery/gpu-crashes';

export type SystemEventsDeps = {
  host: Pick<Host, 'app' | 'power'>;
  mainWindow: Pick<MainWindowController, 'show' | 'setOsLocked' | 'noteGpuProcessGone'>;
  gate: Pick<QuitGate, 'noteSystemEnding'>;
  saving: Pick<Saving, 'beginForSystemEnd' | 'flushStores'>;
  onGpuCrash: () => void;
  onBrowserGone: (reason: GoneReason) => void;
  log: Logger;
};

export function followSystemEvents(deps: SystemEventsDeps) {
  const { host, mainWindow, gate, saving, onGpuCrash, onBrowserGone, log } = deps;
  const { app, power } = host;
  const ends = [
    app.onProcessGone(({ type, reason, exitCode }) => {
      log.warn('proses anak berhenti', { type, reason, exitCode });
      if (type === 'GPU' && reason !== 'clean-exit') mainWindow.noteGpuProcessGone();
      if (countsAsGpuCrash({ type, reason })) onGpuCrash();
      if (type === 'Browser') onBrowserGone(reason);
    }),
    app.onActivated(mainWindow.show),
    power.onShuttingDown(() => {
      gate.noteSystemEnding();
      saving.beginForSystemEnd();
      saving.flushStores();
      app.quit();
    }),
    power.onScreenLocked(() => mainWindow.setOsLocked(true)),
    power.onScreenUnlocked(() => mainWindow.setOsLocked(false)),
  ];
  return createEndings(ends).endAll;
}
