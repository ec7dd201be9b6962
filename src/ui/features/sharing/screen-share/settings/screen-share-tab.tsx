// Whether services may share, what they may share, and what is shown while they do.
import { ScreenShare } from 'lucide-react';
import type { CallsSettings } from '../../../../../shared/app/settings';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { LoadFailure } from '../../../../kit/settings-widgets/load-failure';
import { SettingAnchor, SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { useAppStore } from '../../../../state/store/app-store';
import { updateCallsSettings, useCallsSettings } from '../../calls/settings/calls-settings';
import { screenShareResource, stopScreenShare } from '../screen-share-status';
import { useScreenShareTranslator } from '../screen-share-translator';

/**
 * Shows the switches for screen sharing, with the present state of sharing above them. The
 * switches read the stored calls settings and write back through one helper, while the news above
 * comes from the live status resource and can fail or load on its own. The switches for service
 * sources, the indicator and stopping on lock depend on the first one: while sharing is off they
 * can't be changed, but still show their stored values. The anchor around the section is the place
 * that the command palette opens.
 */
export function ScreenShareTab() {
  const { t } = useScreenShareTranslator();
  const { screenShare } = useCallsSettings();
  // Hands over just the switched key, such as { stopOnLock: true }. The other values are not sent
  // along from this render, where they could be out of date.
  const change = (next: Partial<CallsSettings['screenShare']>) => updateCallsSettings({ screenShare: next });
  return (
    <SettingsStack>
      <SharingNews />
      <SettingAnchor id="calls.screenShare">
        <SettingsSection>
          <SwitchSetting
            anchor="calls.screenShare.enabled"
            label={t('settings.enabled')}
            description={t('settings.enabledBody')}
            info={t('settings.enabledInfo')}
            checked={screenShare.enabled}
            onChange={(enabled) => change({ enabled })}
          />
          <SwitchSetting
            label={t('settings.hideApp')}
            description={t('settings.hideAppMissing')}
            checked={false}
            disabled
            onChange={() => {}}
          />
          <SwitchSetting
            label={t('settings.serviceSources')}
            description={t('settings.serviceSourcesBody')}
            checked={screenShare.serviceSources}
            disabled={!screenShare.enabled}
            onChange={(serviceSources) => change({ serviceSources })}
          />
          <SwitchSetting
            label={t('settings.indicatorPill')}
            description={t('settings.indicatorPillBody')}
            info={t('settings.indicatorPillInfo')}
            checked={screenShare.indicatorPill}
            disabled={!screenShare.enabled}
            onChange={(indicatorPill) => change({ indicatorPill })}
          />
          <SwitchSetting
            label={t('settings.stopOnLock')}
            description={t('settings.stopOnLockBody')}
            info={t('settings.stopOnLockInfo')}
            checked={screenShare.stopOnLock}
            disabled={!screenShare.enabled}
            onChange={(stopOnLock) => change({ stopOnLock })}
          />
        </SettingsSection>
      </SettingAnchor>
    </SettingsStack>
  );
}

/** What goes on, and what stands in the way. */
function SharingNews() {
  const { t, tp } = useScreenShareTranslator();
  // Takes the whole state, since both the status and the data are needed to tell a failure from a
  // status without news.
  const { status, data } = screenShareResource.use((state) => state);
  const services = useAppStore((state) => state.services);
  // Replaces all the news, including the button that ends every share, until a refresh succeeds.
  // The hooks stand above this return because they must run in the same order on each render.
  if (status === 'error') return <LoadFailure title={t('settings.loadFailed')} retry={screenShareResource.refresh} />;
  // Before the first status has come there is no data. The defaults then leave both lists empty,
  // so no callout appears while loading.
  const { disabledReason, blocked = [], shares = [] } = data ?? {};
  // An id without a known service yields an empty list, which flatMap drops. With the ids a, b and
  // c, where a and b are both called "Mail" and c is gone, this gives Mail twice, and the set in
  // the title makes it one "Mail".
  const names = blocked.flatMap((id) => services.find((service) => service.id === id)?.name ?? []);
  return (
    <>
      {disabledReason === 'server' && <Callout tone="warning">{t('settings.serverOff')}</Callout>}
      {blocked.length > 0 && (
        <Callout tone="danger" title={t('settings.blocked', { services: [...new Set(names)].join(', ') })}>
          {t('settings.blockedInfo')}
        </Callout>
      )}
      {shares.length > 0 && (
        <Callout
          tone="neutral"
          icon={<ScreenShare aria-hidden />}
          title={tp('settings.active', shares.length)}
          action={
            <Button size="sm" variant="danger-soft" onClick={() => void stopScreenShare('all')}>
              {t('settings.stopAll')}
            </Button>
          }
        />
      )}
    </>
  );
}
