// When services fall asleep to save memory, and what wakes them.
import { resolveAutoSleep } from '../../../../shared/app/settings';
import { SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../logic/actions/settings';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { MinutesSetting } from './minutes-setting';

/**
 * Builds the settings page for automatic sleep, hibernation and waking by click. It keeps no state
 * of its own: the controls show what the app store holds, and a change leaves at once through
 * updateSettings as a small patch with just the touched field. The updates are not awaited, so a
 * control shows the new value once the store has it. The two minute pickers belong to the switch
 * above them and are disabled while that switch is off.
 */
const ON_DEMAND_SLEEP_STEPS = [10, 15, 20, 30, 45, 60, 90, 120, 180, 240];
/**
 * Hibernation offers the same steps with 5 put in front, so it can start after 5 minutes while
 * on-demand sleep starts at 10. The list stays ascending only as long as the shared steps begin
 * above 5.
 */
const HIBERNATION_STEPS = [5, ...ON_DEMAND_SLEEP_STEPS];

export function SleepSettings() {
  const { t, tp } = useTranslator();
  // Takes the whole settings object because resolveAutoSleep needs it, so this page renders again
  // after a change to any setting.
  const settings = useAppStore((state) => state.settings);
  // Hibernation is a group of its own beside `services`, so its patches have another shape. It
  // also changes the text of the first switch: when enabled with 60 minutes, that description
  // names the hibernation setting and the 60 minutes.
  const { hibernation } = settings;
  // The switch and its minutes show the resolved answer, not the raw fields, while changes are
  // written to `services.autoSleepOnDemand` and `services.onDemandSleepMinutes`.
  const onDemand = resolveAutoSleep(settings);
  return (
    <SettingsStack>
      <SettingsSection title={t('settings.services.sleepTitle')} info={t('settings.services.sleepInfo')}>
        <SwitchSetting
          anchor="services.autoSleep"
          label={t('settings.services.autoSleep')}
          description={
            hibernation.enabled
              ? t('settings.services.autoSleepBodyHibernation', {
                  setting: t('settings.services.hibernation'),
                  minutes: tp('settings.services.minutes', hibernation.afterMinutes),
                })
              : t('settings.services.autoSleepBody')
          }
          info={t('settings.services.autoSleepInfo')}
          checked={onDemand.onDemand}
          onChange={(isOn) => void updateSettings({ services: { autoSleepOnDemand: isOn } })}
        />
        <MinutesSetting
          label={t('settings.services.autoSleepAfter')}
          description={t('settings.services.autoSleepNote')}
          steps={ON_DEMAND_SLEEP_STEPS}
          value={onDemand.minutes}
          disabled={!onDemand.onDemand}
          onChange={(minutes) => void updateSettings({ services: { onDemandSleepMinutes: minutes } })}
        />
        <SwitchSetting
          anchor="services.hibernation"
          label={t('settings.services.hibernation')}
          description={t('settings.services.hibernationBody')}
          info={t('settings.services.hibernationInfo')}
          checked={hibernation.enabled}
          onChange={(enabled) => void updateSettings({ hibernation: { enabled } })}
        />
        <MinutesSetting
          label={t('settings.services.afterMinutes')}
          steps={HIBERNATION_STEPS}
          value={hibernation.afterMinutes}
          disabled={!hibernation.enabled}
          onChange={(afterMinutes) => void updateSettings({ hibernation: { afterMinutes } })}
        />
      </SettingsSection>
      <SettingsSection title={t('settings.services.wakeTitle')}>
        <SwitchSetting
          anchor="services.clickWakes"
          label={t('settings.services.clickWakes')}
          description={t('settings.services.clickWakesBody')}
          info={t('settings.services.clickWakesInfo')}
          checked={settings.services.clickWakes}
          onChange={(clickWakes) => void updateSettings({ services: { clickWakes } })}
        />
      </SettingsSection>
    </SettingsStack>
  );
}
