// Whether ads and trackers are blocked in this one service.
import { ShieldCheck } from 'lucide-react';
import type { ServiceInstance } from '../../../shared/services/service';
import { Button } from '../../kit/controls/button';
import { RadioCards } from '../../kit/controls/radio-cards';
import { SettingsSection, SettingsSubsectionHead } from '../../kit/settings-widgets/settings-section';
import { updateService } from '../../logic/actions/services';
import { openSettingsAt } from '../../logic/settings-focus/settings-focus';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';

/**
 * A record without a mode of its own counts as 'default', so one of the three cards is always
 * marked. Choosing a card saves the mode at once, and the mark follows the record.
 */
export function BlockingSetting({ service: { id, type, adblock = 'default' } }: { service: ServiceInstance }) {
  const { t, tp } = useTranslator();
  // The service's type is looked up among the catalog ids. A type that the catalog does not have
  // is treated as an ordinary service.
  const isAdTool = useAppStore(({ catalog }) => catalog.some((entry) => entry.id === type && entry.adTool));
  // The general setting matters here only for the wording; choosing a card changes the mode of
  // this service and leaves the general one alone.
  const isOnByDefault = useAppStore(({ settings }) => settings.privacy.adblock);
  // Both the statistics and the entry for this service may be absent, and either case reads as 0
  // blocked.
  const blocked = useAppStore(({ privacyStats }) => privacyStats?.blockedByService[id] ?? 0);
  // Becomes part of the description of the default card, so that the user sees what the default
  // amounts to at the moment.
  const state = t(isOnByDefault ? 'serviceSettings.adblockStateOn' : 'serviceSettings.adblockStateOff');
  // For an ad tool a text of its own takes the place of the usual one, and the state of the
  // general setting is not mentioned. The other two cards read the same for every service.
  const byDefault = isAdTool ? t('serviceSettings.adblockAdTool') : t('serviceSettings.adblockDefaultBody', { state });
  return (
    <section>
      <SettingsSubsectionHead title={t('serviceSettings.adblock')} description={t('serviceSettings.adblockBody')} />
      <div className="flex flex-col gap-2">
        <RadioCards
          ariaLabel={t('serviceSettings.adblock')}
          columns={3}
          value={adblock}
          onChange={(mode) => void updateService(id, { adblock: mode })}
          options={[
            { value: 'default', title: t('privacy.adblock.modeDefault'), description: byDefault },
            { value: 'on', title: t('privacy.adblock.modeOn'), description: t('serviceSettings.adblockOnBody') },
            { value: 'off', title: t('privacy.adblock.modeOff'), description: t('serviceSettings.adblockOffBody') },
          ]}
        />
        <SettingsSection>
          <div className="flex flex-wrap items-center gap-3 px-4 py-3">
            <ShieldCheck aria-hidden className="size-4 shrink-0 text-success" />
            <p className="min-w-0 flex-1 basis-50 text-body-sm">{tp('serviceSettings.adblockBlocked', blocked)}</p>
            <Button size="sm" onClick={() => openSettingsAt('privacy', 'privacy.adblock')}>
              {t('serviceSettings.adblockSettings')}
            </Button>
          </div>
        </SettingsSection>
        <p className="text-caption text-muted">
          {t('privacy.adblock.safety')} {t('serviceSettings.reloadNote')}
        </p>
      </div>
    </section>
  );
}
