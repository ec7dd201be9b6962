// The settings page of the privacy screen.
import { Play } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { SettingsPageHeader } from '../../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../../kit/settings-pages/settings-sub-tabs';
import { useAppStore } from '../../../../state/store/app-store';
import { enterPrivacyScreen } from '../privacy-screen-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { PrivacyScreenGeneralSettings } from './general-tab';
import { PrivacyScreenWatchlistSettings } from './watchlist-tab';

export function PrivacyScreenSettingsPage() {
  const { t } = usePrivacyScreenTranslator();
  const isOn = useAppStore((state) => state.settings.privacyScreen.enabled);
  const tryNow = (
    <Button size="sm" onClick={() => void enterPrivacyScreen()}>
      <Play aria-hidden />
      {t('settings.tryNow')}
    </Button>
  );
  return (
    <SettingsPageHeader
      section="privacyScreen"
      description="privacyScreen.settings.description"
      action={isOn && tryNow}
    >
      <SettingsSubTabs
        section="privacyScreen"
        panels={{ general: <PrivacyScreenGeneralSettings />, watchlist: <PrivacyScreenWatchlistSettings /> }}
      />
    </SettingsPageHeader>
  );
}
