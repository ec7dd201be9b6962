// The settings page "Automated sending": the policy in force, and a card for each service that can send.
import { ShieldCheck } from 'lucide-react';
import type { SendGuardStatus } from '../../../../../shared/assistant/send-guard-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { Spinner } from '../../../../kit/controls/spinner';
import { ServiceIcon } from '../../../../kit/icons/service-icon';
import { SettingsPageHeader, SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { EmptyState } from '../../../../kit/settings-widgets/empty-state';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { sendGuardResource, useSendGuardStatus } from '../../../../state/live-resources/send-guard-status';
import { useAppStore } from '../../../../state/store/app-store';
import { useNow } from '../../../../texts/clocks';
import { formatUntil } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { findInstance, isAhead, useNames, useSendGuardTranslator } from '../guard-status';
import { SendGuardServiceSection } from './service-section';

export function SendGuardSettingsPage() {
  const status = useSendGuardStatus();
  return (
    <SettingsPageHeader section="sendGuard" description="sendguard.page.description">
      {status?.available ? <SendGuardPolicySummary status={status} /> : <MissingStatus />}
    </SettingsPageHeader>
  );
}

function MissingStatus() {
  const { t } = useTranslator();
  const loading = sendGuardResource.use(({ status }) => status);
  if (loading === 'ready') return <Callout tone="neutral">{t('sendguard.unavailable')}</Callout>;
  if (loading === 'error') {
    const retry = (
      <Button size="sm" onClick={() => void sendGuardResource.refresh()}>
        {t('common.retry')}
      </Button>
    );
    return <Callout tone="danger" live title={t('sendguard.loadFailed')} action={retry} />;
  }
  return (
    <p role="status" className="flex items-center gap-2 text-body-sm text-muted">
      <Spinner />
      {t('common.loading')}
    </p>
  );
}

function SendGuardPolicySummary({ status }: { status: SendGuardStatus }) {
  const { t, lang } = useSendGuardTranslator();
  const services = useAppStore((state) => state.services);
  const names = useNames();
  const now = useNow();
  const { policySource, policyVersion, ledgerLockedUntil, policy } = status;

  const sections = services.flatMap(({ id, type, name, iconDataUrl }) => {
    const instance = findInstance(status, id);
    if (!instance) return [];
    const heading = (
      <>
        <ServiceIcon type={type} name={name} icon={iconDataUrl ?? null} size={30} />
        <div className="min-w-0 flex-1">
          <h3 className="truncate font-semibold text-body-sm">{name}</h3>
          <p className="text-caption text-muted">{names.ofType(type)}</p>
        </div>
      </>
    );
    return <SendGuardServiceSection key={id} instance={instance} policy={policy} heading={heading} />;
  });

  return (
    <SettingsStack>
      <p className="-mb-2 flex items-center gap-1.5 text-body-sm text-muted">
        <ShieldCheck aria-hidden className="size-4 shrink-0 text-success" />
        {t(`policy.${policySource}`, { version: policyVersion ?? 0 })}
      </p>
      {isAhead(ledgerLockedUntil, now) && (
        <Callout
          tone="warning"
          title={t('policy.ledgerLockedTitle', { time: formatUntil(ledgerLockedUntil, now, lang) })}
        >
          {t('policy.ledgerLockedBody')}{' '}
          <InfoTip
            label={t('policy.ledgerLockedBody')}
            content={t('policy.ledgerLockedInfo')}
            className="align-middle"
          />
        </Callout>
      )}
      {sections}
      {sections.length === 0 && (
        <SettingsSection>
          <EmptyState icon={<ShieldCheck aria-hidden />} title={t('empty.title')} body={t('empty.body')} />
        </SettingsSection>
      )}
    </SettingsStack>
  );
}
