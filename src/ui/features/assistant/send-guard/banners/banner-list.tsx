// What waits for the user's approval, and every reason why automated sending stands still.
import { CirclePause, ShieldAlert, ShieldOff } from 'lucide-react';
import type { SendGuardInstanceStatus, SendGuardStatus } from '../../../../../shared/assistant/send-guard-status';
import { Button } from '../../../../kit/controls/button';
import { InlineBanner } from '../../../../kit/controls/inline-banner';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { useNow } from '../../../../texts/clocks';
import { formatUntil } from '../../../../texts/time-format';
import { isAhead, useNames, useSendGuardTranslator } from '../guard-status';
import { ResumeButton } from '../resume-button';
import { ApprovalStrip } from './approval-card';
import { BannerText } from './banner-text';
import { LegacyGuardBanner } from './legacy-banner';

export function BannerList({
  status: { instances, pendingApprovals, ledgerLockedUntil },
}: {
  status: SendGuardStatus;
}) {
  const { t, lang } = useSendGuardTranslator();
  const now = useNow();
  const killed = instances.filter(({ kill }) => kill !== null);
  const firstOfEachType = killed.filter(
    (one) => killed.find(({ serviceType }) => serviceType === one.serviceType) === one,
  );

  return (
    <>
      {pendingApprovals.length > 0 && <ApprovalStrip approvals={pendingApprovals} />}
      {instances
        .filter(({ pausedUntil }) => isAhead(pausedUntil, now))
        .map((instance) => (
          <SendGuardPausedBanner key={instance.instanceId} instance={instance} now={now} />
        ))}
      {firstOfEachType.map((instance) => (
        <AutomationDisabledBanner key={instance.serviceType} instance={instance} />
      ))}
      <LegacyGuardBanner instances={instances} />
      {isAhead(ledgerLockedUntil, now) && (
        <InlineBanner testId="sendguard-ledger-banner" tone="warning" icon={<ShieldAlert aria-hidden />}>
          {t('policy.ledgerLocked', { time: formatUntil(ledgerLockedUntil, now, lang) })}
        </InlineBanner>
      )}
    </>
  );
}

function SendGuardPausedBanner({ instance, now }: { instance: SendGuardInstanceStatus; now: number }) {
  const { t, lang } = useSendGuardTranslator();
  const name = useNames().ofService(instance);
  return (
    <InlineBanner
      testId="sendguard-paused-banner"
      tone="warning"
      icon={<CirclePause aria-hidden />}
      actions={<ResumeButton id={instance.instanceId} name={name} size="xs" />}
    >
      <BannerText
        title={t('banner.pausedTitle', { name, time: formatUntil(instance.pausedUntil, now, lang) })}
        body={t(instance.pauseReason === 'restricted' ? 'banner.pausedRestricted' : 'banner.pausedUser')}
      />
    </InlineBanner>
  );
}

function AutomationDisabledBanner({ instance: { serviceType, kill } }: { instance: SendGuardInstanceStatus }) {
  const { t } = useSendGuardTranslator();
  const service = useNames().ofType(serviceType);
  return (
    <InlineBanner
      testId="sendguard-kill-banner"
      tone="danger"
      icon={<ShieldOff aria-hidden />}
      actions={
        <Button size="xs" onClick={() => openSettingsAt('sendGuard')}>
          {t('banner.open')}
        </Button>
      }
    >
      <BannerText title={t('instance.kill', { service, reason: t(`killReasons.${kill?.reason ?? 'other'}`) })} />
    </InlineBanner>
  );
}
