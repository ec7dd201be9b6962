// Stands in the place of a locked service, and of its settings.
import { BellOff } from 'lucide-react';
import { useEffect } from 'react';
import type { ServiceInstance } from '../../../../shared/services/service';
import { InfoTip } from '../../../kit/controls/info-tip';
import { ServiceIcon } from '../../../kit/icons/service-icon';
import { useAppStore } from '../../../state/store/app-store';
import { isServiceLocked } from '../../../state/store/selectors';
import { useTranslator } from '../../../texts/ui-translator';
import { biometricOption, episodeOf } from './biometric-option';
import { FooterLine, WithLockCircle } from './lock-marks';
import { unlockService } from './lock-requests';
import { serviceUnlockResultOf } from './pad/answer-mappers';
import { biometricEpisodes } from './pad/biometric-episodes';
import { UnlockSurface } from './pad/unlock-surface';

export type ServiceLockScreenProps = { service: ServiceInstance; layer?: 'panel' | 'dialog' };

export function ServiceLockScreen({
  service: { id, type, name, iconDataUrl },
  layer = 'panel',
}: ServiceLockScreenProps) {
  const { t } = useTranslator();
  const status = useAppStore((state) => state.lock);
  const { serviceRelock, serviceNotifications } = useAppStore((state) => state.settings.lock);
  const method = status.method ?? 'pin';
  const relockText = t(serviceRelock === 'on_leave' ? 'lock.service.relockOnLeave' : 'lock.service.relockWithApp');

  // Who leaves and comes back has still declined the prompt.
  useEffect(
    () => () => {
      if (!isServiceLocked(useAppStore.getState(), id)) biometricEpisodes.forget(episodeOf({ kind: 'service', id }));
    },
    [id],
  );

  return (
    <UnlockSurface
      key={`${id} ${layer}`}
      layer={layer}
      frame={layer === 'dialog' ? 'inline' : 'fill'}
      method={method}
      forgot
      head={(size) => (
        <WithLockCircle size={size}>
          <ServiceIcon type={type} name={name} icon={iconDataUrl} size={size} />
        </WithLockCircle>
      )}
      title={t('lock.service.lockedTitle', { name })}
      subtitle={method === 'pin' ? t('lock.service.lockedBodyApp', { name }) : t('lock.service.lockedBodyPassword')}
      note={method === 'pin' ? t('lock.service.samePin') : null}
      onSubmit={async (secret) => serviceUnlockResultOf(await unlockService(id, secret), t)}
      biometric={biometricOption(status, { kind: 'service', id }, layer === 'dialog' ? 'never' : 'service')}
      footer={
        <FooterLine Icon={BellOff}>
          {t(serviceNotifications === 'muted' ? 'lock.footer.notifyMuted' : 'lock.footer.notifyHidden', { name })}
          <InfoTip content={relockText} label={relockText} />
        </FooterLine>
      }
    />
  );
}
