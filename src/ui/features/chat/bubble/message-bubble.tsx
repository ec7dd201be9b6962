// One message. It is drawn again only when it, or a name in it, changes.
import { Ban, Ellipsis, Reply, ShieldAlert, SmilePlus } from 'lucide-react';
import { type FocusEvent, type MouseEvent, memo, type ReactNode, useId, useState } from 'react';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { formatClock } from '../format/chat-dates';
import { displayNameOf, hueOf, messageTime, rawNameOf } from '../format/chat-names';
import { Avatar } from '../pieces/avatar';
import { CheckedName, spokenRiskSuffix } from '../pieces/checked-name';
import { usePersonName } from '../pieces/use-person-name';
import { type ChatMessage, useHvChatClientStore } from '../store/chat-store';
import { FailedNote, PendingNote, ReactionsRow } from './message-notes';
import { MessageQuote } from './message-quote';
import { DeliveryStatusGlyph, statusText, statusWithReaders } from './message-status';
import { MessageText } from './message-text';

/**
 * Measured from the corner of the viewport, as both the pointer position and the button's box are.
 */
export type MenuPoint = { readonly x: number; readonly y: number };
/** What the thread does for its messages. It must stay the same object, or all bubbles are drawn again. */
export type BubbleActions = {
  readonly jump: (target: ChatMessage) => void;
  readonly reply: (message: ChatMessage) => void;
  /**
   * Reached from the toolbar, with the corner under its button, and from a right click, with the
   * pointer's position.
   */
  readonly openMenu: (message: ChatMessage, point: MenuPoint) => void;
  readonly openPicker: (message: ChatMessage, point: MenuPoint) => void;
};

export type MessageBubbleProps = {
  message: ChatMessage;
  /**
   * Opens a run of messages: it gets more space above and, in a group, the sender's name.
   */
  first: boolean;
  /**
   * Ends a run: it gets more space below, the avatar in a group, and the bubble's narrowed corner.
   */
  last: boolean;
  group: boolean;
  /**
   * Undefined when the answered message is not at hand. The quote is drawn all the same and has to
   * cope with that.
   */
  replyTarget: ChatMessage | undefined;
  highlighted: boolean;
  /**
   * Matters just for the note under a failed message.
   */
  canSend: boolean;
  actions: BubbleActions;
};

/**
 * Keeps its width when empty, so the bubbles of a run line up although one of them has the avatar.
 */
const AvatarColumn = ({ children }: { children?: ReactNode }) => (
  <span className="w-7 shrink-0 self-end pb-px">{children}</span>
);

const hasSelection = () => (window.getSelection()?.toString() ?? '') !== '';

/** The names in a group of those who have read a message, in one text: it is compared as a whole. */
const useReaders = ({ outgoing, read_by }: ChatMessage, group: boolean) =>
  useHvChatClientStore(({ users }) =>
    outgoing && group
      ? read_by
          .map((id) => displayNameOf(users, id, ''))
          .filter(Boolean)
          .join('\n')
      : '',
  );

/**
 * The toolbar is invisible rather than absent, so it keeps its place and the bubble does not move
 * when it appears. It shows while the pointer is over the row or the focus is inside it.
 */
function Tools({ message, actions }: Pick<MessageBubbleProps, 'message' | 'actions'>) {
  const { t } = useHvChatTranslator();
  // `currentTarget` is the button even when the click lands on its icon, so the point does not
  // depend on where it was hit.
  const boxOf = ({ currentTarget }: MouseEvent<HTMLElement>) => currentTarget.getBoundingClientRect();
  return (
    <div
      role="toolbar"
      aria-label={t('msg.actions')}
      data-part="tools"
      className="invisible flex shrink-0 self-center rounded-md border border-line bg-raised p-0.5 shadow-low group-focus-within/row:visible group-hover/row:visible"
    >
      <Button
        variant="ghost"
        size="icon-xs"
        aria-label={t('msg.react')}
        onClick={(event) => actions.openPicker(message, { x: boxOf(event).left, y: boxOf(event).top })}
      >
        <SmilePlus aria-hidden />
      </Button>
      <Button variant="ghost" size="icon-xs" aria-label={t('msg.reply')} onClick={() => actions.reply(message)}>
        <Reply aria-hidden />
      </Button>
      <Button
        variant="ghost"
        size="icon-xs"
        aria-label={t('msg.more')}
        onClick={(event) => actions.openMenu(message, { x: boxOf(event).left, y: boxOf(event).bottom })}
      >
        <Ellipsis aria-hidden />
      </Button>
    </div>
  );
}

/**
 * `memo` compares the properties one by one by identity, so a message must be replaced, not
 * changed in place, to be drawn again. Names come from the store through the hooks below and can
 * redraw the bubble without new properties.
 */
export const MessageBubble = memo(function MessageBubble(props: MessageBubbleProps) {
  const { message, first, last, group, replyTarget, highlighted, canSend, actions } = props;
  const translator = useHvChatTranslator();
  const { t, lang } = translator;
  // Ties the article to its text and its status through `aria-describedby`, with ids that differ
  // between bubbles.
  const id = useId();
  const [isUnfolded, setIsUnfolded] = useState(false);
  const [hasFocus, setHasFocus] = useState(false);
  const sender = message.sender_account_id;
  // The unaltered name goes to the parts that check it for risks, while `name` serves the label,
  // the avatar and the note.
  const rawName = useHvChatClientStore(({ users }) => rawNameOf(users, sender, t('list.unknownPerson')));
  const name = usePersonName(sender);
  // Turns the joined text back into a list. The filter is needed because splitting an empty text
  // gives one empty entry, which would count as a reader.
  const readers = useReaders(message, group).split('\n').filter(Boolean);

  const isOwn = message.outgoing;
  // Own messages are left out here and in the next line, so neither mark can appear on them.
  const isBlocked = !isOwn && message.from_blocked;
  const isPending = !isOwn && message.identity_pending;
  const isDeleted = message.kind === 'deleted';
  // Unfolding is remembered in this bubble alone, so a blocked message is folded again when it is
  // mounted anew.
  const isFolded = isBlocked && !isUnfolded;
  const time = formatClock(lang, messageTime(message));
  // What can be focused inside the bubble joins the Tab order just while the row has the focus.
  // Otherwise Tab would stop at the links and buttons of all messages on the way.
  const tabIndex = hasFocus ? 0 : -1;
  // Applies to messages that exist only locally, and doubt comes before holding: one that is both
  // uncertain and held gives 'confirming'. With neither it is undefined, and for other messages
  // falsy, so `data-send` is left out.
  const sendState = message.localOnly && (message.uncertain ? 'confirming' : message.held ? 'held' : undefined);

  // Shared by the folded and the full form, so focus, spacing and the thread's way of finding a
  // message by its attribute work alike in both.
  const row = {
    tabIndex: -1,
    'data-message': message.client_msg_id,
    onFocus: () => setHasFocus(true),
    // React lets blur bubble, so this also runs when the focus moves between two buttons of the
    // row. The row then still contains the new target and stays active. When the focus leaves the
    // page the target is null, which counts as outside.
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => setHasFocus(currentTarget.contains(relatedTarget)),
    className: cn(
      'group/row flex items-start gap-2 rounded-md px-4 pb-0.5 outline-offset-[-2px] transition-colors duration-500',
      first ? 'pt-1.5' : 'pt-0.5',
      last && 'pb-2.5',
      isOwn && 'justify-end',
      highlighted && 'bg-accent-soft',
    ),
  };

  // Comes after all the hooks, since their order must be the same whether or not the message is
  // folded. The folded form has no text, tools or context menu, and its label does not name the
  // sender.
  if (isFolded) {
    return (
      <article {...row} aria-label={`${t('msg.blocked')}, ${time}`}>
        {group && <AvatarColumn />}
        <p
          data-vtext
          className="flex items-center gap-2 rounded-lg border border-line-strong border-dashed px-3 py-1.5 text-caption text-muted"
        >
          <Ban aria-hidden className="size-3.5 shrink-0" />
          {t('msg.blocked')}
          <Button variant="link" size="xs" onClick={() => setIsUnfolded(true)}>
            {t('msg.blockedShow')}
          </Button>
        </p>
      </article>
    );
  }

  // In a group the name stands over the first message of a run. A pending identity shows it on
  // every message, outside groups too: the third in a run has a name if it is pending and none
  // otherwise.
  const hasName = (group && !isOwn && first) || isPending;
  const spokenName = isOwn ? t('common.you') : isPending ? `${name} (${t('msg.pending')})` : name;
  // Spoken where the name is drawn, so that listeners get the same warning in the same places.
  const spokenRisk = hasName ? spokenRiskSuffix(translator, rawName) : '';
  const status = statusWithReaders(translator, message, readers);
  const hasTools = !isDeleted;
  // Built once and placed on one of two sides: before an own bubble, after another person's, so it
  // lies towards the middle of the thread. For a deleted message it is false and draws nothing.
  const tools = hasTools && <Tools message={message} actions={actions} />;

  function openMenu(event: MouseEvent) {
    // This has to come before `preventDefault`, or the page's menu would be suppressed with
    // nothing in its place.
    if (isDeleted || hasSelection()) return; // then the page's own menu copies the selection
    event.preventDefault();
    actions.openMenu(message, { x: event.clientX, y: event.clientY });
  }

  // The status is put in a hidden element, which a description may still refer to, so it is read
  // with the message but not shown twice. A deleted message keeps its bubble and time and loses
  // the quote, edit mark, status and reactions. The pending note and the spoken queue status
  // appear under the last message of a run, so they are not repeated for each.
  return (
    <article
      {...row}
      aria-label={`${spokenName}${spokenRisk}, ${time}`}
      aria-describedby={`${id}-text ${id}-status`}
      data-side={isOwn ? 'own' : 'other'}
      data-first={first || undefined}
      data-last={last || undefined}
      data-highlighted={highlighted || undefined}
      data-status={message.status}
      data-send={sendState || undefined}
      data-pending={isPending || undefined}
      data-blocked={isBlocked ? 'shown' : undefined}
      onContextMenu={openMenu}
    >
      {group && !isOwn && <AvatarColumn>{last && <Avatar name={name} ring={hueOf(sender)} size={28} />}</AvatarColumn>}
      {isOwn && tools}
      <div className={cn('flex min-w-0 max-w-[min(76%,640px)] flex-col', isOwn ? 'items-end' : 'items-start')}>
        {hasName && (
          <p className="flex max-w-full items-center gap-1.5 px-1 pb-0.5 text-caption text-muted leading-4">
            <span className="truncate font-medium">
              <CheckedName name={rawName} />
            </span>
            {isPending && (
              <span className="inline-flex shrink-0 items-center gap-1 text-micro text-warning">
                <ShieldAlert aria-hidden className="size-3" />
                {t('msg.pending')}
              </span>
            )}
          </p>
        )}
        <div
          data-vtext
          className={cn(
            'min-w-0 max-w-full rounded-xl px-3 py-[7px]',
            isOwn ? 'bg-selected' : 'bg-surface shadow-low ring-1 ring-line ring-inset',
            last && !isDeleted && (isOwn ? 'rounded-br-xs' : 'rounded-bl-xs'),
          )}
        >
          {message.reply_to !== null && !isDeleted && (
            <MessageQuote target={replyTarget} onJump={actions.jump} tabIndex={tabIndex} />
          )}
          {isDeleted ? (
            <p id={`${id}-text`} className="text-body text-muted italic leading-[22px]">
              {t('msg.deleted')}
            </p>
          ) : (
            <MessageText id={`${id}-text`} message={message} tabIndex={tabIndex} />
          )}
          <p className="flex h-4 items-center justify-end gap-1 text-micro text-muted">
            {message.edited_at_ms !== null && !isDeleted && <span>{t('msg.edited')}</span>}
            <time>{time}</time>
            {isOwn && !isDeleted && <DeliveryStatusGlyph status={message.status} label={status} size={14} />}
            <span id={`${id}-status`} hidden>
              {isOwn && !isDeleted && status}
            </span>
          </p>
        </div>
        {isBlocked && (
          <Button variant="link" size="xs" className="px-1" onClick={() => setIsUnfolded(false)}>
            {t('msg.blockedHide')}
          </Button>
        )}
        {isPending && last && <PendingNote message={message} name={name} tabIndex={tabIndex} />}
        {message.reactions.length > 0 && !isDeleted && <ReactionsRow message={message} tabIndex={tabIndex} />}
        {message.status === 'failed' && <FailedNote message={message} canSend={canSend} />}
        {(message.status === 'queued' || message.status === 'sending') && last && (
          <span className="sr-only">{sendState ? statusText(translator, message) : t('status.queued')}</span>
        )}
      </div>
      {!isOwn && tools}
    </article>
  );
});
