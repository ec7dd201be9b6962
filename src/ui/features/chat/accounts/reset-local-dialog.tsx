// Deletes the chat data of one account from this computer.
import { useState } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { ChatDialog } from '../pieces/chat-dialog';
import { useAccountSlot } from '../store/account-slot';
import { AccountErrorLine } from './account-error-line';
import { accountErrorText, invokeAccountRequest, isPinProblem } from './account-requests';
import { AppLockPinField, useLockSecret } from './lock-secret-field';

export type ResetLocalDialogProps = {
  /**
   * Visibility is a property, so the component can stay mounted while closed and its state can
   * outlive one showing.
   */
  open: boolean;
  /** Under this key lie its title, body and action. */
  texts: 'disabled.resetConfirm' | 'ended.identityReset.wipeConfirm';
  /** Nobody can tell whether the only key of the account's identity goes, too. */
  mayHoldKey?: boolean;
  onClose: () => void;
};

/**
 * Works on the account whose slot the surrounding context gives, unlike the removal dialog, which
 * is handed its slot.
 */
export function ResetLocalDialog({ open, texts, mayHoldKey = false, onClose }: ResetLocalDialogProps) {
  const translator = useHvChatTranslator();
  const { t } = translator;
  const slot = useAccountSlot();
  // Without an argument the secret is wanted at all times, so it is needed wherever an app lock is
  // configured.
  const secret = useLockSecret();
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);

  // The way out for cancelling and for success alike. It wipes the typed secret and the old error
  // before telling the parent, or the next opening could start with both.
  function close() {
    secret.setValue('');
    setFailure(null);
    onClose();
  }

  async function reset() {
    // Without an account there is nothing to delete, and the button then does nothing.
    if (slot === null) return;
    setIsBusy(true);
    setFailure(null);
    // `given` is null where no app lock is configured, and otherwise what was typed.
    const answer = await invokeAccountRequest('hvchat:resetLocalData', slot, { pin: secret.given });
    setIsBusy(false);
    if (answer.ok) {
      close();
      return;
    }
    // The dialog stays open on a failure, so the reason can be read and another attempt made.
    setFailure(answer);
    // Just a wrong secret empties the field. After other failures the typed one is kept for the
    // next attempt.
    if (isPinProblem(answer)) secret.reject();
  }

  return (
    <ChatDialog
      open={open}
      onClose={close}
      title={t(`${texts}.title`)}
      footer={
        <>
          <Button onClick={close}>{t('common.cancel')}</Button>
          <Button variant="danger" disabled={isBusy || secret.isMissing} onClick={reset}>
            {t(`${texts}.action`)}
          </Button>
        </>
      }
    >
      <p className="text-body-sm text-muted">{t(`${texts}.body`)}</p>
      {mayHoldKey && <Callout tone="warning">{t('disabled.resetKey')}</Callout>}
      {secret.isNeeded && (
        <AppLockPinField
          field={secret.field}
          value={secret.value}
          onChange={secret.setValue}
          invalid={failure !== null && isPinProblem(failure)}
        />
      )}
      <AccountErrorLine text={failure && accountErrorText(translator, failure, { max: 0, label: null })} />
    </ChatDialog>
  );
}
