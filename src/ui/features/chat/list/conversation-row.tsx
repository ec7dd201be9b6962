// One conversation in the list.
import { BellOff, Pin, TriangleAlert } from 'lucide-react';
import { type ComponentType, memo } from 'react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { cn } from '../../../kit/controls/class-names';
import { ContextMenuArea } from '../../../kit/controls/context-menu-area';
import { CountPill } from '../../../kit/icons/count-pill';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { DeliveryStatusGlyph } from '../bubble/message-status';
import { TypingDots } from '../bubble/typing-dots';
import { hueOf } from '../format/chat-names';
import { Avatar } from '../pieces/avatar';
import { CheckedName, spokenRiskSuffix } from '../pieces/checked-name';
import { ConversationMenu } from './conversation-menu';

/**
 * The label serves twice: as the name of the image and as the tooltip under the pointer.
 */
const Mark = ({
  Icon,
  label,
  className,
}: {
  /**
   * Has a capital letter because JSX would take a lower-case name for an HTML element.
   */
  Icon: ComponentType<{ className?: string }>;
  label: string;
  className?: string;
}) => (
  <span role="img" aria-label={label} title={label} className={cn('shrink-0 text-subtle', className)}>
    <Icon className="size-3.5" />
  </span>
);

/**
 * The texts arrive as finished strings. Strings are compared by value, so `memo` can skip a row
 * whose texts came out the same, even though the list has worked them out anew.
 */
export type ConversationRowProps = {
  conversation: HvChatConversationView;
  /**
   * As its author wrote it, for CheckedName and the spoken risk suffix to judge. The cleaned
   * `title` is what the avatar and the spoken label use.
   */
  rawTitle: string;
  title: string;
  preview: string;
  /** Takes the preview's place, unless something unread stands there. Empty without one. */
  draft: string;
  /**
   * Empty while nobody types. Otherwise it takes the second line before both draft and preview.
   */
  typing: string;
  time: string;
  isSelected: boolean;
  /**
   * True for one row at most, the one Tab leads to; the others get a tabIndex of -1 and are
   * reached by arrow keys or pointer.
   */
  isTabStop: boolean;
  /** Among the `count` options; null while the list also shows messages. */
  position: number | null;
  count: number;
  /**
   * Takes the id so that the list can pass one function to all rows. A new closure for each row
   * would differ at every render and defeat `memo`.
   */
  onOpen: (id: string) => void;
  onFocusRow: (id: string) => void;
};

/**
 * The second line shows the first that applies: who is typing, the draft if nothing is unread, or
 * the preview. So with two unread messages a draft gives way to the preview. The delivery glyph
 * stands only before a preview whose last message is an outgoing text.
 */
export const ConversationRow = memo(function ConversationRow(props: ConversationRowProps) {
  const { conversation, rawTitle, title, preview, draft, typing, time, isSelected, isTabStop, position, count } = props;
  const { onOpen, onFocusRow } = props;
  const translator = useHvChatTranslator();
  const { t, tp } = translator;
  const { conversation_id: id, kind, peer_account_id: peer, last_message: last, unread, state } = conversation;
  const isGroup = kind === 'group';
  // Both states lead to the same warning, once as a triangle beside the name and once in the
  // spoken label.
  const needsAttention = state === 'blocked_identity' || state === 'broken';
  // The button's aria-label replaces its content for screen readers, so what they should announce
  // has to be in here. Parts that do not apply are `false` and are filtered out before joining: a
  // title with three unread messages becomes two parts with one comma.
  const spoken = [
    title + spokenRiskSuffix(translator, rawTitle),
    needsAttention && t('list.needsAttention'),
    unread > 0 && tp('list.unreadCount', unread),
  ];
  // Only some rows are in the document at a time, so position and size have to be stated; a screen
  // reader could not count them. Without a position this is `false`, spreading it adds nothing,
  // and the row stays a plain button that marks the selection with `aria-current`.
  const asOption = position !== null && {
    role: 'option',
    'aria-selected': isSelected,
    'aria-posinset': position,
    'aria-setsize': count,
  };

  // The ring colour comes from the peer's id in a direct conversation, and from the conversation's
  // own id in a group or when there is no peer. The count looks muted only if the conversation is
  // muted and holds no unread mention: a mention breaks through. Focus is reported to the list,
  // which moves its tab stop along.
  return (
    <ContextMenuArea content={<ConversationMenu conversation={conversation} />}>
      <button
        type="button"
        data-conversation={id}
        aria-label={spoken.filter(Boolean).join(', ')}
        aria-current={position === null && isSelected ? true : undefined}
        {...asOption}
        tabIndex={isTabStop ? 0 : -1}
        onClick={() => onOpen(id)}
        onFocus={() => onFocusRow(id)}
        className={cn(
          'mx-2 flex h-[72px] w-[calc(100%-16px)] items-center gap-3 rounded-lg px-2.5 text-left outline-offset-[-2px]',
          isSelected ? 'bg-selected' : 'hover:bg-hover',
        )}
      >
        <Avatar name={title} ring={hueOf((!isGroup && peer) || id)} group={isGroup} />
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-1.5">
            <span className={cn('flex min-w-0 items-center text-body', unread > 0 ? 'font-semibold' : 'font-medium')}>
              <CheckedName name={rawTitle} className="truncate" />
            </span>
            {conversation.pinned && <Mark Icon={Pin} label={t('list.pinned')} />}
            {conversation.muted && <Mark Icon={BellOff} label={t('list.muted')} />}
            {needsAttention && <Mark Icon={TriangleAlert} label={t('list.needsAttention')} className="text-warning" />}
          </span>
          <span className="mt-0.5 flex items-center gap-1 text-body-sm text-muted">
            {typing ? (
              <span className="flex min-w-0 items-center gap-1.5 text-accent-text">
                <TypingDots />
                <span className="truncate">{typing}</span>
              </span>
            ) : draft && unread === 0 ? (
              <bdi className="truncate text-accent-text">{draft}</bdi>
            ) : (
              <>
                {last?.outgoing && last.kind === 'text' && (
                  <DeliveryStatusGlyph status={last.status} label={t(`status.${last.status}`)} size={14} />
                )}
                <bdi className="truncate">{preview}</bdi>
              </>
            )}
          </span>
        </span>
        <span className="flex min-w-11 shrink-0 flex-col items-end gap-1.5 whitespace-nowrap text-micro">
          <span className={unread > 0 ? 'font-medium text-accent-text' : 'text-muted'}>{time}</span>
          <span aria-hidden className="flex h-5 items-center">
            <CountPill
              count={unread}
              isMuted={conversation.muted && conversation.mention_unread === 0}
              isMention={conversation.mention_unread > 0}
              className="bg-accent-fill"
            />
          </span>
        </span>
      </button>
    </ContextMenuArea>
  );
});
