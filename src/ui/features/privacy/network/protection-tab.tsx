// What leaves this computer besides the pages' own requests: the address in calls, and the technical reports.

import type { PrivacyTab } from '../../../kit/settings-pages/section-screen';
import { SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../logic/actions/settings';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { reportsTab } from '../reports-tab';

/**
 * The panel holds no copy of the setting: the switch shows what the store says, and a change goes
 * out through updateSettings with only the one privacy field in it. The panel of reportsTab is
 * drawn below as part of the same tab.
 */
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

/**
 * The label comes from reportsTab, and its search entries are spread in because its panel is shown
 * inside this one. The texts are translation keys, the same that the switch uses, and the id
 * matches the switch's anchor, so change them together.
 */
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
