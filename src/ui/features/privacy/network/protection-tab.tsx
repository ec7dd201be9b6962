// What leaves this computer besides the pages' own requests: the address in calls, and the technical reports.
import { SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../logic/actions/settings';
import type { PrivacyTab } from '../../../screens/settings/privacy/privacy-tab';
import { reportsTab } from '../../../screens/settings/privacy/reports-tab';
import { SettingsStack } from '../../../screens/settings/settings-page';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

function PrivacyProtectionTab() {
  const { t } = useTranslator();
  const isOn = useAppStore(({ settings }) => settings.privacy.webrtcProtection);
  return (
    <SettingsStack>
      <SettingsSection title={t('privacy.webrtc.title')}>
        <SwitchSetting
          anchor="privacy.webrtc"
          label={t('privacy.webrtc.toggle')}
          description={t('privacy.webrtc.body')}
          info={t('privacy.webrtc.info')}
          checked={isOn}
          onChange={(webrtcProtection) => void updateSettings({ privacy: { webrtcProtection } })}
        />
      </SettingsSection>
      <reportsTab.Panel />
    </SettingsStack>
  );
}

export const protectionTab: PrivacyTab = {
  label: reportsTab.label,
  Panel: PrivacyProtectionTab,
  search: [
    {
      id: 'privacy.webrtc',
      title: 'privacy.webrtc.toggle',
      description: 'privacy.webrtc.body',
      info: ['privacy.webrtc.info'],
      keywords: ['webrtc', 'ip', 'bocor', 'leak'],
    },
    ...reportsTab.search,
  ],
};
