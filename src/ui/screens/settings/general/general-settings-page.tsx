/*
 * Renders the general settings as two sub-tabs: one for language, startup, session and downloads,
 * the other for the global shortcut, spell checking and hardware acceleration. Controls show what
 * the app store holds and keep no copy here: a change goes to updateSettings as a patch naming
 * just the field that changed, and the new value comes back through the store. The page and its
 * second panel share the needsRestart selector, so the mark on the tab and the restart callout
 * inside the panel appear and vanish together.
 */
import { RotateCw } from 'lucide-react';
import { useId } from 'react';
import type { Settings } from '../../../../shared/app/settings';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { SegmentedControl } from '../../../kit/controls/segmented-control';
import { SettingsPageHeader, SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../kit/settings-pages/settings-sub-tabs';
import { SettingAnchor, SettingRow, SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { relaunchApp } from '../../../logic/actions/core-requests';
import { updateSettings } from '../../../logic/actions/settings';
import type { AppState } from '../../../state/store/app-state';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { AcceleratorRecorder } from './accelerator-recorder';
import { CloseToTraySetting } from './close-to-tray-setting';
import { SpellCheckSetting } from './spell-check-setting';

/** The running application still uses the value that it started with. */
const needsRestart = ({ hwAccelAtBoot, settings }: AppState) =>
  hwAccelAtBoot !== null && hwAccelAtBoot !== settings.hardwareAcceleration;

/**
 * The page itself holds the restart state because the tab strip has to draw attention to the
 * system tab even while the general panel is the one being read. Both keys of panels, general and
 * system, are tab names, and attention must use the same names.
 */
export function GeneralSettingsPage() {
  // True just while the stored choice differs from the one in force at boot. Started with
  // acceleration on and now switched off gives true; switching it back on gives false again, with
  // no restart needed. A boot value of null counts as nothing pending.
  const isRestartPending = useAppStore(needsRestart);
  return (
    <SettingsPageHeader section="general" description="settings.pages.general">
      <SettingsSubTabs
        section="general"
        panels={{ general: <GeneralStartupSettings />, system: <GeneralInputAndAdvancedSettings /> }}
        attention={{ system: isRestartPending ? 'accent' : null }}
      />
    </SettingsPageHeader>
  );
}

/**
 * Panel of the general tab. The anchor strings name single settings, so they have to stay unique
 * and stable. Nested settings such as session.restoreLastService are patched inside their own
 * group, without repeating the group's other fields.
 */
function GeneralStartupSettings() {
  const { t } = useTranslator();
  // Subscribes to the whole settings object, since this panel reads from several of its groups.
  const settings = useAppStore((state) => state.settings);
  // Opening at login is offered in a packaged application alone. Otherwise the switch is disabled,
  // carries a different description and shows off even if launchAtStartup is stored as true; the
  // stored value itself stays untouched.
  const canOpenAtLogin = useAppStore(({ appInfo }) => appInfo.isPackaged);
  return (
    <SettingsStack>
      <SettingsSection>
        <SettingAnchor id="general.language">
          <SettingRow
            label={t('settings.general.language')}
            description={t('settings.general.languageBody')}
            control={() => (
              <SegmentedControl<Settings['language']>
                label={t('settings.general.language')}
                value={settings.language}
                onChange={(language) => void updateSettings({ language })}
                options={[
                  { value: 'system', label: t('settings.general.langSystem') },
                  { value: 'id', label: t('settings.general.langId') },
                  { value: 'en', label: t('settings.general.langEn') },
                ]}
              />
            )}
          />
        </SettingAnchor>
      </SettingsSection>
      <SettingsSection title={t('settings.general.startup')}>
        <SwitchSetting
          anchor="general.launchAtStartup"
          label={t('settings.general.launchAtStartup')}
          description={t(
            canOpenAtLogin ? 'settings.general.launchAtStartupBody' : 'settings.general.launchAtStartupDev',
          )}
          disabled={!canOpenAtLogin}
          checked={canOpenAtLogin && settings.launchAtStartup}
          onChange={(launchAtStartup) => void updateSettings({ launchAtStartup })}
        />
        <SwitchSetting
          anchor="general.startMinimized"
          label={t('settings.general.startHiddenAtLogin')}
          description={t('settings.general.startHiddenAtLoginBody')}
          info={t('settings.general.startHiddenAtLoginInfo')}
          checked={settings.startMinimized}
          onChange={(startMinimized) => void updateSettings({ startMinimized })}
        />
        <CloseToTraySetting />
      </SettingsSection>
      <SettingsSection title={t('settings.general.session')}>
        <SwitchSetting
          anchor="general.restoreLast"
          label={t('settings.general.restoreLast')}
          description={t('settings.general.restoreLastBody')}
          checked={settings.session.restoreLastService}
          onChange={(restoreLastService) => void updateSettings({ session: { restoreLastService } })}
        />
      </SettingsSection>
      <SettingsSection title={t('settings.general.downloads')}>
        <SwitchSetting
          anchor="general.downloads"
          label={t('settings.general.askWhereToSave')}
          description={t('settings.general.askWhereToSaveBody')}
          info={t('settings.general.askWhereToSaveInfo')}
          checked={settings.downloads.askWhereToSave}
          onChange={(askWhereToSave) => void updateSettings({ downloads: { askWhereToSave } })}
        />
      </SettingsSection>
    </SettingsStack>
  );
}

/**
 * Panel of the system tab. Extra content sits as children of the switch it belongs to: the
 * shortcut recorder is mounted only while the global shortcut is enabled, and the restart callout
 * only while a restart is pending. Switching the shortcut off patches enabled alone, so the patch
 * leaves the recorded accelerator out and does not ask for it to be cleared.
 */
function GeneralInputAndAdvancedSettings() {
  const { t } = useTranslator();
  const { globalShortcut, hardwareAcceleration } = useAppStore((state) => state.settings);
  // Uses the page's selector instead of comparing again, which keeps the callout and the tab's
  // mark in agreement. Relaunching happens only on the button's click; flipping the switch merely
  // stores the choice.
  const isRestartPending = useAppStore(needsRestart);
  // Ties the visible caption to the recorder: the paragraph carries this id and the recorder
  // receives it as labelledBy, so both places must use the same value.
  const keysId = useId();
  return (
    <SettingsStack>
      <SettingsSection title={t('settings.general.globalShortcut')}>
        <SwitchSetting
          anchor="general.globalShortcut"
          label={t('settings.general.globalShortcutToggle')}
          description={t('settings.general.globalShortcutBody')}
          info={t('settings.general.globalShortcutInfo')}
          checked={globalShortcut.enabled}
          onChange={(enabled) => void updateSettings({ globalShortcut: { enabled } })}
        >
          {globalShortcut.enabled && (
            <>
              <p id={keysId} className="mb-1.5 font-medium text-caption text-muted">
                {t('settings.general.shortcutKeys')}
              </p>
              <AcceleratorRecorder
                labelledBy={keysId}
                value={globalShortcut.accelerator}
                onChange={(accelerator) => void updateSettings({ globalShortcut: { accelerator } })}
              />
            </>
          )}
        </SwitchSetting>
      </SettingsSection>
      <SettingsSection title={t('settings.general.typing')}>
        <SpellCheckSetting />
      </SettingsSection>
      <SettingsSection title={t('settings.general.advanced')}>
        <SwitchSetting
          anchor="general.hardwareAcceleration"
          label={t('settings.general.hardwareAcceleration')}
          description={t('settings.general.hardwareAccelerationBody')}
          info={t('settings.general.hardwareAccelerationInfo')}
          checked={hardwareAcceleration}
          onChange={(isOn) => void updateSettings({ hardwareAcceleration: isOn })}
        >
          {isRestartPending && (
            <Callout
              live
              title={t('settings.general.restartTitle')}
              action={
                <Button variant="primary" size="sm" onClick={() => void relaunchApp()}>
                  <RotateCw aria-hidden />
                  {t('settings.general.restartNow')}
                </Button>
              }
            >
              {t('settings.general.restartBody')}
            </Callout>
          )}
        </SwitchSetting>
      </SettingsSection>
    </SettingsStack>
  );
}
