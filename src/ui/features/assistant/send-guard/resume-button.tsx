// Ends a pause, after a question: resuming too early can get the number banned.
import { useState } from 'react';
import { Button, type ButtonSize } from '../../../kit/controls/button';
import { ConfirmDialog } from '../../../kit/dialogs/confirm-dialog';
import { toast } from '../../../logic/toasts/toast-queue';
import { resumeSendGuard } from './guard-actions';
import { useSendGuardTranslator } from './guard-status';

export function ResumeButton({ id, name, size }: { id: string; name: string; size: ButtonSize }) {
  const { t } = useSendGuardTranslator();
  const [isAsking, setIsAsking] = useState(false);

  async function resume() {
    const isResumed = await resumeSendGuard(id);
    if (isResumed) toast.success(t('instance.resumed', { name }));
    else toast.error(t('instance.actionFailed'));
    return isResumed;
  }

  return (
    <>
      <Button size={size} onClick={() => setIsAsking(true)}>
        {t('instance.resume')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('instance.resumeTitle', { name })}
        description={t('instance.resumeBody')}
        confirmLabel={t('instance.resumeConfirm')}
        onConfirm={resume}
      />
    </>
  );
}
