/*
 * Lays out the notification settings in two tabs: general holds the desktop notification switches
 * and do not disturb, services holds the switches of the single services. The components take no
 * props from the page; each reads its part of the settings from the app store and writes changes
 * back through updateSettings, so they stay in step through the store alone. Do not disturb
 * additionally depends on the clock, because a schedule can begin or end without any setting being
 * changed.
 */
import { ArrowRight, BellOff } from 'lucide-react';
import { isDndActive } from '../../../../shared/app/quiet-hours';
import { Switch } from '../../../kit/controls/switch';
import { SettingsPageHeader, SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../kit/settings-pages/settings-sub-tabs';
import { SettingAnchor, SettingRow, SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../logic/actions/settings';
import { useAppStore } from '../../../state/store/app-store';
import { useNow } from '../../../texts/clocks';
import { useTranslator } from '../../../texts/ui-translator';
import { ServiceNotifications } from './service-notifications';
import { TimeField } from './time-field';

/**
 * The panel keys general and services are the same names that the section's tabs use, so a rename
 * has to cover both.
 */
export const NotificationsSettingsPage = () => (
  <SettingsPageHeader section="notifications" description="settings.pages.notifications">
    <SettingsSubTabs
      section="notifications"
      panels={{
        general: (
          <SettingsStack>
            <DesktopNotifications />
            <DoNotDisturb />
          </SettingsStack>
        ),
        services: <ServiceNotifications />,
      }}
    />
  </SettingsPageHeader>
);

/**
 * The first switch governs the other two: with enabled off, sound and preview are disabled but
 * still show their stored values. Each switch patches its own field, so turning notifications off
 * with sound on leaves sound out of the patch, and it is still shown as on.
 */
function DesktopNotifications() {
  const { t } = useTranslator();
  const { enabled, sound, showPreview } = useAppStore((state) => state.settings.notifications);
  return (
    <SettingsSection title={t('settings.notifications.general')}>
      <SwitchSetting
        anchor="notifications.enabled"
        label={t('settings.notifications.enabled')}
        description={t('settings.notifications.enabledBody')}
        checked={enabled}
        onChange={(isOn) => void updateSettings({ notifications: { enabled: isOn } })}
      />
      <SwitchSetting
        anchor="notifications.sound"
        label={t('settings.notifications.sound')}
        description={t('settings.notifications.soundBody')}
        checked={sound}
        disabled={!enabled}
        onChange={(isOn) => void updateSettings({ notifications: { sound: isOn } })}
      />
      <SwitchSetting
        anchor="notifications.preview"
        label={t('settings.notifications.preview')}
        description={t('settings.notifications.previewBody')}
        info={t('settings.notifications.previewInfo')}
        checked={showPreview}
        disabled={!enabled}
        onChange={(isOn) => void updateSettings({ notifications: { showPreview: isOn } })}
      />
    </SettingsSection>
  );
}

/**
 * Combines a manual switch with a schedule. The two are stored apart as enabled and
 * scheduleEnabled, and either can be changed without touching the other. The time fields stay
 * visible but disabled while the schedule is off, still showing the stored from and to.
 */
function DoNotDisturb() {
  const { t } = useTranslator();
  const doNotDisturb = useAppStore((state) => state.settings.doNotDisturb);
  // The single fields feed the controls, whereas the whole object goes to isDndActive, which needs
  // more than one of them to judge.
  const { enabled, scheduleEnabled, from, to } = doNotDisturb;
  // Taking the time from useNow rather than reading the clock directly lets the notice follow the
  // passing of time, not just changes to settings. The result is only displayed and never stored,
  // so the notice may show while the manual switch is off.
  const isQuiet = isDndActive(doNotDisturb, new Date(useNow(60_000)));
  return (
    <SettingsSection title={t('settings.notifications.dnd')}>
      {isQuiet && (
        <p role="status" className="flex items-center gap-2 px-4 py-2.5 font-medium text-accent-text text-caption">
          <BellOff aria-hidden className="size-4" />
          {t('settings.notifications.dndActiveNow')}
        </p>
      )}
      <SwitchSetting
        anchor="notifications.dnd"
        label={t('settings.notifications.dndManual')}
        description={t('settings.notifications.dndManualBody')}
        checked={enabled}
        onChange={(isOn) => void updateSettings({ doNotDisturb: { enabled: isOn } })}
      />
      <SettingAnchor id="notifications.dndSchedule">
        <SettingRow
          label={t('settings.notifications.dndSchedule')}
          description={
            scheduleEnabled
              ? t('settings.notifications.dndScheduleSummary', { from, to })
              : t('settings.notifications.dndScheduleBody')
          }
          info={t('settings.notifications.dndScheduleInfo')}
          control={({ labelId, descriptionId }) => (
            <Switch
              checked={scheduleEnabled}
              onCheckedChange={(isOn) => void updateSettings({ doNotDisturb: { scheduleEnabled: isOn } })}
              aria-labelledby={labelId}
              aria-describedby={descriptionId}
            />
          )}
        >
          <div className="flex flex-wrap items-end gap-x-3 gap-y-2">
            <TimeField
              label={t('settings.notifications.from')}
              value={from}
              disabled={!scheduleEnabled}
              onChange={(time) => void updateSettings({ doNotDisturb: { from: time } })}
            />
            <ArrowRight aria-hidden className="mb-2.5 size-4 text-subtle" />
            <TimeField
              label={t('settings.notifications.to')}
              value={to}
              disabled={!scheduleEnabled}
              onChange={(time) => void updateSettings({ doNotDisturb: { to: time } })}
            />
            {scheduleEnabled && (
              <p className="mb-2.5 text-caption text-subtle">{t('settings.notifications.timeInvalid')}</p>
            )}
          </div>
        </SettingRow>
      </SettingAnchor>
    </SettingsSection>
  );
}
