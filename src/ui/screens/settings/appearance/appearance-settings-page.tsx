import type { Settings } from '../../../../shared/app/settings';
import { SegmentedControl } from '../../../kit/controls/segmented-control';
import { SettingsPageHeader, SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../kit/settings-pages/settings-sub-tabs';
import { SettingAnchor, SettingRow, SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../logic/actions/settings';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { AccentPicker } from './accent-picker';
import { ThemePicker } from './theme-picker';

type Appearance = Settings['appearance'];

export const AppearanceSettingsPage = () => (
  <SettingsPageHeader section="appearance" description="settings.pages.appearance">
    <SettingsSubTabs section="appearance" panels={{ theme: <ThemeTab />, layout: <LayoutTab /> }} />
  </SettingsPageHeader>
);

function ThemeTab() {
  const { t } = useTranslator();
  return (
    <SettingsSection>
      <SettingAnchor id="appearance.theme">
        <SettingRow label={t('appearance.colorMode')} description={t('appearance.themeBody')}>
          <ThemePicker />
        </SettingRow>
      </SettingAnchor>
      <SettingAnchor id="appearance.accent">
        <SettingRow label={t('appearance.accent')} description={t('appearance.accentBody')}>
          <AccentPicker />
        </SettingRow>
      </SettingAnchor>
    </SettingsSection>
  );
}

function LayoutTab() {
  const { t } = useTranslator();
  const { density, sidebarLabels, reduceMotion } = useAppStore((state) => state.settings.appearance);
  const isCompact = useAppStore((state) => state.settings.sidebar.compact);
  return (
    <SettingsStack>
      <SettingsSection>
        <SettingAnchor id="appearance.density">
          <SettingRow
            label={t('appearance.density')}
            description={t('appearance.densityBody')}
            control={() => (
              <SegmentedControl<Appearance['density']>
                label={t('appearance.density')}
                value={density}
                onChange={(next) => void updateSettings({ appearance: { density: next } })}
                options={[
                  { value: 'comfortable', label: t('appearance.densityComfortable') },
                  { value: 'compact', label: t('appearance.densityCompact') },
                ]}
              />
            )}
          />
        </SettingAnchor>
      </SettingsSection>
      <SettingsSection title={t('appearance.sidebar')}>
        <SwitchSetting
          anchor="appearance.compactSidebar"
          label={t('settings.general.compactSidebar')}
          description={t('settings.general.compactSidebarBody')}
          checked={isCompact}
          onChange={(compact) => void updateSettings({ sidebar: { compact } })}
        />
        <SwitchSetting
          anchor="appearance.sidebarLabels"
          label={t('appearance.sidebarLabels')}
          description={t('appearance.sidebarLabelsBody')}
          checked={sidebarLabels}
          onChange={(next) => void updateSettings({ appearance: { sidebarLabels: next } })}
        />
      </SettingsSection>
      <SettingsSection title={t('appearance.motion')}>
        <SettingAnchor id="appearance.reduceMotion">
          <SettingRow
            label={t('appearance.reduceMotion')}
            description={t('appearance.reduceMotionBody')}
            info={t('appearance.reduceMotionInfo')}
            control={() => (
              <SegmentedControl<Appearance['reduceMotion']>
                label={t('appearance.reduceMotion')}
                value={reduceMotion}
                onChange={(next) => void updateSettings({ appearance: { reduceMotion: next } })}
                options={[
                  { value: 'system', label: t('appearance.motionSystem') },
                  { value: 'on', label: t('appearance.motionReduce') },
                  { value: 'off', label: t('appearance.motionFull') },
                ]}
              />
            )}
          />
        </SettingAnchor>
      </SettingsSection>
    </SettingsStack>
  );
}
