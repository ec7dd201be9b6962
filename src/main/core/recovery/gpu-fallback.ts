// Switches hardware acceleration off for the next start when the graphics process keeps crashing, and offers that start.
import type { Dialogs } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { type TextKey, t } from '../../base/texts/texts';
import type { MainWindowController } from '../../desktop/window/main-window';
import { type DialogGate, showGatedDialog } from '../../services/permissions/gated-dialog';
import { recordGpuCrash } from './gpu-crashes';

export type GpuFallbackDeps = {
  mainWindow: Pick<MainWindowController, 'window' | 'gpuCrashHistory' | 'setGpuCrashHistory' | 'flush'>;
  settings: Pick<SettingsService, 'get' | 'update' | 'flush'>;
  dialogs: Pick<Dialogs, 'messageBox'>;
  /** While it is active, nothing on the screen may name the application. */
  isPrivacyActive: () => boolean;
  onHidingChange: DialogGate['onChange'];
  isQuitting: () => boolean;
  restart: () => void;
  lang: () => Lang;
  log: Logger;
  /** The time of day. */
  now?: () => number;
};

export type GpuFallback = ReturnType<typeof createGpuFallback>;

export function createGpuFallback(deps: GpuFallbackDeps) {
  const { mainWindow, settings, dialogs, isPrivacyActive, onHidingChange, isQuitting, restart, lang, log } = deps;
  const { now = Date.now } = deps;
  let isSwitchingOff = false;
  let isAsking = false;

  function switchOff(): boolean {
    isSwitchingOff = true;
    try {
      settings.update({ hardwareAcceleration: false });
      return true;
    } catch (err) {
      log.error('akselerasi grafis gagal dimatikan setelah crash GPU berulang', { err });
      return false;
    } finally {
      isSwitchingOff = false;
    }
  }

  async function offerGpuRestart() {
    if (isAsking || isQuitting()) return;
    isAsking = true;
    try {
      const text = (key: TextKey) => t(lang(), key);
      const window = mainWindow.window();
      // The box is about the application as a whole, so only the privacy screen hides it.
      const gate: DialogGate = { closed: isPrivacyActive, onChange: onHidingChange };
      const answer = await showGatedDialog(gate, '', (signal) =>
        dialogs.messageBox(
          {
            type: 'warning',
            title: text('gpu.fallbackTitle'),
            message: text('gpu.fallbackTitle'),
            detail: text('gpu.fallbackBody'),
            buttons: [text('gpu.restartNow'), text('gpu.later')],
            defaultButton: 0,
            cancelButton: 1,
            plainButtons: true,
            signal,
          },
          window?.isVisible ? window : undefined,
        ),
      );
      if (!answer) log.info('tawaran mulai ulang cadangan GPU tidak ditampilkan: Layar Privasi aktif');
      if (answer?.button === 0 && !isQuitting()) restart();
    } catch (err) {
      log.warn('dialog cadangan GPU gagal', { err });
    } finally {
      isAsking = false;
    }
  }

  return Object.freeze({
    /** The setting changes because of the crashes; the user is told in another way. */
    isSwitchingOff: () => isSwitchingOff,

    noteCrash(): void {
      if (isQuitting() || !mainWindow.window() || !settings.get().hardwareAcceleration) return;
      const { history, isTooMuch } = recordGpuCrash(mainWindow.gpuCrashHistory(), now());
      log.warn('proses GPU berhenti (dihitung untuk cadangan otomatis)', { count: history.length });
      const isOff = isTooMuch && switchOff();
      mainWindow.setGpuCrashHistory(isOff ? [] : history);
      settings.flush(); // the next crash may take everything with it
      mainWindow.flush();
      if (!isOff) return;
      log.error('proses GPU crash berulang: akselerasi grafis dimatikan (berlaku setelah mulai ulang)');
      void offerGpuRestart();
    },
  });
}
