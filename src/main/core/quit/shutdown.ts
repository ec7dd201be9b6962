// Ends the application in order: features, then the core with its service views, then what carried those views, then
// the browser, which has some seconds of its own. Whatever hangs before, the process is gone after five.
import type { App, QuitRequest } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { FeatureLife } from '../features/feature';
import type { QuitGate } from './quit-gate';

const SHUTDOWN_TIMEOUT_MS = 5_000; // an ending system gives no more
const HUB_STOP_BUDGET_MS = 3_000;

export type ShutdownDeps = {
  app: Pick<App, 'quit' | 'exit' | 'onProcessEnding'>;
  gate: Pick<QuitGate, 'isHeld' | 'noteEnding' | 'isSystemEnding'>;
  features: Readonly<Record<string, Pick<FeatureLife, 'stop' | 'carriesViews'>>>;
  core: {
    /** For the user the application is gone when it returns. */
    beginShutdown(): void;
    shutdown(): Promise<void>;
  };
  /** The last thing in the process, and only when everything before it came to its end. */
  onEndedInOrder: () => void;
  timers: Timers;
  log: Logger;
};

export function createShutdown(deps: ShutdownDeps) {
  const { app, gate, features, core, onEndedInOrder, timers, log } = deps;
  let state: 'running' | 'ending' | 'ended' | 'late' = 'running';

  const stopAll = (isWanted: (feature: { carriesViews?: boolean }) => boolean) =>
    Promise.all(
      Object.entries(features).map(async ([name, feature]) => {
        if (!isWanted(feature)) return;
        try {
          await feature.stop?.();
        } catch (err) {
          log.warn('modul gagal berhenti rapi', { module: name, err });
        }
      }),
    );

  async function stopEverything() {
    const others = stopAll(({ carriesViews }) => !carriesViews);
    await withTimeLimit<unknown>(timers, HUB_STOP_BUDGET_MS, others, () => {});
    try {
      await core.shutdown();
    } finally {
      await stopAll(({ carriesViews }) => carriesViews === true); // their helper programs must not outlive us
    }
    log.info('state tersimpan, keluar');
  }

  async function end() {
    const cancelLimit = timers.after(SHUTDOWN_TIMEOUT_MS, () => {
      state = 'late';
      log.warn('batas waktu keluar habis');
      app.exit(0);
    });
    await stopEverything().catch((err) => log.error('gagal menyimpan state saat keluar', { err }));
    state = 'ended';
    if (!gate.isSystemEnding()) cancelLimit(); // all is saved, and the host does not wait for ever either
    app.quit(); // nobody prevents it any more, so the browser brings its own files to the disk
  }

  return Object.freeze({
    /** The last listener of the host's quit event. */
    handle(request: QuitRequest): void {
      if (state === 'ended') return;
      request.prevent();
      if (state !== 'running' || gate.isHeld(request)) return;
      state = 'ending';
      gate.noteEnding();
      core.beginShutdown();
      app.onProcessEnding(() => {
        if (state === 'ended') onEndedInOrder();
      });
      void end();
    },
  });
}
