// Remembers that the privacy screen may be left only with the secret, so that quitting is no way around it.
import type { Logger } from '../../base/logging/log';
import { type LockFile, toStoredTime } from './lock-file';

export type PrivacyHoldDeps = { file: Pick<LockFile, 'get' | 'hasSecret' | 'change'>; now: () => number; log: Logger };

export function createPrivacyHold({ file, now, log }: PrivacyHoldDeps) {
  const privacyHold = () => (file.hasSecret() ? file.get().privacyHoldAt : null);

  return Object.freeze({
    privacyHold,
    setPrivacyHold(isOn: boolean) {
      if (!file.hasSecret() || isOn === (privacyHold() !== null)) return;
      file.change({ privacyHoldAt: isOn ? toStoredTime(now()) : null });
      log.info(isOn ? 'Layar Privasi ditahan sampai keluar ber-PIN' : 'penahan Layar Privasi dilepas');
    },
  });
}
