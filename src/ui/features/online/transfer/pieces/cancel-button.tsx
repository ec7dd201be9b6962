// Cancels an outgoing transfer, after asking.
import { X } from 'lucide-react';
import { useState } from 'react';
import type { OutgoingTransfer } from '../../../../../shared/online/transfer-status';
import { Button, type ButtonSize } from '../../../../kit/controls/button';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useTranslator } from '../../../../texts/ui-translator';
import { canCancel, errorText } from '../transfer-rules';
import { cancelTransfer } from '../transfer-store';
import { SEND_TOAST_ID } from '../transfer-toasts';

/**
 * Shows a button only while the transfer rules still allow a cancel, and opens a confirmation
 * before anything happens. Confirming runs the cancel through the transfer store and reports the
 * outcome as a toast. The check runs on every render, so the button and its open dialog both
 * vanish once the transfer can no longer be canceled.
 */
export function CancelTransferButton({
  transfer,
  label,
  size,
}: {
  transfer: OutgoingTransfer;
  label: string;
  size: ButtonSize;
}) {
  const { t } = useTranslator();
  const [isAsking, setIsAsking] = useState(false);
  if (!canCancel(transfer)) return null;

  async function cancel() {
    try {
      await cancelTransfer(transfer.localId);
    } catch (error) {
      toast.error(errorText(t, error));
      return false;
    }
    // The send dialog starts its progress toast under this id. It goes only after the cancel has
    // succeeded, so a failed cancel leaves it standing.
    toast.dismiss(SEND_TOAST_ID);
    return toast.info(t('transfer.active.canceled'));
  }

  return (
    <>
      <Button size={size} onClick={() => setIsAsking(true)}>
        <X aria-hidden />
        {label}
      </Button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('transfer.active.cancelTitle', { name: transfer.to.name })}
        description={t('transfer.active.cancelBody')}
        confirmLabel={t('transfer.active.cancelConfirm')}
        onConfirm={cancel}
      />
    </>
  );
}
