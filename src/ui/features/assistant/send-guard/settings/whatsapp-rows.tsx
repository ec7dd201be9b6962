// The settings that only a WhatsApp service has: consent, mode, new contacts, and the pause.
import { CirclePause, TriangleAlert } from 'lucide-react';
import type { WhatsAppPolicy } from '../../../../../shared/assistant/automation-policy';
import type { GuardOptions, SendGuardInstanceStatus } from '../../../../../shared/assistant/send-guard-status';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { SegmentedControl } from '../../../../kit/controls/segmented-control';
import { Spinner } from '../../../../kit/controls/spinner';
import { Switch } from '../../../../kit/controls/switch';
import { useRunning } from '../../../../kit/controls/use-running';
import { SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useNow } from '../../../../texts/clocks';
import { formatUntil } from '../../../../texts/time-format';
import { type ConsentRequest, queueConsent } from '../consent/consent-queue';
import { pauseSendGuard, setSendGuardOptions } from '../guard-actions';
import { isAhead, useNames, useSendGuardTranslator } from '../guard-status';
import { ResumeButton } from '../resume-button';

type RowProps = { instance: SendGuardInstanceStatus; policy: WhatsAppPolicy };

/** The control stays enabled while its change is saved, or it would lose the keyboard; it ignores further changes. */
function useOptionChange(neededConsent: ConsentRequest) {
  const { t } = useSendGuardTranslator();
  const [running, run] = useRunning<'change'>();
  return async (options: GuardOptions) => {
    if (running) return;
    const result = await run('change', () => setSendGuardOptions(neededConsent.instanceId, options));
    if (result.ok) return;
    if (result.reason === 'consent_required') queueConsent(neededConsent);
    else toast.error(t('instance.actionFailed'));
  };
}

export function SendRiskConsentRow({ instanceId }: { instanceId: string }) {
  const { t } = useSendGuardTranslator();
  return (
    <SettingRow
      label={
        <span className="flex items-center gap-1.5">
          <TriangleAlert aria-hidden className="size-4 text-warning" />
          {t('consent.sendRisk.title')}
        </span>
      }
      description={t('instance.consentMissingBody')}
      control={() => (
        <Button size="sm" variant="primary" onClick={() => queueConsent({ instanceId, kind: 'wa_send_risk' })}>
          {t('instance.review')}
        </Button>
      )}
    />
  );
}

export function SendModeRow({ instance: { instanceId, consent, approve }, policy }: RowProps) {
  const { t } = useSendGuardTranslator();
  const change = useOptionChange({ instanceId, kind: 'wa_send_risk' });
  const hours = policy.reply_window_h;
  const mode = approve ? 'approve' : 'auto';
  const labels = { auto: t('instance.modeAuto'), approve: t('instance.modeApprove') };
  const hint = approve ? t('instance.modeApproveHint') : t('instance.modeAutoHint', { hours });
  return (
    <SettingRow
      variant="stacked"
      label={t('instance.modeLabel')}
      info={t('instance.modeInfo', { hours })}
      description={consent.sendRisk ? hint : t('instance.modeNeedsConsent')}
      control={() =>
        consent.sendRisk ? (
          <SegmentedControl
            size="sm"
            label={t('instance.modeLabel')}
            value={mode}
            options={(['auto', 'approve'] as const).map((value) => ({ value, label: labels[value] }))}
            onChange={(next) => void change({ approve: next === 'approve' })}
          />
        ) : (
          <span className="text-body-sm text-muted">{labels[mode]}</span>
        )
      }
    />
  );
}

export function NewContactsRow({ instance: { instanceId, consent, newContacts }, policy }: RowProps) {
  const { t } = useSendGuardTranslator();
  const request: ConsentRequest = { instanceId, kind: 'wa_new_contacts', thenEnableNewContacts: true };
  const change = useOptionChange(request);
  const n = policy.new_contacts_per_day;
  const hint = consent.sendRisk ? t('instance.newContactsBody', { n }) : t('instance.newContactsNeedsConsent');
  return (
    <SettingRow
      label={t('instance.newContacts')}
      info={t('instance.newContactsInfo')}
      description={n === 0 ? t('instance.newContactsOff') : hint}
      disabled={n === 0}
      control={({ labelId, descriptionId }) => (
        <Switch
          checked={newContacts}
          disabled={n === 0 || (!consent.sendRisk && !newContacts)}
          onCheckedChange={(isOn) =>
            isOn && !consent.newContacts ? queueConsent(request) : void change({ newContacts: isOn })
          }
          aria-labelledby={labelId}
          aria-describedby={descriptionId}
        />
      )}
    />
  );
}

export function SendPauseRow({ instance }: { instance: SendGuardInstanceStatus }) {
  const { instanceId, pausedUntil, pauseReason } = instance;
  const { t, lang } = useSendGuardTranslator();
  const name = useNames().ofService(instance);
  const now = useNow();
  const [running, run] = useRunning<'pause'>();
  const isPaused = isAhead(pausedUntil, now);
  const reasonKey = pauseReason === 'restricted' ? 'instance.pausedRestricted' : 'instance.pausedUser';

  async function pause() {
    if (await pauseSendGuard(instanceId)) toast.info(t('instance.paused', { name }));
    else toast.error(t('instance.actionFailed'));
  }

  return (
    <SettingRow
      label={
        <span className="flex items-center gap-1.5">
          <CirclePause aria-hidden className={cn('size-4 shrink-0', isPaused ? 'text-warning' : 'text-muted')} />
          {isPaused ? t('instance.paused', { name }) : t('instance.pauseLabel')}
        </span>
      }
      description={isPaused ? t(reasonKey, { time: formatUntil(pausedUntil, now, lang) }) : t('instance.pauseHint')}
      control={() =>
        isPaused ? (
          <ResumeButton id={instanceId} name={name} size="sm" />
        ) : (
          <Button size="sm" variant="ghost" disabled={running !== null} onClick={() => void run('pause', pause)}>
            {running && <Spinner />}
            {t('instance.pause')}
          </Button>
        )
      }
    />
  );
}
