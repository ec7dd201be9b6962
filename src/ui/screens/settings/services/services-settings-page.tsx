import { SettingsPageHeader } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../kit/settings-pages/settings-sub-tabs';
import { SettingAnchor } from '../../../kit/settings-widgets/setting-row';
import { InstalledServices } from './installed-services';
import { SleepSettings } from './sleep-settings';

export const ServicesSettingsPage = () => (
  <SettingsPageHeader section="services" description="settings.pages.services">
    <SettingsSubTabs
      section="services"
      panels={{
        installed: (
          <SettingAnchor id="services.list">
            <InstalledServices />
          </SettingAnchor>
        ),
        memory: <SleepSettings />,
      }}
    />
  </SettingsPageHeader>
);
