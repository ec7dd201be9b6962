// Changes a group: its members, its name, or the whole of it.
import { useState } from 'react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import type { HvChatUser } from '../../../../shared/chat/server-answers';
import { Button } from '../../../kit/controls/button';
import { Checkbox } from '../../../kit/controls/checkbox';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { rawNameOf } from '../format/chat-names';
import { ChatDialog, type ChatDialogProps } from '../pieces/chat-dialog';
import { CheckedName } from '../pieces/checked-name';
import { DialogFailure } from '../pieces/form-rows';
import { recreateGroup } from '../store/account-data';
import { useSlotInvoke } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { GroupNameField } from './group-name-field';
import { MemberPicker } from './member-picker';
import { closeDialog, useChatAction } from './use-chat-action';

/**
 * Draws the three dialogs that change an existing group, each inside GroupFrame, which supplies
 * the cancel and action buttons and the failure row. A dialog keeps its draft in local state,
 * works out whether its action may run, and passes the promise of its request to run from
 * useChatAction. On success run closes the dialog; on failure the dialog stays open with the draft
 * intact and the failure below the form.
 */
type GroupProps = { conversation: HvChatConversationView };
/**
 * The props onClose and footer are left out because GroupFrame sets them itself. The rest of what
 * ChatDialog accepts, such as size, can be given and is passed through.
 */
type GroupFrameProps = Omit<ChatDialogProps, 'onClose' | 'footer'> & {
  action: string;
  canRun: boolean;
  onRun: () => void;
  failure: ReturnType<typeof useChatAction>['failure'];
};

/**
 * Only the action button obeys canRun. Cancel stays usable during a request, and closing the
 * dialog does not call back a request already sent.
 */
function GroupFrame({ action, canRun, onRun, failure, children, ...dialog }: GroupFrameProps) {
  const { t } = useHvChatTranslator();
  return (
    <ChatDialog
      {...dialog}
      onClose={closeDialog}
      footer={
        <>
          <Button onClick={closeDialog}>{t('common.cancel')}</Button>
          <Button variant="primary" disabled={!canRun} onClick={onRun}>
            {action}
          </Button>
        </>
      }
    >
      {children}
      <DialogFailure failure={failure} />
    </ChatDialog>
  );
}

/**
 * The ids of the present members go to the picker, so that somebody who is already in the group is
 * turned away at the lookup, before a request to add is made.
 */
export function AddMembersDialog({ conversation: { conversation_id: id, members } }: GroupProps) {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const { isBusy, failure, run } = useChatAction();
  const [chosen, setChosen] = useState<readonly HvChatUser[]>([]);
  // Whole users are kept in the state because the chips show their names; the request takes only
  // their ids.
  const accounts = chosen.map(({ account_id }) => account_id);
  return (
    <GroupFrame
      title={t('details.addMembers')}
      description={t('newChat.groupDesc')}
      action={t('details.add')}
      canRun={!isBusy && chosen.length > 0}
      onRun={() => void run(invoke('addMembers', id, accounts))}
      failure={failure}
    >
      <MemberPicker chosen={chosen} onChange={setChosen} members={members.map(({ account_id }) => account_id)} />
    </GroupFrame>
  );
}

export function RenameGroupDialog({ conversation }: GroupProps) {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const { failure, run } = useChatAction();
  // Copied once, on mount: a title that changes in the store later does not overwrite what the
  // user is typing. A group without a title starts with an empty field.
  const [title, setTitle] = useState(conversation.title ?? '');
  // Blanks alone do not count as a name. Enter in the field bypasses the button, so it has to test
  // this value too.
  const canRun = title.trim() !== '';
  // The title is trimmed only here, so the field keeps the blanks while typing: '  Team ' is sent
  // as 'Team'.
  const save = () => void run(invoke('setConversationTitle', conversation.conversation_id, title.trim()));
  return (
    <GroupFrame title={t('details.rename')} action={t('common.save')} canRun={canRun} onRun={save} failure={failure}>
      <GroupNameField value={title} onChange={setTitle} onEnter={() => canRun && save()} />
    </GroupFrame>
  );
}

/**
 * The state lists those to leave out, not those to keep, so an untouched form sends an empty list.
 * In a group of A, B and C, where A is the user, there are boxes for B and C, and ticking B calls
 * recreateGroup with [B]. Unticking filters the id out again.
 */
export function RecreateGroupDialog({ conversation }: GroupProps) {
  const { t } = useHvChatTranslator();
  const { isBusy, failure, run } = useChatAction();
  const me = useHvChatClientStore(({ status }) => status.accountId);
  const users = useHvChatClientStore((state) => state.users);
  const [leftOut, setLeftOut] = useState<readonly string[]>([]);
  // The user's own account gets no box, so nobody can leave themselves out of the group they are
  // recreating.
  const others = conversation.members.filter(({ account_id }) => account_id !== me);
  return (
    <GroupFrame
      size="md"
      title={t('recreate.title')}
      description={t('recreate.desc')}
      action={t('banner.broken.action')}
      canRun={!isBusy}
      onRun={() => void run(recreateGroup(conversation.conversation_id, leftOut))}
      failure={failure}
    >
      <fieldset className="flex flex-col gap-2">
        <legend className="mb-2 font-medium text-body-sm">{t('recreate.excludeLabel')}</legend>
        {others.map(({ account_id: id }) => (
          // biome-ignore lint/a11y/noLabelWithoutControl: the box inside is a button, which a label may hold
          <label key={id} className="flex items-center gap-2.5 text-body-sm">
            <Checkbox
              checked={leftOut.includes(id)}
              onCheckedChange={(isOn) => setLeftOut(isOn ? [...leftOut, id] : leftOut.filter((other) => other !== id))}
            />
            <CheckedName name={rawNameOf(users, id, t('list.unknownPerson'))} />
          </label>
        ))}
      </fieldset>
    </GroupFrame>
  );
}
