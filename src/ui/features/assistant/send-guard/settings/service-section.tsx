// The send guard's card of one service.
import type { ReactNode } from 'react';
import type { WhatsAppPolicy } from '../../../../../shared/assistant/automation-policy';
import type { SendGuardInstanceStatus } from '../../../../../shared/assistant/send-guard-status';
import { Callout } from '../../../../kit/controls/callout';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { useNames, useSendGuardTranslator } from '../guard-status';
import { SendUsageRow } from './usage-row';
import { NewContactsRow, SendModeRow, SendPauseRow, SendRiskConsentRow } from './whatsapp-rows';

export type ServiceSectionProps = {
  instance: SendGuardInstanceStatus;
  policy: WhatsAppPolicy;
  /** Before the badges. */
  heading?: ReactNode;
};

export function SendGuardServiceSection({ instance, policy, heading }: ServiceSectionProps) {
  const { t } = useSendGuardTranslator();
  const { instanceId, serviceType, family, consent, maturity, kill } = instance;
  const typeName = useNames().ofType(serviceType);
  const isWhatsApp = family === 'whatsapp';

  return (
    <div data-testid={`sendguard-${instanceId}`} className="flex flex-col gap-2.5">
      <div className="flex items-center gap-2.5">
        {heading}
        {maturity === 'beta' && (
          <Tooltip content={t('instance.betaHint')}>
            <span className="flex">
              <StatusBadge tone="info">{t('instance.beta')}</StatusBadge>
              <span className="sr-only">{t('instance.betaHint')}</span>
            </span>
          </Tooltip>
        )}
        {isWhatsApp && (
          <StatusBadge tone={consent.sendRisk ? 'success' : 'warning'}>
            {t(consent.sendRisk ? 'instance.consentOk' : 'instance.consentMissing')}
          </StatusBadge>
        )}
      </div>
      {kill && (
        <Callout tone="danger" title={t('banner.killTitle', { service: typeName })}>
          {t('instance.killReason', { reason: t(`killReasons.${kill.reason}`) })}
        </Callout>
      )}
      <SettingsSection>
        {isWhatsApp && !consent.sendRisk && <SendRiskConsentRow instanceId={instanceId} />}
        {isWhatsApp && <SendModeRow instance={instance} policy={policy} />}
        {isWhatsApp && <NewContactsRow instance={instance} policy={policy} />}
        <SendUsageRow instance={instance} />
        {isWhatsApp && <SendPauseRow instance={instance} />}
      </SettingsSection>
    </div>
  );
}
