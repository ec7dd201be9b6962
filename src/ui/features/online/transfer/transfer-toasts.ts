// Tells the user what has become of a transfer. All toasts of one transfer take each other's place.
import type {
  IncomingTransfer,
  OutgoingTransfer,
  TransferHistoryEntry,
} from '../../../../shared/online/transfer-status';
import { toast } from '../../../logic/toasts/toast-queue';
import { getTranslator } from '../../../texts/ui-translator';
import { joinNames, namesOf } from './transfer-rules';
import { openTransferReview } from './transfer-store';

export const SEND_TOAST_ID = 'transfer-send';
export const incomingToastId = (id: string) => `transfer-in-${id}`;
const INCOMING_TOAST_MS = 15_000;

function outgoingClosed({ localId, mode, to, services }: OutgoingTransfer, entry: TransferHistoryEntry | undefined) {
  if (!entry || entry.status === 'canceled') return;
  const { t, lang } = getTranslator();
  const { status, error, reason, sourceKept } = entry;
  const id = `transfer-out-${localId}`;
  const values = { name: to.name, services: joinNames(namesOf(services), lang) };
  const nothingDeleted = t('transfer.send.nothingDeleted');
  toast.dismiss(SEND_TOAST_ID);

  if (sourceKept)
    toast.warning(t('transfer.send.keptMove'), { id, description: t('transfer.send.keptMoveBody', values) });
  else if (status === 'imported')
    toast.success(t(mode === 'move' ? 'transfer.send.doneMove' : 'transfer.send.doneCopy', values), { id });
  else if (status === 'failed') {
    const description = error
      ? t(`transfer.errors.${error}`)
      : reason
        ? t(`transfer.reason.${reason}`)
        : nothingDeleted;
    toast.warning(t('transfer.send.failed', values), { id, description });
  } else
    toast.warning(t(status === 'rejected' ? 'transfer.send.declined' : 'transfer.send.expired', values), {
      id,
      description: nothingDeleted,
    });
}

function incomingOptions({ id, services }: IncomingTransfer) {
  const { t, lang } = getTranslator();
  return {
    id: incomingToastId(id),
    description: joinNames(namesOf(services), lang),
    duration: INCOMING_TOAST_MS,
    action: { label: t('transfer.incoming.toastReview'), onClick: () => openTransferReview(id) },
  };
}

export const transferToasts = Object.freeze({
  incoming(transfer: IncomingTransfer) {
    const { t } = getTranslator();
    toast.info(t('transfer.incoming.toast', { name: transfer.from.name }), incomingOptions(transfer));
  },
  /** It was accepted, and waits to be accepted again. */
  incomingStopped(transfer: IncomingTransfer) {
    const { t } = getTranslator();
    toast.warning(t('transfer.incoming.stoppedToast', { name: transfer.from.name }), incomingOptions(transfer));
  },
  uploaded({ to }: OutgoingTransfer) {
    toast.info(getTranslator().t('transfer.send.uploaded', { name: to.name }), { id: SEND_TOAST_ID });
  },
  outgoingClosed,
  incomingFinished(id: string, phase: 'done' | 'failed', sender: string | undefined) {
    const { t } = getTranslator();
    const values = { name: sender ?? t('transfer.moving.peerUnknown') };
    const options = {
      id: incomingToastId(id),
      action: { label: t('transfer.incoming.toastView'), onClick: () => openTransferReview(id) },
    };
    if (phase === 'done') toast.success(t('transfer.incoming.doneToast', values), options);
    else toast.warning(t('transfer.incoming.failedToast', values), options);
  },
});
