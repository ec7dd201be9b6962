// Asks for the secret of the app lock before a team's page opens.
import { Lock } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { DialogBody, DialogFooter } from '../../../kit/dialogs/dialog';
import { MarkedHeader } from '../../../kit/dialogs/marked-header';
import { ModalDialog } from '../../../kit/dialogs/modal-dialog';
import { cancelTeamOpenPin, submitTeamOpenPin, teamOpenStore } from '../../../state/live-resources/team-open';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { type UnlockResult, unlockResult } from '../../privacy/lock/pad/unlock-result';
import { UnlockSurface } from '../../privacy/lock/pad/unlock-surface';
import { useTeamTranslator } from './team-translator';

/**
 * Shows the unlock pad in a dialog for as long as an opening waits for the lock's secret. The
 * shared store decides whether it is open; submitting and cancelling go to that store's functions,
 * and nothing here closes the dialog itself.
 */
export function TeamPinDialog() {
  const isOpen = teamOpenStore((state) => state.pending !== null);
  return (
    <ModalDialog open={isOpen} onOpenChange={cancelTeamOpenPin} size="sm" testId="team-lock-pin-dialog">
      <TeamPinDialogBody />
    </ModalDialog>
  );
}

function TeamPinDialogBody() {
  const { t } = useTeamTranslator();
  const cancelLabel = useTranslator().t('common.cancel');
  // The pad needs a method, so a lock without one is asked for as a PIN.
  const method = useAppStore((state) => state.lock.method) ?? 'pin';

  async function submit(secret: string): Promise<UnlockResult> {
    const result = await submitTeamOpenPin(secret);
    if (result.ok) return unlockResult.ok;
    // Read from the store after the answer, because a value taken at render would predate this
    // attempt.
    const { retryAt } = useAppStore.getState().lock; // the core counts these attempts
    // A time already past is no pause, so the attempt is then reported as a wrong secret.
    const isPaused = retryAt !== null && Date.parse(retryAt) > Date.now();
    // The result's own detail goes first, and the general text stands in when it is empty.
    return isPaused ? unlockResult.throttled(retryAt) : unlockResult.wrong(null, result.detail || t('panel.failed'));
  }

  return (
    <>
      <MarkedHeader Icon={Lock} title={t('lockPin.title')} description={t('lockPin.body')} />
      <DialogBody>
        <UnlockSurface layer="dialog" frame="inline" method={method} onSubmit={submit} />
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={cancelTeamOpenPin}>
          {cancelLabel}
        </Button>
      </DialogFooter>
    </>
  );
}
