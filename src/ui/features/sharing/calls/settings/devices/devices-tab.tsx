// Which microphone, camera and speaker the services use, and which services may.
import { Camera, Mic, RefreshCw, Volume2 } from 'lucide-react';
import { MEDIA_DEVICE_KINDS, type MediaDeviceKind } from '../../../../../../shared/services/page-messages';
import { Button } from '../../../../../kit/controls/button';
import { SelectField } from '../../../../../kit/controls/select-field';
import { Spinner } from '../../../../../kit/controls/spinner';
import { SettingsStack } from '../../../../../kit/settings-pages/settings-page-header';
import { SettingAnchor, SettingRow } from '../../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../../kit/settings-widgets/settings-section';
import { useCallsTranslator } from '../../calls-translator';
import { updateCallsSettings, useCallsSettings } from '../calls-settings';
import { MediaPermissionsSection } from '../permissions/media-permissions-section';
import { type DeviceLists, deviceChoiceFromValue, deviceOptions, deviceSelectValue } from './device-lists';
import { useDevices } from './use-devices';

const ICONS = { audioInput: Mic, videoInput: Camera, audioOutput: Volume2 };

export const DevicesTab = () => (
  <SettingsStack>
    <SettingAnchor id="calls.devices">
      <CallsDevicesSection />
    </SettingAnchor>
    <SettingAnchor id="calls.permissions">
      <MediaPermissionsSection />
    </SettingAnchor>
  </SettingsStack>
);

function CallsDevicesSection() {
  const { t } = useCallsTranslator();
  const { lists, isLoading, refresh } = useDevices();
  const hasDevices = Object.values(lists.counts).some((count) => count > 0);
  return (
    <SettingsSection
      title={t('devices.title')}
      description={t('devices.description')}
      info={t('devices.info')}
      action={
        <Button variant="ghost" size="sm" disabled={isLoading} onClick={() => void refresh()}>
          {isLoading ? <Spinner /> : <RefreshCw aria-hidden />}
          {t('devices.refresh')}
        </Button>
      }
    >
      {!isLoading && hasDevices && !lists.labeled && (
        <p role="status" className="px-4 py-3 text-body-sm text-muted">
          {t('devices.noLabels')}
        </p>
      )}
      {MEDIA_DEVICE_KINDS.map((kind) => (
        <DeviceChoiceRow key={kind} kind={kind} lists={lists} isLoading={isLoading} />
      ))}
    </SettingsSection>
  );
}

type DeviceChoiceRowProps = { kind: MediaDeviceKind; lists: DeviceLists; isLoading: boolean };

function DeviceChoiceRow({ kind, lists, isLoading }: DeviceChoiceRowProps) {
  const translator = useCallsTranslator();
  const { t } = translator;
  const chosen = useCallsSettings().devices[kind];
  const labels = lists.labels[kind];
  const Icon = ICONS[kind];

  function choose(value: string) {
    const choice = deviceChoiceFromValue(labels, value);
    if (choice !== undefined) updateCallsSettings({ devices: { [kind]: choice } });
  }

  return (
    <SettingRow
      label={
        <span className="flex items-center gap-2">
          <Icon aria-hidden className="size-4 text-muted" />
          {t(`devices.${kind}`)}
        </span>
      }
      description={!isLoading && lists.counts[kind] === 0 && t(`devices.none.${kind}`)}
      control={({ labelId }) => (
        <SelectField
          className="w-65"
          ariaLabelledBy={labelId}
          value={deviceSelectValue(labels, chosen)}
          options={deviceOptions(labels, chosen, translator)}
          disabled={!lists.labeled}
          onChange={choose}
        />
      )}
    />
  );
}
