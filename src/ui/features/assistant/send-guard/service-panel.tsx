// The send guard in the settings of one service, below what the assistant may do there.
import type { ServiceInstance } from '../../../../shared/services/service';
import { Button } from '../../../kit/controls/button';
import { SettingsSubsectionHead } from '../../../kit/settings-widgets/settings-section';
import { openSettingsAt } from '../../../logic/settings-focus/settings-focus';
import { useSendGuardStatus } from '../../../state/live-resources/send-guard-status';
import { findInstance, useSendGuardTranslator } from './guard-status';
import { SendGuardServiceSection } from './settings/service-section';

export function SendGuardServicePanel({ service }: { service: Pick<ServiceInstance, 'id'> }) {
  const { t } = useSendGuardTranslator();
  const status = useSendGuardStatus();
  const instance = findInstance(status, service.id);
  if (!status || !instance) return null;
  return (
    <section>
      <SettingsSubsectionHead
        title={t('page.title')}
        description={t(instance.serviceType === 'whatsapp' ? 'page.description' : 'page.accountDescription')}
        action={
          <Button size="sm" variant="ghost" onClick={() => openSettingsAt('sendGuard')}>
            {t('banner.open')}
          </Button>
        }
      />
      <SendGuardServiceSection instance={instance} policy={status.policy} />
    </section>
  );
}
