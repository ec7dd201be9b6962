// Asks before this computer leaves its group.
import { useState } from 'react';
import { LabelledCheckbox } from '../../../../kit/controls/checkbox';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useTranslator } from '../../../../texts/ui-translator';
import { leaveSyncGroup } from './sync-requests';

export function LeaveSyncDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useTranslator();
  const [deletesRemote, setDeletesRemote] = useState(false);

  function close() {
    setDeletesRemote(false);
    onClose();
  }

  async function leave() {
    const result = await leaveSyncGroup(deletesRemote);
    if (result.ok) toast.success(t('sync.leave.done'));
    else toast.error(t('sync.leave.failed'), result.error);
    return result.ok;
  }

  return (
    <ConfirmDialog
      open={open}
      onOpenChange={close}
      title={t('sync.leave.title')}
      description={t('sync.leave.body')}
      confirmLabel={t('sync.leave.confirm')}
      onConfirm={leave}
    >
      <LabelledCheckbox
        isFramed
        label={t('sync.leave.deleteRemote')}
        hint={t('sync.leave.deleteRemoteBody')}
        checked={deletesRemote}
        onChange={setDeletesRemote}
      />
    </ConfirmDialog>
  );
}
