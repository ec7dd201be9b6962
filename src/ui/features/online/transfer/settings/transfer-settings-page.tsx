// The page of session transfer in the settings.
import { Ban, FileCheck, Fingerprint, PackageOpen, ShieldCheck } from 'lucide-react';
import { useEffect } from 'react';
import type { TransferBlockReason } from '../../../../../shared/online/transfer-status';
import { Callout } from '../../../../kit/controls/callout';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { SettingsPageHeader, SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../../kit/settings-pages/settings-sub-tabs';
import { SettingAnchor } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { loadIncomingTransfers, loadTransferPeers, loadTransferStatus, useTransferStore } from '../transfer-store';
import { TransferDeviceCard } from './device-card';
import { TransferHistorySection } from './history-section';
import { IncomingTransfersSection, OutgoingTransfersSection } from './open-transfers';
import { TransferPeersSection } from './peers-section';

/**
 * Looked up with the reason as it comes, so each TransferBlockReason needs a tone here and a text
 * under 'transfer.unavailable'.
 */
const NOTICE_TONES = { secure_storage: 'danger', signed_out: 'info', not_implemented: 'neutral' } as const;
/**
 * Every name stands for two texts: 'e2e' reads 'transfer.how.e2e' for the line and
 * 'transfer.how.e2eInfo' for its tip. A new entry needs both, and the order here is the order on
 * the page.
 */
const HOW = [
  ['e2e', ShieldCheck],
  ['carried', PackageOpen],
  ['notCarried', Ban],
  ['fingerprint', Fingerprint],
  ['integrity', FileCheck],
] as const;

function TransferUnavailableNotice({ reason }: { reason: TransferBlockReason }) {
  const { t } = useTranslator();
  // Only missing secure storage has a longer explanation. For the other reasons the callout gets
  // false as its action.
  const tip = reason === 'secure_storage' && (
    <InfoTip label={t('settings.tabs.transfer')} content={t('transfer.unavailable.secureStorageInfo')} />
  );
  return (
    <Callout tone={NOTICE_TONES[reason]} action={tip} className="mb-5">
      {t(`transfer.unavailable.${reason}`)}
    </Callout>
  );
}

function TransferHowList() {
  const { t } = useTranslator();
  return (
    <SettingsSection title={t('transfer.how.title')}>
      {HOW.map(([item, Icon]) => (
        <div key={item} className="flex items-center gap-3 px-4 py-3 text-body-sm">
          <Icon aria-hidden className="size-4 shrink-0 text-muted" />
          {t(`transfer.how.${item}`)}
          <InfoTip label={t(`transfer.how.${item}`)} content={t(`transfer.how.${item}Info`)} />
        </div>
      ))}
    </SettingsSection>
  );
}

/**
 * Starts the requests and leaves the results to the store, from which the sections read for
 * themselves. Only `canSend` is worked out here and passed down, so that the device card and the
 * peers get the same answer.
 */
export function TransferSettingsPage() {
  const reason = useTransferStore(({ status }) => status?.reason);
  // Needs at least one service and no reason that blocks transfers. Before the first status
  // arrives the reason is undefined, so until then the services alone decide.
  const canSend = useAppStore(({ services }) => services.length > 0) && !reason;
  // The requests start side by side, once for each time the page is mounted. Each loader deals
  // with its own failure, so one that fails does not hold up the others and no promise needs a
  // catch here.
  useEffect(() => {
    for (const load of [loadTransferStatus, loadTransferPeers, loadIncomingTransfers]) void load();
  }, []);

  // Both sections of open transfers return null when they have nothing to show, so on a quiet day
  // this tab holds just the device card and the peers.
  const devices = (
    <SettingsStack>
      <SettingAnchor id="transfer.device">
        <TransferDeviceCard canSend={canSend} />
      </SettingAnchor>
      <IncomingTransfersSection />
      <OutgoingTransfersSection />
      <SettingAnchor id="transfer.peers">
        <TransferPeersSection canSend={canSend} />
      </SettingAnchor>
    </SettingsStack>
  );
  const history = (
    <SettingsStack>
      <TransferHistorySection />
      <SettingAnchor id="transfer.how">
        <TransferHowList />
      </SettingAnchor>
    </SettingsStack>
  );
  return (
    <SettingsPageHeader section="transfer" description="transfer.page">
      {reason && <TransferUnavailableNotice reason={reason} />}
      <SettingsSubTabs section="transfer" panels={{ devices, history }} />
    </SettingsPageHeader>
  );
}
