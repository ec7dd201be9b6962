// The page of calls and devices in the settings.
import { useEffect } from 'react';
import { SettingsPageHeader } from '../../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../../kit/settings-pages/settings-sub-tabs';
import { useCallsAvailability } from '../../../../state/live-resources/calls-status';
import { ScreenShareTab } from '../../screen-share/settings/screen-share-tab';
import { useSharingAttention } from '../../screen-share/settings/sharing-attention';
import { CallsTab } from './calls-tab';
import { DevicesTab } from './devices/devices-tab';
import { loadMediaPermissions, useMediaPermissions } from './permissions/media-permissions';

export function CallsSettingsPage() {
  const hasCallsFailed = useCallsAvailability() === 'error';
  const hasListFailed = useMediaPermissions(({ status }) => status === 'error');
  const sharing = useSharingAttention();
  useEffect(() => void loadMediaPermissions(), []);
  return (
    <SettingsPageHeader section="calls" description="calls.page.description">
      <SettingsSubTabs
        section="calls"
        attention={{
          calls: hasCallsFailed ? 'danger' : null,
          screenShare: sharing,
          devices: hasListFailed ? 'danger' : null,
        }}
        panels={{ calls: <CallsTab />, screenShare: <ScreenShareTab />, devices: <DevicesTab /> }}
      />
    </SettingsPageHeader>
  );
}
