// Ad and tracker blocking for all services that follow the general setting.

import type { PrivacyTab } from '../../../kit/settings-pages/section-screen';
import { SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../logic/actions/settings';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { BlockingStatsPanel } from './blocking-stats-panel';

/**
 * Neither switch keeps a value of its own: each shows what the store holds and sends a patch that
 * names just its own field, so switching ads leaves the tracker setting out of the update.
 */
export function BlockingSettings() {
  const { t } = useTranslator();
  // Hands back the settings object of the store itself, so a change elsewhere in the store that
  // keeps this object does not draw the tab again.
  const privacy = useAppStore(({ settings }) => settings.privacy);
  return (
    <SettingsStack>
      <SettingsSection>
        <SwitchSetting
          anchor="privacy.adblock"
          label={t('privacy.adblock.enabled')}
          description={t('privacy.adblock.enabledBody')}
          info={t('privacy.adblock.enabledInfo')}
          checked={privacy.adblock}
          onChange={(adblock) => void updateSettings({ privacy: { adblock } })}
        />
        {/* Never disabled: a service may have blocking on by itself. */}
        <SwitchSetting
          anchor="privacy.trackers"
          label={t('privacy.adblock.trackers')}
          description={t('privacy.adblock.trackersBody')}
          info={t('privacy.adblock.trackersInfo')}
          checked={privacy.blockTrackers}
          onChange={(blockTrackers) => void updateSettings({ privacy: { blockTrackers } })}
        />
      </SettingsSection>
      <BlockingStatsPanel />
    </SettingsStack>
  );
}

/**
 * Each search id equals the anchor of a switch in the panel, so change the two together. Titles,
 * descriptions and infos are text keys, while the keywords are literal words in Indonesian and
 * English: "iklan" and "ads" both belong to the first entry. That entry also lists a safety text
 * that neither switch shows.
 */
export const blockingTab: PrivacyTab = {
  label: 'privacy.tabs.adblock',
  Panel: BlockingSettings,
  search: [
    {
      id: 'privacy.adblock',
      title: 'privacy.adblock.enabled',
      description: 'privacy.adblock.enabledBody',
      info: ['privacy.adblock.enabledInfo', 'privacy.adblock.safety'],
      keywords: ['adblock', 'iklan', 'ads', 'pemblokir', 'blocker', 'filter', 'easylist'],
    },
    {
      id: 'privacy.trackers',
      title: 'privacy.adblock.trackers',
      description: 'privacy.adblock.trackersBody',
      info: ['privacy.adblock.trackersInfo'],
      keywords: ['pelacak', 'trackers', 'tracking', 'analitik', 'analytics', 'easyprivacy'],
    },
  ],
};
