// The transfers that have ended.
import { Check, History, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { TransferHistoryEntry, TransferState } from '../../../../../shared/online/transfer-status';
import { Button } from '../../../../kit/controls/button';
import type { Tone } from '../../../../kit/controls/tone';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { EmptyState } from '../../../../kit/settings-widgets/empty-state';
import { LoadingRows } from '../../../../kit/settings-widgets/loading-rows';
import { SettingAnchor } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { formatBytes } from '../../../../logic/formatters/byte-sizes';
import { isSignedOut, useAccountStatus } from '../../../../state/live-resources/account-status';
import { useNow } from '../../../../texts/clocks';
import { formatRelative } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { loadTransferHistory, useTransferStore } from '../transfer-store';
import { DirectionMark, shortNameList, TransferRow } from './transfer-row';

/**
 * Lists ended transfers for the account that is signed in, the first few at once and the rest on
 * request. The section decides whether there is an account to show and ties the rows to its id;
 * the rows load the history into the transfer store and then read it from there. Each entry is
 * drawn with a tone taken from its outcome, which sets the color of both its direction mark and
 * its status badge.
 */
const HISTORY_PREVIEW_ROWS = 8;
/**
 * The map is partial: a state that is not listed gets the tone 'info' where the row looks it up.
 */
const transferOutcomeTone: Partial<Record<TransferState, Tone>> = {
  imported: 'success',
  failed: 'danger',
  rejected: 'warning',
  canceled: 'neutral',
  expired: 'neutral',
};

function TransferHistoryRow({ entry }: { entry: TransferHistoryEntry }) {
  const { t, tp, lang } = useTranslator();
  const { direction, status, mode, reason, sourceKept, serviceNames, totalBytes, peerName: name } = entry;
  const tone = transferOutcomeTone[status] ?? 'info';
  // Facts that do not apply come out as false and are filtered away before joining. Without names
  // the zero-count text stands in, a total of 0 bytes is left out, and an entry with no finishing
  // time is dated by its creation. The clock is asked for with 60,000, so the relative time stays
  // current while the list is open.
  const facts = [
    shortNameList(serviceNames) || tp('transfer.history.services', 0),
    totalBytes > 0 && formatBytes(totalBytes, lang),
    formatRelative(entry.finishedAt ?? entry.createdAt, useNow(60_000), lang, t('time.justNow')),
  ];
  return (
    <TransferRow
      mark={<DirectionMark direction={direction} tone={tone} />}
      title={t(direction === 'outgoing' ? 'transfer.history.sent' : 'transfer.history.received', { name })}
      trailing={
        <>
          {sourceKept && <StatusBadge tone="warning">{t('transfer.history.sourceKept')}</StatusBadge>}
          <StatusBadge>{t(`transfer.mode.${mode}`)}</StatusBadge>
          <StatusBadge tone={tone}>
            {tone === 'success' && <Check aria-hidden />}
            {tone === 'danger' && <X aria-hidden />}
            {t(`transfer.status.${status}`)}
          </StatusBadge>
        </>
      }
    >
      <p>{facts.filter(Boolean).join(' · ')}</p>
      {reason && <p className="first-letter:uppercase">{t(`transfer.reason.${reason}`)}</p>}
      {sourceKept && <p>{t('transfer.history.sourceKeptBody', { name })}</p>}
    </TransferRow>
  );
}

/** Shows nothing that was loaded before it came: that may be another account's. */
function HistoryRows() {
  const { t } = useTranslator();
  const history = useTransferStore((store) => store.history);
  // Kept in the component and not in the store, because the store may still hold a list from an
  // earlier mount. It turns true only after this mount's own load.
  const [isLoaded, setIsLoaded] = useState(false);
  const [showsAll, setShowsAll] = useState(false);
  // Runs once per mount, so loading for another account relies on the key that the section sets.
  useEffect(() => void loadTransferHistory().then(() => setIsLoaded(true)), []);

  // This must come before the check for an empty list, or "no history" would flash up while the
  // load is still running.
  if (!isLoaded) return <LoadingRows />;
  if (history.length === 0)
    return <EmptyState icon={<History />} title={t('transfer.history.empty')} body={t('transfer.history.emptyBody')} />;
  return (
    <>
      {(showsAll ? history : history.slice(0, HISTORY_PREVIEW_ROWS)).map((entry) => (
        <TransferHistoryRow key={`${entry.direction}:${entry.id}`} entry={entry} />
      ))}
      {history.length > HISTORY_PREVIEW_ROWS && (
        <div className="flex justify-center p-2">
          <Button variant="ghost" size="sm" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? t('transfer.history.showLess') : t('transfer.history.showAll', { count: history.length })}
          </Button>
        </div>
      )}
    </>
  );
}

/**
 * The account id is the key of the rows. When it changes, React mounts them anew: the loaded flag
 * falls back to false, the loading rows return and the history is fetched again.
 */
export function TransferHistorySection() {
  const { t } = useTranslator();
  const status = useAccountStatus();
  if (isSignedOut(status)) return null;
  return (
    <SettingAnchor id="transfer.history">
      <SettingsSection title={t('transfer.history.title')} info={t('transfer.history.info')}>
        <HistoryRows key={status?.account?.id} />
      </SettingsSection>
    </SettingAnchor>
  );
}
