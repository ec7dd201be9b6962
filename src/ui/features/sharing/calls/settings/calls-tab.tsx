// Whether calls are noticed, who hears of them, and whether their video may fill the screen.
import { Phone } from 'lucide-react';
import { Callout } from '../../../../kit/controls/callout';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { LoadFailure } from '../../../../kit/settings-widgets/load-failure';
import { SettingAnchor, SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { callsResource, useCallsAvailability } from '../../../../state/live-resources/calls-status';
import { useCallsTranslator } from '../calls-translator';
import { updateCallsSettings, useCallsSettings } from './calls-settings';

export function CallsTab() {
  const { t } = useCallsTranslator();
  const { detect, web, fullscreen } = useCallsSettings();
  const availability = useCallsAvailability();
  const isMissing = availability === 'unavailable';
  const isUnheard = isMissing || !detect.enabled;
  return (
    <SettingsStack>
      {isMissing && (
        <Callout tone="neutral" icon={<Phone aria-hidden />}>
          {t('detect.unavailable')}
        </Callout>
      )}
      {availability === 'error' && <LoadFailure title={t('detect.loadFailed')} retry={callsResource.refresh} />}
      <SettingAnchor id="calls.detect">
        <SettingsSection title={t('detect.title')}>
          <SwitchSetting
            anchor="calls.detect.enabled"
            label={t('detect.enabled')}
            description={t('detect.enabledBody')}
            info={t('detect.enabledInfo')}
            checked={detect.enabled}
            disabled={isMissing}
            onChange={(enabled) => updateCallsSettings({ detect: { enabled } })}
          />
          <SwitchSetting
            label={t('detect.keepAwake')}
            description={t('detect.keepAwakeBody')}
            info={t('detect.keepAwakeInfo')}
            checked={detect.keepAwake}
            disabled={isMissing}
            onChange={(keepAwake) => updateCallsSettings({ detect: { keepAwake } })}
          />
        </SettingsSection>
      </SettingAnchor>
      <SettingAnchor id="calls.web">
        <SettingsSection title={t('web.title')}>
          <SwitchSetting
            anchor="calls.web.notify"
            label={t('web.notify')}
            description={t('web.notifyBody')}
            checked={web.notify}
            disabled={isUnheard}
            onChange={(notify) => updateCallsSettings({ web: { notify } })}
          />
          <SwitchSetting
            label={t('web.callerName')}
            description={t('web.callerNameBody')}
            checked={web.callerName}
            disabled={isUnheard || !web.notify}
            onChange={(callerName) => updateCallsSettings({ web: { callerName } })}
          />
        </SettingsSection>
      </SettingAnchor>
      <SettingAnchor id="calls.fullscreen">
        <SettingsSection title={t('fullscreen.title')}>
          <SwitchSetting
            anchor="calls.fullscreen.enabled"
            label={t('fullscreen.label')}
            description={t('fullscreen.body')}
            info={t('fullscreen.info')}
            checked={fullscreen}
            onChange={(isAllowed) => updateCallsSettings({ fullscreen: isAllowed })}
          />
        </SettingsSection>
      </SettingAnchor>
    </SettingsStack>
  );
}
