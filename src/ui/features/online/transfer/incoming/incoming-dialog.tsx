// The dialog of an incoming transfer. It follows the store: from the review over the import to its result.
import { CircleSlash, CircleX, KeyRound } from 'lucide-react';
import {
  type IncomingTransfer,
  isAwaitingImport,
  isTransferPhaseActive,
} from '../../../../../shared/online/transfer-status';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { useTranslator } from '../../../../texts/ui-translator';
import { closeTransferReview, useTransferStore } from '../transfer-store';
import { IncomingDone } from './incoming-done';
import { IncomingFrame } from './incoming-frame';
import { IncomingReview } from './incoming-review';
import { IncomingRunning } from './incoming-running';
import { incomingTransferOutcome } from './review-rules';

/**
 * Chooses what the dialog shows for the transfer under review. `IncomingDialog` takes the open
 * flag and the id from the store, and `IncomingView` looks that id up in the list, in the pushed
 * progress and in the history. These sources can disagree for a while, so the order of its checks
 * decides: success, running, failure, unreadable, review, loading, and last the view for a
 * transfer that is gone. Each check relies on the ones before it having failed, so moving one
 * changes what the user sees.
 */
function IncomingUnreadable({ transfer: { from, error } }: { transfer: IncomingTransfer }) {
  const { t } = useTranslator();
  const description = t('transfer.active.from', { name: from.name });
  return error?.code === 'secure_storage' ? (
    <IncomingFrame
      tone="warning"
      icon={<KeyRound />}
      title={t('transfer.incoming.waitingKeyTitle')}
      description={description}
    >
      <Callout tone="warning">{`${t('transfer.errors.secure_storage')} ${t('transfer.incoming.waitingKeyBody')}`}</Callout>
    </IncomingFrame>
  ) : (
    <IncomingFrame tone="danger" icon={<CircleX />} title={t('transfer.incoming.cannotOpen')} description={description}>
      <Callout tone="danger">
        {t(error?.code === 'incompatible' ? 'transfer.errors.incompatible' : 'transfer.incoming.cannotOpenBody')}
      </Callout>
    </IncomingFrame>
  );
}

function IncomingView({ id }: { id: string }) {
  const { t } = useTranslator();
  const transfer = useTransferStore(({ incoming }) => incoming.find((listed) => listed.id === id));
  const isLoaded = useTransferStore(({ incomingLoaded }) => incomingLoaded);
  const pushedPhase = useTransferStore(({ progress }) => progress[id]?.phase);
  // The direction is checked as well as the id, so an outgoing entry with the same id is not taken
  // for this import.
  const entry = useTransferStore(({ history }) =>
    history.find((known) => known.id === id && known.direction === 'incoming'),
  );
  // Null as long as neither the pushed phase nor the history tells of an end, and also for a
  // rejected transfer.
  const outcome = incomingTransferOutcome(pushedPhase, entry);

  // At once: until the list is read again, it still calls the import running.
  if (outcome === 'done') return <IncomingDone id={id} names={entry?.serviceNames ?? []} />;
  // Comes before the failures: while the list calls the transfer active, an older failed entry in
  // the history does not cover the running import.
  if (transfer && isTransferPhaseActive(transfer.phase)) return <IncomingRunning transfer={transfer} />;
  if (outcome) {
    return (
      <IncomingFrame tone="danger" icon={<CircleX />} title={t('transfer.incoming.failedTitle')}>
        <Callout tone="danger">{t(`transfer.errors.${outcome}`)}</Callout>
      </IncomingFrame>
    );
  }
  // Without `services` there is nothing to choose from, so the review cannot be shown, only the
  // reason.
  if (transfer && !transfer.services) return <IncomingUnreadable transfer={transfer} />;
  if (transfer?.services && isAwaitingImport(transfer.status))
    return <IncomingReview transfer={transfer} arriving={transfer.services} />;
  // Only an id that may still turn up in the list is worth waiting for. Without one the dialog
  // goes straight to the last view.
  if (id && !isLoaded) return <IncomingFrame tone="neutral" icon={<Spinner />} title={t('settings.tabs.transfer')} />;
  return (
    <IncomingFrame
      isGone
      tone="neutral"
      icon={<CircleSlash />}
      title={t('transfer.incoming.goneTitle')}
      description={t('transfer.incoming.expired')}
    />
  );
}

/**
 * The `key` remounts the view when another transfer is selected, so that choices, confirmation and
 * errors of one review never carry over to the next.
 */
export function IncomingDialog() {
  const { open, id } = useTransferStore(({ review }) => review);
  return (
    <ModalDialog open={open} onOpenChange={closeTransferReview} size="lg" placement="top" testId="transfer-review">
      <IncomingView key={id} id={id ?? ''} />
    </ModalDialog>
  );
}
