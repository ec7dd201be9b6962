import { Check, RotateCw } from 'lucide-react';
import { useId } from 'react';
import type { Settings } from '../../../../shared/app/settings';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { cn } from '../../../kit/controls/class-names';
import { SegmentedControl } from '../../../kit/controls/segmented-control';
import { SettingAnchor, SettingRow, SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { relaunchApp } from '../../../logic/actions/core-requests';
import { updateSettings } from '../../../logic/actions/settings';
import type { AppState } from '../../../state/store/app-state';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { SettingsPage, SettingsStack } from '../settings-page';
import { SettingsSubTabs } from '../settings-sub-tabs';
import { CloseToTraySetting } from './close-to-tray-setting';
import { ShortcutRecorder } from './shortcut-recorder';

/** The running application still uses the value that it started with. */
const needsRestart = ({ hwAccelAtBoot, settings }: AppState) =>
  hwAccelAtBoot !== null && hwAccelAtBoot !== settings.hardwareAcceleration;

export function GeneralPage() {
  const isRestartPending = useAppStore(needsRestart);
  return (
    <SettingsPage section="general" description="settings.pages.general">
      <SettingsSubTabs
        section="general"
        panels={{ general: <StartupTab />, system: <SystemTab /> }}
        attention={{ system: isRestartPending ? 'accent' : null }}
      />
    </SettingsPage>
  );
}

function StartupTab() {
  const { t } = useTranslator();
  const settings = useAppStore((state) => state.settings);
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
          description={t('settings.general.launchAtStartupBody')}
          checked={settings.launchAtStartup}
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

function SystemTab() {
  const { t } = useTranslator();
  const { globalShortcut, spellcheck, hardwareAcceleration } = useAppStore((state) => state.settings);
  const isRestartPending = useAppStore(needsRestart);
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
              <ShortcutRecorder
                labelledBy={keysId}
                value={globalShortcut.accelerator}
                onChange={(accelerator) => void updateSettings({ globalShortcut: { accelerator } })}
              />
            </>
          )}
        </SwitchSetting>
      </SettingsSection>
      <SettingsSection title={t('settings.general.typing')}>
        <SwitchSetting
          anchor="general.spellcheck"
          label={t('settings.general.spellcheck')}
          description={t('settings.general.spellcheckBody')}
          checked={spellcheck.enabled}
          onChange={(enabled) => void updateSettings({ spellcheck: { enabled } })}
        >
          {spellcheck.enabled && <SpellcheckLanguages chosen={spellcheck.languages} />}
        </SwitchSetting>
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

const MAX_LANGUAGES = 5;
/** Each under its own name, whatever language the page speaks. */
const LANGUAGES = [
  ['id', 'Bahasa Indonesia'],
  ['en-US', 'English (US)'],
  ['en-GB', 'English (UK)'],
  ['nl', 'Nederlands'],
  ['de', 'Deutsch'],
  ['fr', 'Français'],
  ['es', 'Español'],
  ['pt-BR', 'Português (Brasil)'],
  ['it', 'Italiano'],
  ['tr', 'Türkçe'],
  ['vi', 'Tiếng Việt'],
  ['ru', 'Русский'],
  ['ko', '한국어'],
  ['hi', 'हिन्दी'],
] as const;

function SpellcheckLanguages({ chosen }: { chosen: readonly string[] }) {
  const { t } = useTranslator();
  const titleId = useId();
  const isFull = chosen.length >= MAX_LANGUAGES;
  return (
    <>
      <p id={titleId} className="mb-2 text-caption text-muted">
        <span className="font-medium">{t('settings.general.spellcheckLanguages')}</span> ·{' '}
        {t('settings.general.spellcheckLanguagesBody')}
      </p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend in place of the line above */}
      <div role="group" aria-labelledby={titleId} className="flex flex-wrap gap-1.5">
        {LANGUAGES.map(([code, name]) => {
          const isChosen = chosen.includes(code);
          const languages = isChosen ? chosen.filter((known) => known !== code) : [...chosen, code];
          return (
            <button
              key={code}
              type="button"
              lang={code}
              aria-pressed={isChosen}
              disabled={isFull && !isChosen}
              title={isFull && !isChosen ? t('settings.general.spellcheckMax') : undefined}
              onClick={() => void updateSettings({ spellcheck: { languages } })}
              className={cn(
                'no-drag inline-flex h-7 items-center gap-1 rounded-full border px-3 font-medium text-caption transition-colors duration-150 disabled:opacity-45',
                isChosen
                  ? 'border-accent-line bg-accent-soft text-accent-text'
                  : 'border-line-strong text-muted enabled:hover:bg-hover enabled:hover:text-foreground',
              )}
            >
              {isChosen && <Check aria-hidden strokeWidth={2.6} className="-ml-1 size-3.5" />}
              {name}
            </button>
          );
        })}
      </div>
      <p className="mt-2 text-caption text-subtle">{t('settings.general.spellcheckLanguagesNote')}</p>
    </>
  );
}
