// Offers a restart when the application keeps running into errors. It never restarts by itself.
import type { Dialogs } from '../../../host/api';
import { TELEMETRY_LIMITS } from '../../../shared/app/telemetry-contract';
import { errName } from '../../../shared/base/error-name';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import { type DialogGate, showGatedDialog } from '../../services/permissions/gated-dialog';
import { diagnosticsText } from './diagnostics-texts';

const { exceptionBurstCount, exceptionBurstWindowMs } = TELEMETRY_LIMITS;

export type RestartOfferDeps = {
  dialogs: Pick<Dialogs, 'messageBox'>;
  /** While it is closed, nothing on the screen may name the application. */
  dialogGate: DialogGate;
  /**
   * Called when the first button is chosen, and in no other case.
   */
  restart: () => void;
  lang: () => Lang;
  timers: Pick<Timers, 'monotonicMs'>;
  log: Pick<Logger, 'warn'>;
};

/**
 * The state lives in this closure, so each call makes an independent counter with its own pause
 * between offers.
 */
export function createRestartOffer({ dialogs, dialogGate, restart, lang, timers, log }: RestartOfferDeps) {
  // Monotonic times of the errors still inside the window, the oldest first.
  let recent: readonly number[] = [];
  // Minus infinity lies outside the window at whatever time, so the first burst can lead to an
  // offer.
  let lastOfferAt = Number.NEGATIVE_INFINITY;
  let isOpen = false;

  async function offer() {
    // Both values are set before the first await, so an error noted while the dialog is pending
    // cannot open a second one.
    isOpen = true;
    lastOfferAt = timers.monotonicMs();
    try {
      const text = (key: Parameters<typeof diagnosticsText>[1]) => diagnosticsText(lang(), key);
      const answer = await showGatedDialog(dialogGate, '', (signal) =>
        dialogs.messageBox({
          type: 'warning',
          title: text('restartTitle'),
          message: text('restartMessage'),
          detail: text('restartDetail'),
          buttons: [text('restartNow'), text('restartLater')],
          defaultButton: 0,
          cancelButton: 1,
          plainButtons: true,
          signal,
        }),
      );
      if (answer?.button === 0) restart();
    } catch (err) {
      // A throwing `restart` lands here too. Nothing escapes, which lets `noteError` drop the
      // promise.
      log.warn('dialog galat berulang gagal', { name: errName(err) });
    } finally {
      isOpen = false;
    }
  }

  return Object.freeze({
    noteError(): void {
      const now = timers.monotonicMs();
      const isRecent = (at: number) => now - at < exceptionBurstWindowMs;
      recent = [...recent.filter(isRecent), now];
      if (recent.length < exceptionBurstCount) return;
      // The count starts anew even if no offer follows, because a dialog is open or the last one
      // began less than a window ago. Another full burst is then needed.
      recent = [];
      if (!isOpen && !isRecent(lastOfferAt)) void offer();
    },
  });
}
