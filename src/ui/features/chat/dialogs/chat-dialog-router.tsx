// Shows the open dialog of the chat. There is one at a time.
import { lazy, Suspense } from 'react';
import { LinkApproveDialog } from '../devices/link-approve-dialog';
import type { ChatDialogDescriptor } from '../store/chat-dialog';
import { useHvChatClientStore } from '../store/chat-store';
import {
  BlockConfirmation,
  DeleteConfirmation,
  LeaveConfirmation,
  RemoveMemberConfirmation,
  RevokeDeviceConfirmation,
} from './confirmations';
import { AddMembersDialog, RecreateGroupDialog, RenameGroupDialog } from './group-dialogs';
import { NewChatDialog } from './new-chat-dialog';
import { ReportDialog } from './report-dialog';
import { AcceptIdentityDialog, SafetyNumberDialog } from './safety-dialogs';

/**
 * Turns the one dialog descriptor in the chat store into the component that draws it.
 * ChatDialogRouter reads the descriptor, OpenDialog switches on its type and fills in defaults for
 * optional fields, and the three group dialogs take a detour through GroupDialog, which looks up
 * their conversation first. No open flag is kept here: a dialog goes away when the descriptor in
 * the store is cleared. The settings dialog is imported when it is first drawn, which is why the
 * router wraps its output in Suspense.
 */
const ChatSettingsDialog = lazy(async () => ({
  default: (await import('../settings/chat-settings-dialog')).ChatSettingsDialog,
}));

/**
 * The keys are the descriptor types themselves, so dialog.type indexes this table directly. The
 * three components must keep the same props, a conversation and nothing else.
 */
const GROUP_DIALOGS = { addMembers: AddMembersDialog, rename: RenameGroupDialog, recreate: RecreateGroupDialog };

function GroupDialog({ type, conversationId }: { type: keyof typeof GROUP_DIALOGS; conversationId: string }) {
  const conversation = useHvChatClientStore((state) => state.conversations[conversationId]);
  const Dialog = GROUP_DIALOGS[type];
  // The conversation is read live from the store. If it is missing there, nothing is drawn, so the
  // dialogs can rely on having one.
  return conversation && <Dialog conversation={conversation} />;
}

function OpenDialog({ dialog }: { dialog: ChatDialogDescriptor }) {
  switch (dialog.type) {
    case 'newChat':
      return <NewChatDialog group={dialog.group ?? false} />;
    case 'settings':
      return <ChatSettingsDialog tab={dialog.tab ?? 'profile'} />;
    case 'safety':
      return <SafetyNumberDialog accountId={dialog.accountId} />;
    case 'acceptIdentity':
      return <AcceptIdentityDialog accountId={dialog.accountId} conversationId={dialog.conversationId} />;
    case 'report':
      return (
        <ReportDialog
          conversationId={dialog.conversationId}
          accountId={dialog.accountId}
          messageId={dialog.messageId}
        />
      );
    case 'addMembers':
    case 'rename':
    case 'recreate':
      return <GroupDialog type={dialog.type} conversationId={dialog.conversationId} />;
    case 'leave':
      return <LeaveConfirmation dialog={dialog} />;
    case 'block':
      return <BlockConfirmation dialog={dialog} />;
    case 'removeMember':
      return <RemoveMemberConfirmation dialog={dialog} />;
    case 'deleteMessage':
      return <DeleteConfirmation dialog={dialog} />;
    case 'linkApprove':
      return <LinkApproveDialog code={dialog.code} preview={dialog.preview} />;
    case 'revokeDevice':
      return <RevokeDeviceConfirmation dialog={dialog} />;
  }
}

export function ChatDialogRouter() {
  // The key below is the type, so a dialog of another kind mounts anew with fresh form state.
  // Suspense has no fallback: nothing shows while the settings load.
  const dialog = useHvChatClientStore((state) => state.dialog);
  return (
    dialog && (
      <Suspense>
        <OpenDialog key={dialog.type} dialog={dialog} />
      </Suspense>
    )
  );
}
