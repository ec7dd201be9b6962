// The messages of an open conversation. What is read stays in its place; at the end the list follows new messages.
import { ArrowDown } from 'lucide-react';
import { type RefObject, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { Button } from '../../../kit/controls/button';
import type { MenuRequest } from '../../../kit/controls/context-menu-area';
import { CountPill } from '../../../kit/icons/count-pill';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useNow } from '../../../texts/clocks';
import { type BubbleActions, MessageBubble } from '../bubble/message-bubble';
import { MessageMenu } from '../bubble/message-menu';
import { ReactionPicker } from '../bubble/reaction-picker';
import { DateSeparator, GapRow, SystemLine, UndecryptableRow, UnreadLine } from '../bubble/small-rows';
import { TypingDots } from '../bubble/typing-dots';
import { dayLabel } from '../format/chat-dates';
import type { ChatMessage, ChatThread } from '../store/chat-store';
import { setComposerMode } from '../store/drafts';
import { findMessage, rowKey } from '../store/message-order';
import { loadLatestPage, loadNewer, loadOlder } from '../store/message-pages';
import { threadOf } from '../store/threads';
import { type ListPosition, useVirtualList } from '../virtual-list/use-virtual-list';
import { handleMessageKey } from './message-keys';
import { estimateRowHeight, type TimelineRow } from './timeline';
import { useArrivals } from './use-arrivals';
import { useMarkRead } from './use-mark-read';

/**
 * Distances from the edges of the list. At 200 px from the end newer messages are fetched, but the
 * list counts neither as away nor as at its end.
 */
const AWAY_PX = 320;
const AT_END_PX = 64;
const LOAD_OLDER_PX = 500;
const LOAD_NEWER_PX = 400;
const HIGHLIGHT_MS = 1_600;

/**
 * These stand outside the component, so the list gets the same functions at each render.
 */
const keyOf = ({ key }: TimelineRow) => key;
const estimate = (row: TimelineRow) => estimateRowHeight(row);
/** Days and the mark for older messages do not stay with the messages below them. */
const canAnchor = ({ kind }: TimelineRow) => kind === 'message' || kind === 'system' || kind === 'undecryptable';

/**
 * Lets the parent send the list to its end without holding its scroll state.
 */
export type MessageListHandle = { readonly toEnd: () => void };
type OpenAt = { readonly message: ChatMessage; readonly request: MenuRequest };

export type MessageListProps = {
  conversation: HvChatConversationView;
  thread: ChatThread;
  rows: readonly TimelineRow[];
  /** New messages do not push the line "Unread" out of sight. */
  holdsUnread: boolean;
  title: string;
  typing: string;
  canSend: boolean;
  handle: RefObject<MessageListHandle | null>;
};

function useHighlight() {
  const [key, setKey] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops the timer when the list goes away.
  useEffect(() => () => clearTimeout(timer.current), []);
  function highlight(next: string) {
    // A second highlight within the 1.6 seconds gets its full time; the old timer would otherwise
    // clear it early.
    clearTimeout(timer.current);
    setKey(next);
    timer.current = setTimeout(() => setKey(null), HIGHLIGHT_MS);
  }
  return [key, highlight] as const;
}

export function MessageList(props: MessageListProps) {
  const { conversation, thread, rows, holdsUnread, title, typing, canSend, handle } = props;
  const { t, lang } = useHvChatTranslator();
  const id = conversation.conversation_id;
  const now = useNow(60_000);
  const scroller = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const [isAway, setIsAway] = useState(true); // until the list has told where it stands
  const [isAtEnd, setIsAtEnd] = useState(false);
  const [highlighted, highlight] = useHighlight();
  const [menu, setMenu] = useState<OpenAt | null>(null); // stays after it has closed, to give the focus back
  const [picker, setPicker] = useState<OpenAt | null>(null);
  // The picker goes first because the menu's state remains after the menu has closed.
  const open = picker ?? menu;

  // The list may stick to its end only when that is the conversation's newest message; in the
  // middle of the history it would run along with each loaded page. The row with an open menu or
  // picker is named as the one to keep, since the menu points at its element. onPosition uses
  // arrivals, which is made below, so the list must not call it while this hook is still running.
  const list = useVirtualList<TimelineRow>({
    scrollerRef: scroller,
    listRef: body,
    items: rows,
    keyOf,
    estimate,
    canAnchor,
    stickBottom: !thread.hasNewer,
    anchorOnce: thread.firstUnreadSeq === null ? null : 'unread',
    holdKey: holdsUnread ? 'unread' : null,
    keepKey: open && rowKey(open.message),
    onPosition,
  });
  const arrivals = useArrivals(id, list.isAtBottom);
  // Takes the 64 px limit from onPosition, not the wider one for the button.
  useMarkRead(id, isAtEnd);

  function onPosition({ distanceFromBottom, scrollTop, isByUser }: ListPosition) {
    setIsAway(distanceFromBottom > AWAY_PX);
    setIsAtEnd(distanceFromBottom < AT_END_PX);
    // The end of a page from the middle of the history is not the end of the conversation, so the
    // count stays there.
    if (distanceFromBottom < AT_END_PX && !thread.hasNewer) arrivals.clearCount();
    // Both loads can start from one report when the list is short. isByUser goes along to tell the
    // user's scrolling from the list's own movement.
    if (scrollTop < LOAD_OLDER_PX) void loadOlder(id, isByUser);
    if (distanceFromBottom < LOAD_NEWER_PX) void loadNewer(id, isByUser);
  }

  function show(key: string) {
    list.scrollToKey(key);
    highlight(key);
  }

  // The nonce of the last jump carried out. A new jump to the same message has another nonce and
  // so runs again.
  const jumpNonce = useRef<number | null>(null);
  // Runs after each render, without a dependency list; the nonce alone keeps a jump from
  // repeating.
  useEffect(() => {
    if (!thread.jump || thread.jump.nonce === jumpNonce.current) return;
    // Noted before the jump, because the highlight sets state and the render that follows comes
    // through here again.
    jumpNonce.current = thread.jump.nonce;
    show(thread.jump.key);
  });

  async function toEnd() {
    arrivals.clearCount();
    // Hides the button at once, before the list reports its new position.
    setIsAway(false);
    list.scrollToBottom();
    // Read from the store, since the thread from the last render may be out of date when the click
    // comes.
    const current = threadOf(id);
    // The newest page is fetched only when it is missing and no first load is already running.
    if (current?.hasNewer && current.loading !== 'initial') await loadLatestPage(id);
  }
  // Made anew at each render, so the parent's call reaches the toEnd that knows the current
  // conversation and list.
  useImperativeHandle(handle, () => ({ toEnd: () => void toEnd() }));

  // Ties a message to the place where its menu opens and to its row, if that is drawn. The time
  // also serves as the React key below, so opening again mounts a fresh menu, even for the same
  // message.
  const openAt = (message: ChatMessage, { x, y }: { x: number; y: number }): OpenAt => ({
    message,
    request: {
      x,
      y,
      control: scroller.current?.querySelector<HTMLElement>(`[data-message="${message.client_msg_id}"]`) ?? null,
      at: performance.now(),
    },
  });
  // Made at each render, with the current conversation id and list in its closures.
  const does: BubbleActions = {
    jump: (target) => show(rowKey(target)),
    reply: ({ client_msg_id: targetId }) => setComposerMode(id, { mode: 'reply', targetId }),
    openMenu: (message, point) => setMenu(openAt(message, point)),
    openPicker: (message, point) => setPicker(openAt(message, point)),
  };
  const newest = useRef(does);
  // Set during the render, so the stable actions below reach the newest closures.
  newest.current = does;
  // The object keeps its identity for the life of the component, so a render of the list does not
  // by itself change this prop of the bubbles. Each call goes through the ref; calling "does"
  // directly in here would hold on to the first render's conversation.
  const actions = useMemo<BubbleActions>(
    () => ({
      jump: (target) => newest.current.jump(target),
      reply: (message) => newest.current.reply(message),
      openMenu: (message, point) => newest.current.openMenu(message, point),
      openPicker: (message, point) => newest.current.openPicker(message, point),
    }),
    [],
  );

  // Returns the content only; key, position and measuring mark sit on the wrapper around it.
  function renderRow(row: TimelineRow) {
    switch (row.kind) {
      case 'message': {
        const { message } = row;
        // A reply whose target is not among the loaded messages gets undefined from findMessage,
        // just as a message that is no reply does.
        return (
          <MessageBubble
            message={message}
            first={row.first}
            last={row.last}
            group={conversation.kind === 'group'}
            replyTarget={message.reply_to === null ? undefined : findMessage(thread.messages, message.reply_to)}
            highlighted={row.key === highlighted}
            canSend={canSend}
            actions={actions}
          />
        );
      }
      case 'date': {
        // The day is worked out against "now" at each render, so "today" can turn into "yesterday"
        // while the list is open.
        const words = { today: t('time.today'), yesterday: t('time.yesterday') };
        return <DateSeparator label={dayLabel(lang, row.ms, now, words)} />;
      }
      case 'unread':
        return <UnreadLine />;
      case 'system':
        return <SystemLine message={row.message} />;
      case 'gap':
        return <GapRow warning={row.warning} />;
      case 'undecryptable':
        return <UndecryptableRow />;
      case 'loader':
        // Hidden from screen readers, as the dots carry no text.
        return (
          <div aria-hidden className="flex h-11 items-center justify-center text-subtle">
            <TypingDots />
          </div>
        );
    }
  }

  // Only the rows of the slice are drawn; the two pads take the height of those above and below,
  // so the scroll bar fits the whole list. The browser's own scroll anchoring is off, or it would
  // correct the position a second time. Arrivals are read out by the separate polite region,
  // because rows also appear through mere scrolling. Choosing a reaction hands the menu's message
  // and place on to the picker, which opens at the same spot.
  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={scroller}
        role="log"
        aria-live="off" // a log would say each row that is drawn
        aria-label={t('thread.messagesLabel', { name: title })}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
        tabIndex={0}
        data-hvc-messages
        onScroll={list.onScroll}
        onKeyDown={(event) => handleMessageKey(event, (one) => findMessage(thread.messages, one), actions)}
        className="h-full overflow-y-auto overflow-x-hidden outline-offset-[-2px] [overflow-anchor:none]"
      >
        <div style={{ height: list.topPad }} />
        <div ref={body} className="relative">
          {list.slice.map(({ item, key, apart }) => (
            <div
              key={key}
              data-vkey={key}
              style={apart === undefined ? undefined : { position: 'absolute', insetInline: 0, top: apart }}
              className="flow-root"
            >
              {renderRow(item)}
            </div>
          ))}
        </div>
        <div style={{ height: list.bottomPad }} />
        {typing && (
          <p role="status" className="flex items-center gap-2 px-5 pb-3 text-caption text-muted">
            <span className="inline-flex h-7 items-center rounded-xl rounded-bl-xs bg-surface px-3 ring-1 ring-line ring-inset">
              <TypingDots />
            </span>
            {typing}
          </p>
        )}
      </div>
      {(isAway || thread.hasNewer) && (
        <Button
          size="icon"
          aria-label={t('thread.toBottom')}
          onClick={toEnd}
          className="absolute right-5 bottom-4 size-10 animate-fade-in rounded-full shadow-mid"
        >
          <ArrowDown aria-hidden />
          <CountPill count={arrivals.count} className="-top-1.5 -right-1 absolute bg-accent-fill" />
        </Button>
      )}
      <div aria-live="polite" className="sr-only">
        {arrivals.announcements.map(({ number, text }) => (
          <p key={number}>{text}</p>
        ))}
      </div>
      {menu && (
        <MessageMenu
          key={menu.request.at}
          {...menu}
          onReply={() => actions.reply(menu.message)}
          onReact={() => setPicker(menu)}
        />
      )}
      {picker && <ReactionPicker key={picker.request.at} {...picker} onClose={() => setPicker(null)} />}
    </div>
  );
}
