// Asks for the secret before a change that makes something easier to open.
import type { LockStatus } from '../../../../../shared/privacy/lock-status';
import { Button } from '../../../../kit/controls/button';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { useLastKnown } from '../../../../kit/dialogs/use-last-known';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useTranslator } from '../../../../texts/ui-translator';
import { setBiometricUnlock, setServiceLocked } from '../lock-requests';
import { biometricLabel, biometricSettingErrorText } from '../pad/answer-mappers';
import { UnlockSurface } from '../pad/unlock-surface';

export type ConfirmPurpose = { kind: 'unprotect'; id: string; name: string } | { kind: 'biometric' };
export type LockConfirmDialogProps = { purpose: ConfirmPurpose | null; status: LockStatus; onClose: () => void };

const TEXTS = {
  unprotect: { title: 'removeTitle', body: 'removeBody', done: 'removed' },
  biometric: { title: 'biometricEnableTitle', body: 'biometricEnableBody', done: 'biometricEnabled' },
} as const;

function Confirmation({ purpose, status, onClose }: LockConfirmDialogProps & { purpose: ConfirmPurpose }) {
  const { t } = useTranslator();
  const method = biometricLabel(t, status.biometric?.kind);
  const name = purpose.kind === 'unprotect' ? purpose.name : '';
  const text = (part: 'title' | 'body' | 'done') => t(`lock.settings.${TEXTS[purpose.kind][part]}`, { name, method });

  async function submit(secret: string) {
    const answer = await (purpose.kind === 'unprotect'
      ? setServiceLocked(purpose.id, false, secret)
      : setBiometricUnlock(true, secret));
    if (answer.ok) toast.success(text('done'));
    return biometricSettingErrorText(answer, method, t);
  }

  return (
    <>
      <DialogHeader>
        <DialogTitle>{text('title')}</DialogTitle>
        <DialogDescription>{text('body')}</DialogDescription>
      </DialogHeader>
      <DialogBody>
        <UnlockSurface
          layer="dialog"
          frame="inline"
          method={status.method ?? 'pin'}
          onSubmit={submit}
          onSuccess={onClose}
        />
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={onClose}>
          {t('common.cancel')}
        </Button>
      </DialogFooter>
    </>
  );
}

export function LockConfirmDialog({ purpose, status, onClose }: LockConfirmDialogProps) {
  const shown = useLastKnown(purpose ?? undefined); // also while the dialog fades out
  return (
    <ModalDialog
      open={purpose !== null}
      onOpenChange={(isOpen) => !isOpen && onClose()}
      size="sm"
      testId="lock-confirm"
    >
      {shown && <Confirmation key={JSON.stringify(shown)} purpose={shown} status={status} onClose={onClose} />}
    </ModalDialog>
  );
}
