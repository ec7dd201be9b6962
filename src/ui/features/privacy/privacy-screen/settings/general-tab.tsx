// Whether there is a privacy screen, its key, and what holds while it is on.
import { AppWindow, ChartCandlestick, Unplug } from 'lucide-react';
import type { SettingsPatch } from '../../../../../shared/app/settings';
import { Button } from '../../../../kit/controls/button';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { RadioCards } from '../../../../kit/controls/radio-cards';
import { Switch } from '../../../../kit/controls/switch';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SettingAnchor, SettingRow, SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../../logic/actions/settings';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { useAppStore } from '../../../../state/store/app-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { ShortcutSetting } from './shortcut-setting';

const HOW = [
  ['views', Unplug],
  ['title', AppWindow],
  ['data', ChartCandlestick],
] as const;
const NOTIFICATION_MODES = [
  ['hold', 'notificationsHold'],
  ['generic', 'notificationsGeneric'],
] as const;

const change = (privacyScreen: SettingsPatch['privacyScreen']) => void updateSettings({ privacyScreen });

function PrivacyScreenHowList() {
  const { t } = usePrivacyScreenTranslator();
  return (
    <ul className="flex flex-wrap gap-x-6 gap-y-2 px-card py-3 text-caption text-muted">
      {HOW.map(([name, Icon]) => (
        <li key={name} className="flex items-center gap-1.5">
          <Icon aria-hidden className="size-4" />
          {t(`settings.how.${name}`)}
          <InfoTip label={t(`settings.how.${name}`)} content={t(`settings.how.${name}Info`)} />
        </li>
      ))}
    </ul>
  );
}

export function PrivacyScreenGeneralSettings() {
  const { t } = usePrivacyScreenTranslator();
  const settings = useAppStore((state) => state.settings.privacyScreen);
  const hasSecret = useAppStore((state) => state.lock.configured);
  const isLinux = useAppStore((state) => state.appInfo.platform === 'linux');
  const isOff = !settings.enabled;

  return (
    <SettingsStack>
      <SettingsSection>
        <SwitchSetting
          anchor="privacyScreen.enabled"
          label={t('settings.enabled')}
          description={t('settings.enabledBody')}
          info={t('settings.enabledInfo')}
          checked={settings.enabled}
          onChange={(enabled) => change({ enabled })}
        />
        <PrivacyScreenHowList />
      </SettingsSection>

      <SettingsSection title={t('settings.shortcut')}>
        <ShortcutSetting value={settings.shortcut} disabled={isOff} onChange={(shortcut) => change({ shortcut })} />
        <SwitchSetting
          anchor="privacyScreen.global"
          label={t('settings.global')}
          description={t('settings.globalBody')}
          info={isLinux ? t('settings.globalWayland') : undefined}
          checked={settings.global}
          disabled={isOff}
          onChange={(global) => change({ global })}
        />
      </SettingsSection>

      <SettingsSection title={t('settings.howTitle')}>
        <SettingAnchor id="privacyScreen.exitRequiresAuth">
          <SettingRow
            label={t('settings.exitAuth')}
            description={t(hasSecret ? 'settings.exitAuthBody' : 'settings.exitAuthNeedsLock')}
            info={t('settings.exitAuthInfo')}
            disabled={isOff}
            control={({ labelId, descriptionId }) => (
              <div className="flex items-center gap-3">
                {!hasSecret && (
                  <Button size="sm" disabled={isOff} onClick={() => openSettingsAt('privacy', 'privacy.lock')}>
                    {t('settings.setupLock')}
                  </Button>
                )}
                <Switch
                  aria-labelledby={labelId}
                  aria-describedby={descriptionId}
                  checked={settings.exitRequiresAuth && hasSecret}
                  disabled={isOff || !hasSecret}
                  onCheckedChange={(exitRequiresAuth) => change({ exitRequiresAuth })}
                />
              </div>
            )}
          />
        </SettingAnchor>
        <SettingAnchor id="privacyScreen.notifications">
          <SettingRow label={t('settings.notifications')} disabled={isOff}>
            <RadioCards
              ariaLabel={t('settings.notifications')}
              columns={2}
              value={settings.notifications}
              options={NOTIFICATION_MODES.map(([value, text]) => ({
                value,
                title: t(`settings.${text}`),
                description: t(`settings.${text}Body`),
                disabled: isOff,
              }))}
              onChange={(notifications) => change({ notifications })}
            />
          </SettingRow>
        </SettingAnchor>
        <SwitchSetting
          anchor="privacyScreen.keepAiRunning"
          label={t('settings.keepAi')}
          description={t('settings.keepAiBody')}
          checked={settings.keepAiRunning}
          disabled={isOff}
          onChange={(keepAiRunning) => change({ keepAiRunning })}
        />
      </SettingsSection>
    </SettingsStack>
  );
}
