// Starts the application again when its window is gone for good. Messages that are still on their way may go first.
import type { Logger } from '../../base/logging/log';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import type { QuitGate } from '../quit/quit-gate';
import type { Restart } from '../quit/restart';

const ASK_AGAIN_MS = 2_000;

export type LostWindowDeps = {
  gate: Pick<QuitGate, 'quitThrough' | 'quitNow' | 'isQuitting' | 'isWorking'>;
  restart: Pick<Restart, 'schedule'>;
  timers: Timers;
  log: Pick<Logger, 'info'>;
};

export function createLostWindowRestart({ gate, restart, timers, log }: LostWindowDeps) {
  let cancelWait: CancelTimer | null = null;

  function waitForWork() {
    if (cancelWait || gate.isQuitting()) return;
    log.info('mulai ulang karena jendela hilang menunggu pekerjaan selesai');
    cancelWait = timers.every(ASK_AGAIN_MS, () => {
      if (gate.isWorking()) return;
      cancelWait?.();
      if (!gate.isQuitting()) gate.quitNow(restart.schedule);
    });
  }

  return () => {
    if (!gate.isQuitting()) gate.quitThrough({ kind: 'restart', prepare: restart.schedule, onWait: waitForWork });
  };
}
