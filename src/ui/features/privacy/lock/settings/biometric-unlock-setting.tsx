// Whether a face or a finger may open the lock.
import { useEffect, useState } from 'react';
import { resolveLockUx } from '../../../../../shared/privacy/lock-rules';
import type { BiometricAvailability, LockStatus } from '../../../../../shared/privacy/lock-status';
import { SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { updateSettings } from '../../../../logic/actions/settings';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { biometricStatus, setBiometricUnlock } from '../lock-requests';
import { biometricLabel } from '../pad/answer-mappers';
import { BiometricIcon } from '../pad/biometric-button';
import { type ConfirmPurpose, LockConfirmDialog } from './lock-confirm-dialog';

export function BiometricUnlockSetting({ status }: { status: LockStatus }) {
  const { t } = useTranslator();
  const options = useAppStore((state) => state.settings.lock);
  const [fresh, setFresh] = useState<BiometricAvailability | null>(null);
  const [purpose, setPurpose] = useState<ConfirmPurpose | null>(null);
  useEffect(() => void biometricStatus().then(setFresh), []);

  const { available = false, kind = null, reason = null } = fresh ?? status.biometric ?? {};
  const method = biometricLabel(t, kind);
  const isFrozen = !status.configured || status.locked;
  const body = kind === 'touch_id' ? 'lock.settings.biometricBodyMac' : 'lock.settings.biometricBody';

  async function turnOff() {
    if ((await setBiometricUnlock(false, null)).ok) toast.success(t('lock.settings.biometricDisabled', { method }));
  }

  return (
    <>
      <SwitchSetting
        anchor="privacy.biometric"
        label={
          <span className="flex items-center gap-2">
            <BiometricIcon kind={kind} />
            {t('lock.settings.biometricToggle', { method })}
          </span>
        }
        description={t(available ? body : `lock.biometric.reasons.${reason ?? 'unknown'}`, { method })}
        info={t('lock.settings.biometricInfo')}
        checked={options.biometric}
        disabled={isFrozen || (!available && !options.biometric)}
        onChange={(isOn) => (isOn ? setPurpose({ kind: 'biometric' }) : void turnOff())}
      />
      {options.biometric && (
        <SwitchSetting
          anchor="privacy.biometricAuto"
          label={t('lock.settings.biometricAuto', { method })}
          checked={resolveLockUx(options).biometricAutoPrompt}
          disabled={isFrozen}
          onChange={(biometricAutoPrompt) => void updateSettings({ lock: { biometricAutoPrompt } })}
        />
      )}
      <LockConfirmDialog purpose={purpose} status={status} onClose={() => setPurpose(null)} />
    </>
  );
}
