// Removes what a revoked or deleted account has left on this computer.
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../../kit/controls/button';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { useAccountTranslator } from '../../../../texts/ui-translator';
import { type Outcome, signOutAndClearLocalData } from '../account-actions';

/**
 * Offers to sign out and remove the local data, but acts after a confirmation only. The button
 * opens the dialog, confirming awaits signOutAndClearLocalData, and its outcome is kept here so
 * that a failure can be told below the button. The caller disables the button while another
 * request of the card is running.
 */
export function ClearLocalData({ disabled }: { disabled: boolean }) {
  const { t } = useAccountTranslator();
  const [isAsking, setIsAsking] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);

  // Drops the last outcome first, or an old failure would still stand there while the user is
  // asked again.
  function ask() {
    setOutcome(null);
    setIsAsking(true);
  }

  // A success shows nothing here. A failure without a detail, or with an empty one, falls back to
  // the general text, which is why this uses || and not ??.
  return (
    <div className="flex flex-col items-center gap-1.5">
      <Button variant="danger-soft" size="sm" disabled={disabled} onClick={ask}>
        <Trash2 aria-hidden />
        {t('gate.clearLocal.action')}
      </Button>
      {outcome?.ok === false && (
        <p role="alert" className="text-center text-caption text-danger">
          {outcome.detail || t('gate.clearLocal.failed')}
        </p>
      )}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('gate.clearLocal.title')}
        description={t('gate.clearLocal.body')}
        confirmLabel={t('gate.clearLocal.confirm')}
        onConfirm={async () => setOutcome(await signOutAndClearLocalData())}
      />
    </div>
  );
}
