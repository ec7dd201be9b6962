// What the application itself tells its makers.
import { useState } from 'react';
import type { DiagnosticsStatus } from '../../../shared/app/diagnostics-status';
import { PRIVACY_POLICY_URLS } from '../../../shared/base/identifiers';
import { Button } from '../../kit/controls/button';
import type { PrivacyTab } from '../../kit/settings-pages/section-screen';
import { SwitchSetting } from '../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../kit/settings-widgets/settings-section';
import { reportFailure } from '../../logic/actions/attempt';
import { openInBrowser } from '../../logic/actions/core-requests';
import { updateSettings } from '../../logic/actions/settings';
import { toast } from '../../logic/toasts/toast-queue';
import { getBridge } from '../../state/bridge/bridge';
import { diagnosticsResource } from '../../state/live-resources/diagnostics-status';
import { useAppStore } from '../../state/store/app-store';
import { useNow } from '../../texts/clocks';
import { formatRelative } from '../../texts/time-format';
import { getTranslator, useTranslator } from '../../texts/ui-translator';

async function setTelemetryEnabled(isOn: boolean) {
  try {
    diagnosticsResource.set(await getBridge().invoke('diagnostics:setEnabled', isOn));
  } catch (error) {
    reportFailure('diagnostics.telemetry.failed', error);
    return;
  }
  toast.success(getTranslator().t('diagnostics.telemetry.saved'), { id: 'telemetry' });
  // Whoever has decided needs no notice about it any more.
  if (!useAppStore.getState().settings.diagnostics?.telemetryNoticeSeen) {
    await updateSettings({ diagnostics: { telemetryNoticeSeen: true } });
  }
}

function useReportState(status: DiagnosticsStatus | null): string {
  const { t, tp, lang } = useTranslator();
  const now = useNow(60_000);
  if (status?.available === false) return t('diagnostics.telemetry.unavailable');
  if (!status) return '';
  const { enabled, queued, lastUploadAt } = status;
  if (!enabled) return t('diagnostics.telemetry.off');
  const sent =
    lastUploadAt === null
      ? t('diagnostics.telemetry.never')
      : t('diagnostics.telemetry.lastUpload', { time: formatRelative(lastUploadAt, now, lang, t('time.justNow')) });
  return queued > 0 ? `${tp('diagnostics.telemetry.queued', queued)} · ${sent}` : sent;
}

function TelemetrySection() {
  const { t, lang } = useTranslator();
  const status = diagnosticsResource.use(({ data }) => data);
  // A status that could not be read must not keep anybody from switching the reports off.
  const isUnread = diagnosticsResource.use(({ status: reading }) => reading === 'error');
  const isWanted = useAppStore(({ settings }) => settings.diagnostics?.telemetry !== false);
  const state = useReportState(status);
  const [isSaving, setIsSaving] = useState(false);
  return (
    <SettingsSection title={t('diagnostics.telemetry.title')}>
      <SwitchSetting
        anchor="privacy.telemetry"
        label={t('diagnostics.telemetry.label')}
        description={t('diagnostics.telemetry.body')}
        info={t('diagnostics.telemetry.info')}
        checked={isUnread ? isWanted : status?.available === true && status.enabled}
        disabled={!(isUnread || status?.available) || isSaving}
        onChange={async (isOn) => {
          setIsSaving(true);
          await setTelemetryEnabled(isOn);
          setIsSaving(false);
        }}
      >
        <div className="flex items-center gap-3">
          <p className="flex-1 text-caption text-subtle">{state}</p>
          <Button variant="link" size="sm" onClick={() => void openInBrowser(PRIVACY_POLICY_URLS[lang])}>
            {t('diagnostics.telemetry.policy')}
          </Button>
        </div>
      </SwitchSetting>
    </SettingsSection>
  );
}

export const reportsTab: PrivacyTab = {
  label: 'privacy.tabs.privacy',
  Panel: TelemetrySection,
  search: [
    {
      id: 'privacy.telemetry',
      title: 'diagnostics.telemetry.label',
      description: 'diagnostics.telemetry.body',
      info: ['diagnostics.telemetry.info'],
      keywords: ['telemetri', 'telemetry', 'laporan', 'reports', 'crash', 'statistik', 'statistics', 'diagnostik'],
    },
  ],
};
