// Collects people by their usernames.
import { X } from 'lucide-react';
import { displayLabel } from '../../../../shared/chat/label-check';
import type { HvChatUser } from '../../../../shared/chat/server-answers';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { CheckedName } from '../pieces/checked-name';
import { UserLookupField } from './user-lookup';

/**
 * Builds a list of people out of username lookups and shows them as chips that can be removed. The
 * list belongs to the parent: a found user or a removed chip leads to onChange with a new array,
 * which comes back as chosen. Present members and people already chosen go to the lookup as
 * excluded, so it turns them away, and account_id can serve as the key of a chip.
 */
type MemberPickerProps = {
  chosen: readonly HvChatUser[];
  onChange: (chosen: readonly HvChatUser[]) => void;
  /** Those who are members already. */
  members?: readonly string[];
  /**
   * Turned off where another field of the dialog should have the focus, as the group name does
   * when a new group is made.
   */
  autoFocus?: boolean;
};

/**
 * A chip is removed by comparing objects, not ids. This works as long as the parent hands back the
 * same user objects it got through onChange.
 */
export function MemberPicker({ chosen, onChange, members = [], autoFocus = true }: MemberPickerProps) {
  const { t } = useHvChatTranslator();
  return (
    <>
      <UserLookupField
        autoFocus={autoFocus}
        excluded={[...members, ...chosen.map(({ account_id }) => account_id)]}
        onFound={(user) => onChange([...chosen, user])}
      />
      {chosen.length > 0 && (
        <ul className="flex flex-wrap gap-1.5">
          {chosen.map((user) => (
            <li
              key={user.account_id}
              className="flex max-w-full items-center gap-1 rounded-full bg-selected py-1 pr-1 pl-3 text-caption"
            >
              <CheckedName name={user.display_name} className="truncate" />
              <button
                type="button"
                aria-label={t('newChat.removeChip', { name: displayLabel(user.display_name) })}
                onClick={() => onChange(chosen.filter((other) => other !== user))}
                className="flex size-5 shrink-0 items-center justify-center rounded-full hover:bg-pressed"
              >
                <X aria-hidden className="size-3" />
              </button>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
