// How much a service has sent automatically, against its limits.
import type { SendGuardInstanceStatus } from '../../../../../shared/assistant/send-guard-status';
import { ProgressBar } from '../../../../kit/controls/progress-bar';
import { SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { openServiceSettings } from '../../../../logic/dialogs/dialog-store';
import { useSendGuardTranslator } from '../guard-status';

const meterTone = (share: number) => (share >= 0.9 ? 'danger' : share >= 0.7 ? 'warning' : 'accent');

export function SendUsageRow({
  instance: { instanceId, family, usage, limits },
}: {
  instance: SendGuardInstanceStatus;
}) {
  const { t } = useSendGuardTranslator();
  const isWhatsApp = family === 'whatsapp';
  const used = (isWhatsApp ? usage.total.day : usage.ai.hour) ?? 0;
  const limit = limits.total.day;
  const facts = [
    isWhatsApp && t('instance.usageAi', { used: usage.ai.day ?? 0, limit: limits.ai.day ?? '∞' }),
    t('instance.perMinute', { limit: limits.ai.minute ?? '∞' }),
    limits.ai.hour !== null && t('instance.perHour', { limit: limits.ai.hour }),
  ];

  return (
    <SettingRow
      variant="stacked"
      label={t('instance.usage')}
      info={t('instance.usageInfo')}
      description={
        <>
          {facts.filter(Boolean).join(' · ')}
          {!isWhatsApp && (
            <button
              type="button"
              className="block text-left text-accent-text hover:underline"
              onClick={() => openServiceSettings(instanceId, 'ai')}
            >
              {t('instance.otherLimits')}
            </button>
          )}
        </>
      }
      control={() => (
        <div className="flex flex-col items-end gap-1.5 text-body-sm tabular-nums">
          {limit === null ? t('instance.usageCount', { used }) : t('instance.usageTotal', { used, limit })}
          {limit !== null && (
            <ProgressBar
              className="w-36"
              label={t('instance.usage')}
              value={used / limit}
              tone={meterTone(used / limit)}
            />
          )}
        </div>
      )}
    />
  );
}
