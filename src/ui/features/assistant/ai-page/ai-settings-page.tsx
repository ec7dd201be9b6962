// The assistant's page of the settings. What is on its tabs depends on whether this computer is paired.
import { useState } from 'react';
import { SettingsPageHeader, SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../kit/settings-pages/settings-sub-tabs';
import { SettingAnchor } from '../../../kit/settings-widgets/setting-row';
import { isHubPaired } from '../../../logic/model/hub-pairing';
import { useAppStore } from '../../../state/store/app-store';
import { AiPermissionsSection } from './ai-permissions';
import { AiLimitsSection } from './ai-send-limits';
import { AiDataSection, AiMasterSwitchCard, AiNotifySection } from './ai-switches';
import { ConnectionCard } from './connection-card';
import { ConsentScreen } from './consent-screen';
import { MovedNotice } from './moved-notice';
import { PairingCard } from './pairing-card';

/** These two states never mend by themselves. */
export const useLinkAttention = () =>
  useAppStore(({ hub: { connection } }) => (connection === 'revoked' || connection === 'replaced' ? 'danger' : null));

/**
 * Shows either the tabs or, right after pairing, the consent screen in their place. The device
 * name travels up from the pairing form through `onPaired`, and `onDone` sets it back to null,
 * which brings the tabs back.
 */
export function AiSettingsPage() {
  // Kept above the tabs because the consent screen replaces them, and state inside them would be
  // lost. The check is against null, so even an empty device name leads to the consent screen.
  const [justPairedAs, setJustPairedAs] = useState<string | null>(null);
  return (
    <SettingsPageHeader section="ai" description="settings.pages.ai">
      {justPairedAs === null ? (
        <AiTabs onPaired={setJustPairedAs} />
      ) : (
        <ConsentScreen deviceName={justPairedAs} onDone={() => setJustPairedAs(null)} />
      )}
    </SettingsPageHeader>
  );
}

/**
 * The master switch is on one tab at a time: above the connection card when paired, under the
 * advanced settings when not. The permissions panel is false unless the computer is paired and
 * there is at least one service. The data and advanced panels are there in both cases.
 */
function AiTabs({ onPaired }: { onPaired: (deviceName: string) => void }) {
  const isPaired = useAppStore(({ hub }) => isHubPaired(hub));
  const hasServices = useAppStore(({ services }) => services.length > 0);
  return (
    <SettingsSubTabs
      section="ai"
      attention={{ connection: useLinkAttention() }}
      panels={{
        connection: (
          <SettingsStack>
            <MovedNotice />
            {isPaired && <AiMasterSwitchCard />}
            <SettingAnchor id="ai.pair">
              {isPaired ? <ConnectionCard /> : <PairingCard onPaired={onPaired} />}
            </SettingAnchor>
          </SettingsStack>
        ),
        permissions: isPaired && hasServices && <AiPermissionsSection />,
        data: <AiDataSection />,
        advanced: (
          <SettingsStack>
            {!isPaired && <AiMasterSwitchCard />}
            <AiLimitsSection />
            <AiNotifySection />
          </SettingsStack>
        ),
      }}
    />
  );
}
