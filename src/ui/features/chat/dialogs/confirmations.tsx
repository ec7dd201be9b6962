// The questions before something is left, blocked, removed or deleted.
import { displayLabel } from '../../../../shared/chat/label-check';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { ChatConfirmDialog } from '../pieces/chat-dialog';
import { usePersonName } from '../pieces/use-person-name';
import { loadDevices, setAccountBlocked } from '../store/account-data';
import type { ChatDialogDescriptor } from '../store/chat-dialog';
import { useHvChatClientStore } from '../store/chat-store';
import { toastChatError } from '../store/error-text';
import { currentToken, isStillCurrent } from '../store/generation';
import { deleteChatMessage } from '../store/message-changes';
import { findMessage } from '../store/message-order';
import { type ChatOperation, invokeForSlot, type OperationArguments } from '../store/requests';
import { closeDialog } from './use-chat-action';

/**
 * Asks for confirmation before a chat action and starts the action on consent. Each component
 * takes its descriptor, words a ChatConfirmDialog from it and does the work in onConfirm: leaving,
 * removing and revoking go through the local request helper, while blocking and deleting call
 * store functions of their own. The request helper reports a failure by toast, not inside the
 * dialog. Of picks one member out of the descriptor union, so Of<'block'> carries accountId and
 * blocked with their exact types.
 */
type Of<Type extends ChatDialogDescriptor['type']> = { dialog: Extract<ChatDialogDescriptor, { type: Type }> };

/** Tells of a failure as long as its account is shown. */
async function request<Operation extends ChatOperation>(operation: Operation, ...args: OperationArguments<Operation>) {
  // Taken before the wait, so the operation goes to the slot that was shown at the click, and the
  // answer can be matched against the slot shown later.
  const token = currentToken();
  const answer = await invokeForSlot(token.slot, operation, ...args);
  // The answer is not returned, so callers cannot tell success from failure. A failure that
  // arrives after a change of account is dropped without a toast.
  if (!answer.ok && isStillCurrent(token)) toastChatError(answer);
}

export function LeaveConfirmation({ dialog: { conversationId } }: { dialog: { conversationId: string } }) {
  const { t } = useHvChatTranslator();
  return (
    <ChatConfirmDialog
      danger
      title={t('leave.title')}
      body={t('leave.body')}
      confirmLabel={t('details.leave')}
      onClose={closeDialog}
      onConfirm={() => request('leaveConversation', conversationId)}
    />
  );
}

/**
 * The blocked flag is the state asked for, not the present one. With true the question is about
 * blocking and painted as dangerous, with false it is about unblocking, and the same value goes on
 * to setAccountBlocked.
 */
export function BlockConfirmation({ dialog: { accountId, blocked } }: Of<'block'>) {
  const { t } = useHvChatTranslator();
  const name = usePersonName(accountId);
  return (
    <ChatConfirmDialog
      danger={blocked}
      title={t(blocked ? 'block.title' : 'block.unTitle', { name })}
      body={t(blocked ? 'block.body' : 'block.unBody')}
      confirmLabel={t(blocked ? 'details.block' : 'details.unblock')}
      onClose={closeDialog}
      onConfirm={() => setAccountBlocked(accountId, blocked)}
    />
  );
}

export function RemoveMemberConfirmation({ dialog: { conversationId, accountId } }: Of<'removeMember'>) {
  const { t } = useHvChatTranslator();
  const name = usePersonName(accountId);
  return (
    <ChatConfirmDialog
      danger
      title={t('removeMember.title', { name })}
      body={t('removeMember.body')}
      confirmLabel={t('details.remove')}
      onClose={closeDialog}
      onConfirm={() => request('removeMember', conversationId, accountId)}
    />
  );
}

export function DeleteConfirmation({ dialog: { conversationId, messageId, forAll } }: Of<'deleteMessage'>) {
  const { t } = useHvChatTranslator();
  // If no message is found, the optional reads below give undefined and the wording falls back to
  // localBody.
  const message = useHvChatClientStore(({ threads }) => findMessage(threads[conversationId]?.messages, messageId));
  // This choice counts only for a localOnly message: with maybeStored it reads unsureBody, without
  // it unsentBody. A message that is not localOnly gets localBody, and forAll overrides all three
  // with allBody.
  const unsent = message?.maybeStored ? 'deleteMessage.unsureBody' : 'deleteMessage.unsentBody';
  const local = message?.localOnly ? unsent : 'deleteMessage.localBody';
  return (
    <ChatConfirmDialog
      danger
      title={t(forAll ? 'deleteMessage.allTitle' : 'deleteMessage.localTitle')}
      body={t(forAll ? 'deleteMessage.allBody' : local)}
      confirmLabel={t('common.delete')}
      onClose={closeDialog}
      onConfirm={() => deleteChatMessage(conversationId, messageId, forAll)}
    />
  );
}

export function RevokeDeviceConfirmation({ dialog: { device } }: Of<'revokeDevice'>) {
  const { t } = useHvChatTranslator();

  async function revoke() {
    // A token of its own, since the one inside request is not handed out. It keeps the reload
    // below from running for an account that the user has switched to meanwhile.
    const token = currentToken();
    await request('revokeDevice', device.device_id);
    // Because request swallows its result, the device list is reloaded after a failed revocation
    // as well as after a successful one.
    if (isStillCurrent(token)) void loadDevices();
  }

  return (
    <ChatConfirmDialog
      danger
      title={t('revoke.title', { label: displayLabel(device.label) })}
      body={t('revoke.body')}
      confirmLabel={t('settings.revoke')}
      onClose={closeDialog}
      onConfirm={revoke}
    />
  );
}
