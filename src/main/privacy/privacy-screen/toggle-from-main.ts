// The toggle of the tray and the keyboard, whose caller cannot show a refusal.
import { isCoreError } from '../../../shared/base/core-error';
import type { ToastMessage } from '../../../shared/bridge/ui-messages';
import type { Logger } from '../../base/logging/log';
import type { PrivacyScreen } from './contract';

export function togglePrivacyFromMain(
  screen: Pick<PrivacyScreen, 'toggle'>,
  { notify, log }: { notify: (notice: ToastMessage) => void; log: Pick<Logger, 'warn'> },
) {
  try {
    screen.toggle();
  } catch (err) {
    // It says that it is switched off.
    if (isCoreError(err)) notify({ kind: 'info', message: err.message });
    else log.warn('Layar Privasi gagal dialihkan', { err });
  }
}
