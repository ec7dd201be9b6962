// What happens when somebody starts the application while it runs: its window comes up, and the other process may go.
// It waits until then. So it also takes over when this one is ending, or breaks down before it has a window.
import type { SecondInstance } from '../../../host/api';
import type { Logger } from '../../base/logging/log';

export type RunningApplication = {
  show(): void;
  isQuitting(): boolean;
  /** An update is about to be installed, which may still be given up. */
  isQuitPending(): boolean;
};
export type SecondInstanceRouter = ReturnType<typeof createSecondInstanceRouter>;

export function createSecondInstanceRouter(log: Pick<Logger, 'info'>) {
  const waiting: SecondInstance[] = [];
  let application: RunningApplication | null = null;

  function answer() {
    if (!application || waiting.length === 0) return;
    if (application.isQuitting() || application.isQuitPending()) {
      log.info('instans kedua dibuka saat keluar: aplikasi dijalankan lagi setelah keluar');
      return;
    }
    application.show();
    for (const other of waiting.splice(0)) other.dismiss();
  }

  return Object.freeze({
    handle(other: SecondInstance) {
      waiting.push(other);
      answer();
    },
    attach(running: RunningApplication) {
      application = running;
      answer();
    },
    /** The update was not installed after all. */
    quitWithdrawn: answer,
  });
}
