// Finds a person by the exact username. There is no partial search.
import { type ReactNode, useId, useState } from 'react';
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatUser } from '../../../../shared/chat/server-answers';
import { Button } from '../../../kit/controls/button';
import { useAppStore } from '../../../state/store/app-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { hueOf } from '../format/chat-names';
import { normalizeUsername, usernameProblem } from '../format/typed-names';
import { Avatar } from '../pieces/avatar';
import { CheckedName } from '../pieces/checked-name';
import { DialogFailure, Hint } from '../pieces/form-rows';
import { UsernameInput } from '../pieces/username-input';
import { useSlotInvoke, useStillCurrent } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { addFoundUser } from '../store/people';

/**
 * Looks up one person by username and hands the result to the parent; PersonCard draws such a
 * person. The typed text is normalised and checked at each change, and find runs only for a valid
 * name while no other lookup is pending. An answer ends as a failure, as a note (nobody found, the
 * user's own account, somebody excluded) or as a call of onFound, after which the field is
 * emptied. What becomes of the person found is up to the parent.
 */
export const PersonCard = ({ user, trailing }: { user: HvChatUser; trailing?: ReactNode }) => (
  <div className="flex items-center gap-3 rounded-lg border border-line bg-sunken px-3 py-2.5">
    <Avatar name={user.display_name} ring={hueOf(user.account_id)} size={40} />
    <span className="min-w-0 flex-1">
      <span className="flex items-center font-medium text-body-sm">
        <CheckedName name={user.display_name} badge="text" className="truncate" />
      </span>
      {user.username && <span className="block truncate text-caption text-muted">@{user.username}</span>}
    </span>
    {trailing}
  </div>
);

type UserLookupFieldProps = {
  onFound: (user: HvChatUser) => void;
  /**
   * Account ids, not usernames. They are compared with the answer, so a lookup is sent for an
   * excluded person too.
   */
  excluded: readonly string[];
  autoFocus?: boolean;
  /** In the empty field. */
  onEnter?: () => void;
};

export function UserLookupField({ onFound, excluded, autoFocus = true, onEnter }: UserLookupFieldProps) {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const isStillCurrent = useStillCurrent();
  const me = useHvChatClientStore(({ status }) => status.accountId);
  const hasOwnServer = useAppStore(({ appInfo }) => appInfo.hasOwnServer);
  const id = useId();
  const [username, setUsername] = useState('');
  // Kept apart from failure: a note is an ordinary answer, put into a status region that screen
  // readers announce, while a failure means that the lookup itself did not work.
  const [note, setNote] = useState('');
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const problem = usernameProblem(username);
  // The empty field is ruled out by its own test, whatever usernameProblem says of it.
  const isReady = username !== '' && problem === null && !isBusy;

  async function find() {
    // Enter calls find without the button, so disabling the button is not enough to keep out a
    // second lookup or an invalid name.
    if (!isReady) return;
    setIsBusy(true);
    setNote('');
    setFailure(null);
    const answer = await invoke('lookupUser', username);
    // After a change of account the answer belongs to the former one, so neither a note nor a
    // found person is taken from it.
    if (!isStillCurrent()) return;
    setIsBusy(false);
    // The order of the tests decides on the note. A success without a value means that nobody has
    // this name. The own account is tested before excluded, because the members of a group include
    // the user, who would otherwise read 'already' instead of 'self'.
    if (!answer.ok) setFailure(answer);
    else if (!answer.value) setNote(t('newChat.notFound', { name: username }));
    else if (answer.value.account_id === me) setNote(t('newChat.self'));
    else if (excluded.includes(answer.value.account_id)) setNote(t('newChat.already'));
    else {
      addFoundUser(answer.value);
      onFound(answer.value);
      // The empty field makes the next Enter go to onEnter. In the dialog for a new chat the first
      // Enter thus finds the person and the second one starts the conversation.
      setUsername('');
    }
  }

  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex gap-2">
        <UsernameInput
          aria-label={t('newChat.usernameLabel')}
          aria-describedby={`${id}-hint`}
          placeholder={t('newChat.usernamePlaceholder')}
          maxLength={HVCHAT_LIMITS.usernameInputMax}
          autoFocus={autoFocus}
          value={username}
          onChange={({ target }) => {
            setUsername(normalizeUsername(target.value));
            // The note and the failure speak of the name looked up before, so they go as soon as
            // the text is edited.
            setNote('');
            setFailure(null);
          }}
          onKeyDown={(event) => {
            // Enter also confirms a composition of an input method, and that press must not start
            // a lookup.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
            // Keeps Enter from having its default effect in the browser as well, such as
            // submitting a form around the field.
            event.preventDefault();
            if (username === '') onEnter?.();
            else void find();
          }}
        />
        <Button disabled={!isReady} onClick={find}>
          {t('newChat.find')}
        </Button>
      </div>
      {username.length >= 2 && problem && <Hint id={`${id}-hint`}>{t(`username.${problem}`)}</Hint>}
      {hasOwnServer && <Hint>{t('newChat.sameServer')}</Hint>}
      <p role="status" className="text-caption text-muted empty:hidden">
        {note}
      </p>
      <DialogFailure failure={failure} />
    </div>
  );
}
