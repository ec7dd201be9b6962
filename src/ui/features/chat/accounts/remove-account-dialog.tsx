// Signs an added chat account out on this computer.
import { useEffect, useState } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { type HvChatAccountEntry, hvChatUnsentTotal } from '../../../../shared/chat/hvchat-state';
import { displayLabel } from '../../../../shared/chat/label-check';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../kit/controls/checkbox';
import { toast } from '../../../logic/toasts/toast-queue';
import { setHvChatDialog } from '../../../state/chat/accounts-extension';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { AccountMonogram, useAccountEntry } from '../pieces/account-marks';
import { ChatDialog } from '../pieces/chat-dialog';
import { CheckedName, LabelInText } from '../pieces/checked-name';
import { AccountErrorLine } from './account-error-line';
import { accountErrorText, invokeAccountRequest, isPinProblem } from './account-requests';
import { AppLockPinField, useLockSecret } from './lock-secret-field';

/**
 * Clears whichever chat dialog is open, not this one in particular, so callers that have waited
 * must first check what is shown.
 */
const close = () => setHvChatDialog(null);

/**
 * Splits the lookup from the dialog itself, so that the inner component can rely on an account
 * being there and its state goes when the account does.
 */
export function RemoveAccountDialog({ slot }: { slot: string }) {
  const account = useAccountEntry(slot);
  // Closing changes a store, which must not happen while rendering. Until the effect has run, the
  // missing account is returned and nothing is drawn.
  useEffect(() => {
    if (!account) close(); // it was signed out elsewhere
  }, [account]);
  return account && <OpenDialog account={account} />;
}

function OpenDialog({ account }: { account: HvChatAccountEntry }) {
  const translator = useHvChatTranslator();
  const { t, tp } = translator;
  const { slot, label, username, role } = account;
  // The selector gives a plain number, so other changes in the account's state do not draw the
  // dialog again. A slot without a state counts as 0, which leaves the warning out.
  const unsent = useHvChatShellStore(({ states }) => {
    const state = states[slot];
    return state ? hvChatUnsentTotal(state.unsent) : 0;
  });
  // A missing state becomes false here. The warning that depends on it also needs the box to be
  // ticked, as the key is at stake when local data is deleted.
  const holdsKey = useHvChatShellStore(({ states }) => states[slot]?.holdsAik === true);
  const [deleteLocalData, setDeleteLocalData] = useState(false);
  // The secret is asked for while the box is ticked. Unticked, `given` is null and an empty field
  // does not hold the button back, even if something was typed before.
  const secret = useLockSecret(deleteLocalData);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  // For the primary account the dialog just explains the refusal: the action button, the box and
  // the secret field are all left out.
  const isPrimary = role === 'primary';

  // Sends the request and then sorts out where its result belongs, since the dialog can be closed
  // while the answer is still on its way.
  async function remove() {
    setIsBusy(true);
    setFailure(null);
    const answer = await invokeAccountRequest('hvchat:removeAccount', slot, { deleteLocalData, pin: secret.given });
    setIsBusy(false);
    // Read afresh from the store, because values from the render may be out of date after the
    // wait. If the dialog for slot A was closed and one for slot B opened meanwhile, the type
    // matches but the slot does not, so B stays open.
    const { dialog } = useHvChatShellStore.getState();
    const isStillShown = dialog?.type === 'remove' && dialog.slot === slot;
    if (answer.ok) {
      toast.success(t('accounts.removeDone', { label: displayLabel(label) }));
      if (isStillShown) close(); // another one may be open by now
      return;
    }
    setFailure(answer);
    // Empties the field and puts the focus back. The failure stays set, so the field is marked
    // invalid, and the button waits for a new secret.
    if (isPinProblem(answer)) secret.reject();
    // The error line inside the dialog can no longer be seen, so a toast has to carry the text.
    if (!isStillShown) toast.error(accountErrorText(translator, answer, { max: 0, label }));
  }

  return (
    <ChatDialog
      size="md"
      onClose={close}
      title={<LabelInText text={(name) => t('accounts.removeTitle', { label: name })} label={label} />}
      footer={
        <>
          <Button onClick={close}>{t('common.cancel')}</Button>
          {!isPrimary && (
            <Button variant="danger" disabled={isBusy || secret.isMissing} onClick={remove}>
              {t('accounts.removeAction')}
            </Button>
          )}
        </>
      }
    >
      <div className="flex items-center gap-3">
        <AccountMonogram account={account} size={32} />
        <div className="min-w-0">
          <p className="flex items-center font-medium text-body-sm">
            <CheckedName name={label} badge="text" className="truncate" />
          </p>
          {username && <p className="text-caption text-muted">@{username}</p>}
        </div>
      </div>
      <p className="text-body-sm text-muted">{t(isPrimary ? 'accounts.err.primary_account' : 'accounts.removeBody')}</p>
      {!isPrimary && (
        <>
          {unsent > 0 && <Callout tone="warning">{tp('accounts.removeUnsent', unsent)}</Callout>}
          <LabelledCheckbox
            label={t('accounts.removeDelete')}
            hint={t('accounts.removeDeleteHint')}
            checked={deleteLocalData}
            onChange={(next) => {
              setDeleteLocalData(next);
              // The failure belonged to the earlier choice. If it stayed, ticking the box again
              // would bring back the secret field already marked as wrong.
              setFailure(null);
            }}
          />
          {deleteLocalData && holdsKey && (
            <Callout live tone="warning">
              {t('ended.identityReset.wipeConfirm.body')}
            </Callout>
          )}
          {secret.isNeeded && (
            <AppLockPinField
              field={secret.field}
              value={secret.value}
              onChange={secret.setValue}
              invalid={failure !== null && isPinProblem(failure)}
            />
          )}
          <AccountErrorLine text={failure && accountErrorText(translator, failure, { max: 0, label })} />
        </>
      )}
    </ChatDialog>
  );
}
