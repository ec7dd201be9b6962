// Starts the own chat identity over with a code from the security page, after all devices were lost.
import { type FormEvent, useEffect, useId, useState } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatResetStatus } from '../../../../shared/chat/server-answers';
import { Button } from '../../../kit/controls/button';
import { TextInput } from '../../../kit/controls/text-input';
import { toast } from '../../../logic/toasts/toast-queue';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { closeDialog } from '../dialogs/use-chat-action';
import { defaultDeviceLabel } from '../format/device-name';
import { useDialogAccount } from '../pieces/account-marks';
import { DialogFailure, Hint } from '../pieces/form-rows';
import { SecurityPageButton } from '../pieces/security-page-button';
import { useSlotInvoke } from '../store/account-slot';

/**
 * The states in which a request can still be withdrawn. With any other status, or none, neither
 * the cancel button nor the hint in its place is drawn.
 */
const OPEN: ReadonlyArray<HvChatResetStatus['status']> = ['pending', 'ready', 'code_issued'];

export function IdentityResetForm({ heading = false }: { heading?: boolean }) {
  const translator = useHvChatTranslator();
  const { t } = translator;
  const invoke = useSlotInvoke();
  const id = useId();
  // An extra account cannot cancel here: it sees a hint in the place where others get the button.
  const isExtra = useDialogAccount()?.role === 'extra';
  // Null until the status is read, and again after a cancel. A failed read leaves it null without
  // a message, and the form still takes a code, since submitting does not depend on the status.
  const [status, setStatus] = useState<HvChatResetStatus['status'] | null>(null);
  const [code, setCode] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  const isOpen = status !== null && OPEN.includes(status);

  useEffect(() => {
    void invoke('readResetStatus').then((answer) => answer.ok && setStatus(answer.value.status));
  }, [invoke]);

  // The dialog closes on success only. After a refusal the code stays in the field and the failure
  // appears below it, so that the user can correct a typing mistake.
  async function submit(event: FormEvent) {
    event.preventDefault();
    setIsBusy(true);
    setFailure(null);
    // Spaces around a pasted code are cut off here, and the button judges the same trimmed text,
    // so a field of blanks cannot be sent.
    const answer = await invoke('identityReset', { label: defaultDeviceLabel(translator), code: code.trim() });
    // Released before the answer is looked at, or a refused code would leave the button disabled
    // for good.
    setIsBusy(false);
    if (!answer.ok) {
      setFailure(answer);
      return;
    }
    toast.success(t('reset.done'));
    closeDialog(); // during the set-up there is none, and the next step comes by itself
  }

  async function cancel() {
    setFailure(null);
    const answer = await invoke('cancelReset');
    if (!answer.ok) {
      setFailure(answer);
      return;
    }
    // Null makes `isOpen` false, so the cancel button goes, and the pending text gives way to the
    // usual lead without a second read. The form itself stays open.
    setStatus(null);
    toast.success(t('reset.cancelled'));
  }

  return (
    <form onSubmit={submit} className="flex w-full flex-col gap-3 text-left">
      {heading && <h2 className="text-center font-semibold text-title">{t('reset.title')}</h2>}
      <p className="text-body-sm text-muted">{t(status === 'pending' ? 'reset.pending' : 'reset.lead')}</p>
      <SecurityPageButton />
      <label htmlFor={id} className="font-medium text-body-sm">
        {t('reset.codeLabel')}
      </label>
      <TextInput
        id={id}
        autoFocus
        autoComplete="off"
        aria-describedby={`${id}-hint`}
        className="h-11 font-mono text-subtitle"
        value={code}
        onChange={({ target }) => {
          setCode(target.value);
          // The message belonged to the code as it was sent, so the first change to it takes the
          // message away.
          setFailure(null);
        }}
      />
      <Hint id={`${id}-hint`}>{t('reset.warn')}</Hint>
      <DialogFailure failure={failure} />
      {isExtra && isOpen && <Hint>{t('reset.cancelElsewhere')}</Hint>}
      <div className="flex flex-wrap justify-end gap-2">
        {!isExtra && isOpen && <Button onClick={cancel}>{t('reset.cancelRequest')}</Button>}
        <Button type="submit" variant="danger" disabled={isBusy || code.trim() === ''}>
          {t('reset.submit')}
        </Button>
      </div>
    </form>
  );
}
