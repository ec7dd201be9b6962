// The transfers that have not ended, of both directions.
import { isTransferPhaseActive } from '../../../../../shared/online/transfer-status';
import { Button } from '../../../../kit/controls/button';
import { ServiceIcon } from '../../../../kit/icons/service-icon';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { formatBytes } from '../../../../logic/formatters/byte-sizes';
import { useTranslator } from '../../../../texts/ui-translator';
import { CancelTransferButton } from '../pieces/cancel-button';
import { TransferPhaseProgress } from '../pieces/phase-progress';
import { namesOf, readyIncomingTransfers } from '../transfer-rules';
import { openTransferReview, useTransferStore } from '../transfer-store';
import { DirectionMark, shortNameList, TransferRow } from './transfer-row';

/**
 * Selects the stored array as it is and filters it during render, so the selection itself changes
 * only when the store gets a new list. A row leaves the section as soon as its transfer is neither
 * ready for review nor in an active phase.
 */
export function IncomingTransfersSection() {
  const { t, lang } = useTranslator();
  const incoming = useTransferStore((store) => store.incoming);
  const ready = readyIncomingTransfers(incoming);
  // The two tests do not overlap, because a ready transfer has no active phase. `includes`
  // compares by identity, which works since readyIncomingTransfers filters the same array and
  // returns the same objects. A transfer that awaits import but whose services are still null
  // fails both tests unless its phase is active, so it stays hidden.
  const shown = incoming.filter((transfer) => ready.includes(transfer) || isTransferPhaseActive(transfer.phase));
  // Without this, a title with nothing below it would stay on the page.
  if (shown.length === 0) return null;
  return (
    <SettingsSection title={t('transfer.active.incomingTitle')}>
      {shown.map(({ id, from, services, totalBytes, phase, mode }) => (
        <TransferRow
          key={id}
          mark={<DirectionMark direction="incoming" tone="info" />}
          title={t('transfer.history.received', { name: from.name })}
          trailing={
            <>
              <StatusBadge>{t(`transfer.mode.${mode}`)}</StatusBadge>
              <Button
                size="sm"
                variant={isTransferPhaseActive(phase) ? 'ghost' : 'accent'}
                onClick={() => openTransferReview(id)}
              >
                {t('transfer.active.review')}
              </Button>
            </>
          }
        >
          <p>{`${shortNameList(namesOf(services))} · ${formatBytes(totalBytes, lang)}`}</p>
          {phase && <TransferPhaseProgress phase={phase} transferKey={id} />}
        </TransferRow>
      ))}
    </SettingsSection>
  );
}

/**
 * The list comes ready-made with the status and is not filtered here, so a row goes when a newer
 * status no longer carries its transfer.
 */
export function OutgoingTransfersSection() {
  const { t } = useTranslator();
  const outgoing = useTransferStore(({ status }) => status?.outgoing);
  // Covers both a status that has not arrived yet, where the selection is undefined, and an empty
  // list.
  if (!outgoing?.length) return null;
  return (
    <SettingsSection title={t('transfer.active.title')}>
      {outgoing.map((transfer) => {
        // Outgoing rows go by localId, both as React key and as key of their progress, while
        // incoming rows use id. The same localId is what cancelTransfer sends.
        const { localId, services, to, phase, mode, error } = transfer;
        return (
          <TransferRow
            key={localId}
            mark={
              <span className="flex shrink-0 -space-x-2">
                {services.slice(0, 3).map(({ sourceId, type, name }) => (
                  <ServiceIcon key={sourceId} type={type} name={name} size={28} />
                ))}
              </span>
            }
            title={
              <>
                {shortNameList(namesOf(services))}{' '}
                <span className="font-normal text-muted">{t('transfer.active.to', { name: to.name })}</span>
              </>
            }
            trailing={
              <>
                <StatusBadge tone={mode === 'move' ? 'accent' : 'neutral'}>{t(`transfer.mode.${mode}`)}</StatusBadge>
                <CancelTransferButton transfer={transfer} label={t('transfer.active.cancel')} size="sm" />
              </>
            }
          >
            <TransferPhaseProgress phase={phase} transferKey={localId} />
            {error && <p className="text-danger">{t(`transfer.errors.${error.code}`)}</p>}
          </TransferRow>
        );
      })}
    </SettingsSection>
  );
}
