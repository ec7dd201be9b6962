// Whether the service falls asleep while nobody uses it.
import { Moon, SunMoon, Zap } from 'lucide-react';
import { autoSleepAfterMs, resolveSleepConfig } from '../../../shared/services/auto-sleep';
import type { ServiceInstance } from '../../../shared/services/service';
import { resolveLifecycle, resolveSleepPolicy } from '../../../shared/services/service-options';
import { RadioCards } from '../../kit/controls/radio-cards';
import { SettingAnchor } from '../../kit/settings-widgets/setting-row';
import { SettingsSubsectionHead } from '../../kit/settings-widgets/settings-section';
import { updateService } from '../../logic/actions/services';
import { useAppStore } from '../../state/store/app-store';
import { useCatalogEntry } from '../../state/store/use-catalog-entry';
import { useTranslator } from '../../texts/ui-translator';

const MINUTE_MS = 60_000;

/**
 * Keeps no state of its own: the selected card comes from the service record and a pick is written
 * back with updateService. The descriptions are worked out for each policy, whichever one is
 * selected now.
 */
export function SleepSetting({ service }: { service: ServiceInstance }) {
  const { t, tp } = useTranslator();
  const settings = useAppStore((state) => state.settings);
  const lifecycle = resolveLifecycle(useCatalogEntry(service.type));

  const config = resolveSleepConfig(settings, null);
  // Gives tp the count in minutes: 1,800,000 ms becomes 30. Nothing is rounded, so 90,000 ms would
  // become 1.5.
  const minutesText = (afterMs: number) => tp('serviceSettings.sleep.minutes', afterMs / MINUTE_MS);

  function defaultText(): string {
    const habit = { lifecycle, sleep: 'default' } as const;
    const afterMs = autoSleepAfterMs(habit, config);
    // Null means that the default policy sets no sleeping time for this lifecycle. Chat services
    // have their own wording for that; the other lifecycles share one.
    if (afterMs === null) return t(`serviceSettings.sleep.${lifecycle === 'chat' ? 'defaultChat' : 'defaultOff'}`);
    // Repeats the calculation without hibernateAfterMs to find out where the time comes from. If
    // 30 minutes turn into null or another time, the general setting made the difference and the
    // text names it. If the result stays the same, the time counts as the service's own default,
    // even when the general setting holds an equal value.
    const isOwnDefault = autoSleepAfterMs(habit, { ...config, hibernateAfterMs: null }) === afterMs;
    const key = isOwnDefault ? 'serviceSettings.sleep.defaultAfter' : 'serviceSettings.sleep.defaultForAll';
    return t(key, { minutes: minutesText(afterMs), setting: t('settings.services.hibernation') });
  }

  // The text of the 'auto' card needs a number, so a null from autoSleepAfterMs is replaced by
  // config.autoAfterMs.
  return (
    <SettingAnchor id="service.sleep">
      <SettingsSubsectionHead isMinor title={t('serviceSettings.sleep.title')} />
      <RadioCards
        ariaLabel={t('serviceSettings.sleep.title')}
        value={resolveSleepPolicy(service)}
        onChange={(sleep) => void updateService(service.id, { sleep })}
        options={[
          {
            value: 'default',
            icon: <SunMoon aria-hidden />,
            title: t('serviceSettings.sleep.default'),
            description: defaultText(),
          },
          {
            value: 'never',
            icon: <Zap aria-hidden />,
            title: t('serviceSettings.sleep.never'),
            description: t('serviceSettings.sleep.neverBody'),
          },
          {
            value: 'auto',
            icon: <Moon aria-hidden />,
            title: t('serviceSettings.sleep.auto'),
            description: t('serviceSettings.sleep.autoBody', {
              minutes: minutesText(autoSleepAfterMs({ lifecycle, sleep: 'auto' }, config) ?? config.autoAfterMs),
            }),
          },
        ]}
      />
    </SettingAnchor>
  );
}
