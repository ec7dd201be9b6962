// The members that an "@" may mean. The field keeps the focus; it tells which one is highlighted.
import type { HvChatUser } from '../../../../shared/chat/server-answers';
import { cn } from '../../../kit/controls/class-names';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { hueOf } from '../format/chat-names';
import { Avatar } from '../pieces/avatar';
import { CheckedName } from '../pieces/checked-name';

export const optionId = (listId: string, index: number) => `${listId}-${index}`;

export type MentionListProps = {
  id: string;
  people: readonly HvChatUser[];
  highlighted: number;
  onPick: (user: HvChatUser) => void;
};

export function MentionList({ id, people, highlighted, onPick }: MentionListProps) {
  const { t } = useHvChatTranslator();
  return (
    <div
      id={id}
      role="listbox"
      aria-label={t('composer.mentionList')}
      className="absolute bottom-full left-0 z-10 mb-2 w-72 rounded-lg bg-raised p-1 shadow-menu"
    >
      {people.map((user, index) => (
        // biome-ignore lint/a11y/useFocusableInteractive: the field keeps the focus
        <div
          key={user.account_id}
          id={optionId(id, index)}
          role="option"
          aria-selected={index === highlighted}
          onPointerDown={(event) => {
            event.preventDefault();
            onPick(user);
          }}
          className={cn('flex items-center gap-2.5 rounded-sm px-2 py-1.5', index === highlighted && 'bg-hover')}
        >
          <Avatar name={user.display_name} ring={hueOf(user.account_id)} size={28} />
          <span className="min-w-0 flex-1 truncate text-body-sm">
            <CheckedName name={user.display_name} />
          </span>
          <span className="text-caption text-muted">@{user.username}</span>
        </div>
      ))}
    </div>
  );
}
