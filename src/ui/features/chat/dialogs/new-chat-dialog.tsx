// Starts a conversation with one person, or a group.
import { useState } from 'react';
import type { HvChatUser } from '../../../../shared/chat/server-answers';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { ChatDialog } from '../pieces/chat-dialog';
import { DialogFailure } from '../pieces/form-rows';
import { startConversation } from '../store/account-data';
import { GroupNameField } from './group-name-field';
import { MemberPicker } from './member-picker';
import { closeDialog, useChatAction } from './use-chat-action';
import { PersonCard, UserLookupField } from './user-lookup';

/**
 * Starts a direct conversation or a group from one dialog with two forms. The group prop only sets
 * the form shown at first; after that isGroup decides on the form, the texts, the test for
 * completeness and the arguments of startConversation. The found person, the members and the title
 * are kept here side by side, so they survive switching between the forms. The request goes
 * through run, which closes the dialog on success and shows a failure otherwise.
 */
export function NewChatDialog({ group }: { group: boolean }) {
  const { t } = useHvChatTranslator();
  const { isBusy, failure, setFailure, run } = useChatAction();
  const [isGroup, setIsGroup] = useState(group);
  const [person, setPerson] = useState<HvChatUser | null>(null);
  const [members, setMembers] = useState<readonly HvChatUser[]>([]);
  const [title, setTitle] = useState('');
  // A group needs a name that is not blank and at least one member besides the user, so a group
  // with a single chosen person is allowed. A direct conversation needs a found person.
  const isComplete = isGroup ? members.length > 0 && title.trim() !== '' : person !== null;

  function start() {
    // The button is disabled in these cases, but Enter in the empty lookup field calls start
    // directly and needs the same test.
    if (isBusy || !isComplete) return;
    if (isGroup) {
      const accounts = members.map(({ account_id }) => account_id);
      // Only a group passes a title. The branch for a direct conversation sends a list with one id
      // and tests person again, since the type does not follow from isComplete.
      void run(startConversation('group', accounts, title.trim()));
    } else if (person) void run(startConversation('direct', [person.account_id]));
  }

  return (
    <ChatDialog
      onClose={closeDialog}
      title={t(isGroup ? 'newChat.groupTitle' : 'newChat.title')}
      description={t(isGroup ? 'newChat.groupDesc' : 'newChat.desc')}
      footer={
        <>
          <Button
            variant="ghost"
            className="mr-auto"
            onClick={() => {
              setIsGroup(!isGroup);
              // A failure belongs to the form that was sent, so it must not stay under the other
              // one.
              setFailure(null);
            }}
          >
            {t(isGroup ? 'newChat.switchDirect' : 'newChat.switchGroup')}
          </Button>
          <Button onClick={closeDialog}>{t('common.cancel')}</Button>
          <Button variant="primary" disabled={isBusy || !isComplete} onClick={start}>
            {t(isGroup ? 'newChat.createGroup' : 'newChat.start')}
          </Button>
        </>
      }
    >
      {isGroup ? (
        <>
          <GroupNameField value={title} onChange={setTitle} />
          <MemberPicker chosen={members} onChange={setMembers} autoFocus={false} />
        </>
      ) : (
        <>
          <UserLookupField onFound={setPerson} excluded={[]} onEnter={start} />
          {person && <PersonCard user={person} />}
        </>
      )}
      <DialogFailure failure={failure} />
    </ChatDialog>
  );
}
