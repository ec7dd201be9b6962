// What happens when somebody starts the application while it runs: its window comes up. When it is just ending, it
// starts again afterwards.
import type { Logger } from '../../base/logging/log';

export type RunningApplication = {
  show(): void;
  isQuitting(): boolean;
  /** An update is about to be installed, which may still be given up. */
  isQuitPending(): boolean;
  /** A silent installation then opens the window after its restart. */
  noteWindowWanted(): void;
};
export type SecondStart = ReturnType<typeof createSecondStart>;

export function createSecondStart(log: Pick<Logger, 'info'>) {
  let application: RunningApplication | null = null;
  let isShowPending = false;
  let isRestartWanted = false;
  let isShowDeferred = false;

  function defer({ noteWindowWanted }: RunningApplication) {
    if (!isShowDeferred) log.info('instans kedua dibuka saat pemasangan pembaruan disiapkan: jendela ditunda');
    isShowDeferred = true;
    noteWindowWanted();
  }

  function showSoon(running: RunningApplication) {
    if (running.isQuitPending()) defer(running);
    else running.show();
  }

  return Object.freeze({
    handle() {
      if (!application) {
        isShowPending = true;
      } else if (application.isQuitting()) {
        if (!isRestartWanted) log.info('instans kedua dibuka saat keluar: aplikasi dijalankan lagi setelah keluar');
        isRestartWanted = true;
        application.noteWindowWanted();
      } else {
        showSoon(application);
      }
    },
    attach(running: RunningApplication) {
      application = running;
      if (isShowPending && !running.isQuitting()) showSoon(running);
      isShowPending = false;
    },
    /** Ask at the end of a quit. */
    isRestartWanted: () => isRestartWanted || isShowDeferred,
    /** The update was not installed after all. */
    quitWithdrawn() {
      if (!isShowDeferred || !application || application.isQuitting()) return;
      isShowDeferred = false;
      log.info('pemasangan pembaruan batal: jendela yang diminta instans kedua ditampilkan');
      application.show();
    },
  });
}
