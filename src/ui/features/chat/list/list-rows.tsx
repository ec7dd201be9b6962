// The rows of the list: the conversations, and below them the messages that a search has found. One row can be reached
// by Tab, and the arrow keys lead on from there.
import { type KeyboardEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useNow } from '../../../texts/clocks';
import { listTime } from '../format/chat-dates';
import { conversationTime, conversationTitle, rawTitle } from '../format/chat-names';
import { type SearchHit, useHvChatClientStore } from '../store/chat-store';
import { waitingDrafts } from '../store/drafts';
import { selectConversation } from '../store/selection';
import { useVirtualList } from '../virtual-list/use-virtual-list';
import { ConversationRow } from './conversation-row';
import { previewText, rowForKey, titleWords, typingText, visibleConversations } from './list-rules';
import { SearchHitRow } from './search-hit-row';

/**
 * The height of a conversation row. Headings and found messages start from the same guess.
 */
const ROW_ESTIMATE_PX = 72;
/**
 * Five conversation rows' worth, 360 / 72.
 */
const OVERSCAN_PX = 360;

/**
 * Conversations come first in the list, then one heading, then the hits. So an index into
 * `visible` is also the index of that conversation among the items, which focusing and `position`
 * depend on.
 */
type ListItem =
  | { readonly type: 'conversation'; readonly conversation: HvChatConversationView }
  | { readonly type: 'heading'; readonly text: string }
  | { readonly type: 'hit'; readonly hit: SearchHit };

/** The sender of a message chooses its id, which may turn up in another conversation too. */
const listItemKey = (item: ListItem) => {
  if (item.type === 'conversation') return item.conversation.conversation_id;
  return item.type === 'heading' ? `h${item.text}` : `m${item.hit.conversation_id}${item.hit.client_msg_id}`;
};
const estimate = () => ROW_ESTIMATE_PX;
/**
 * Outside the component, so each row gets the same function at every render and `memo` can work.
 */
const openConversation = (id: string) => selectConversation(id, { focus: true });

type ListRowsProps = {
  all: readonly HvChatConversationView[];
  handle: React.RefObject<{ focusFirst: () => boolean } | null>;
};

/**
 * Filters the conversations, adds what the search has found and hands the items to the virtual
 * list, which renders only a slice. Focus takes two steps for that reason: focusRow notes the
 * wanted row and scrolls to it, and the layout effect focuses it once it exists.
 */
export function ListRows({ all, handle }: ListRowsProps) {
  const translator = useHvChatTranslator();
  const { t, lang } = translator;
  const { users, typing, selectedId, filter, results, searching, conversations, drafts } = useListState();
  // Blanks around it and capitals do not count: `  Sari ` becomes `sari`, and a query of blanks
  // alone is no search.
  const term = useHvChatClientStore(({ query }) => query.trim().toLowerCase());
  const me = useHvChatClientStore(({ status }) => status.accountId);
  const now = useNow(60_000);
  const scroller = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  // The row that had the focus last. It remains the tab stop after the focus has gone elsewhere.
  const [focusId, setFocusId] = useState<string | null>(null);
  // The row that should get the focus but may not be rendered yet. A ref, since changing it need
  // not cause a render.
  const wantedFocus = useRef<string | null>(null);

  const visible = useMemo(
    () => visibleConversations(translator, all, users, { term, filter }),
    [translator, all, users, term, filter],
  );
  // Asks for a term as well, so results still in the store do not show once the search field is
  // empty.
  const hasHits = term !== '' && results.length > 0;
  // Taken out as a string so that the memo below compares the text itself.
  const messagesHead = t('list.messagesHead');
  const items = useMemo<ListItem[]>(
    () => [
      ...visible.map((conversation) => ({ type: 'conversation' as const, conversation })),
      ...(hasHits ? [{ type: 'heading' as const, text: messagesHead }] : []),
      ...(hasHits ? results.map((hit) => ({ type: 'hit' as const, hit })) : []),
    ],
    [visible, hasHits, results, messagesHead],
  );
  const list = useVirtualList<ListItem>({
    scrollerRef: scroller,
    listRef: body,
    items,
    keyOf: listItemKey,
    estimate,
    overscanPx: OVERSCAN_PX,
  });

  // One row can always be reached by Tab, also while the selected conversation is filtered out.
  const isVisible = (id: string | null) => visible.some(({ conversation_id }) => conversation_id === id);
  // Tries the row last focused, then the selected one, then the first. If the focused one is
  // filtered out and the selected one is not, Tab leads to the selected one. Null only when no
  // conversation is visible.
  const tabStop = [focusId, selectedId].find(isVisible) ?? visible[0]?.conversation_id ?? null;
  const currentIndex = visible.findIndex(({ conversation_id }) => conversation_id === tabStop);

  // Answers whether there is such a row, which tells the search field if the arrow key was used.
  // An index outside the visible conversations changes nothing.
  function focusRow(index: number) {
    const id = visible[index]?.conversation_id;
    if (id === undefined) return false;
    wantedFocus.current = id;
    setFocusId(id);
    list.ensureVisible(index);
    return true;
  }
  // Set anew at each render, so that the search field calls the version that knows the present
  // rows. Without a tab stop the index is -1; it is raised to 0, where focusRow finds nothing and
  // answers false.
  handle.current = { focusFirst: () => focusRow(Math.max(0, currentIndex)) };

  // Has no dependency list because the wanted row may appear only some renders later, when the
  // virtual list has moved its slice.
  useLayoutEffect(() => {
    const row = body.current?.querySelector<HTMLElement>(`[data-conversation="${wantedFocus.current}"]`);
    if (!row) return; // it comes with the next rows
    // Cleared before focusing, so that later renders do not pull the focus back to this row.
    wantedFocus.current = null;
    // The list has already been scrolled by ensureVisible; the browser's own scrolling would
    // interfere with it.
    row.focus({ preventScroll: true });
  });

  function onKeyDown(event: KeyboardEvent) {
    // Enter and Space press the row that has the focus, whether it is a conversation or a message.
    if (!(event.target as Element).closest('[data-conversation]') && event.target !== event.currentTarget) return;
    // Gets the number of conversations only, so the arrow keys do not lead to the heading or the
    // found messages.
    const target = rowForKey(event.key, currentIndex, visible.length);
    if (target === null || visible.length === 0) return;
    // Otherwise the same key would also scroll the list.
    event.preventDefault();
    focusRow(target);
  }

  const timeOf = useCallback((ms: number) => listTime(lang, ms, now, t('time.yesterday')), [lang, now, t]);
  const words = titleWords(translator);
  const renderItem = (item: ListItem, index: number) => {
    if (item.type === 'heading') {
      return <h3 className="px-4.5 pt-3 pb-1 font-semibold text-caption text-muted">{item.text}</h3>;
    }
    if (item.type === 'hit') {
      // A hit may belong to a conversation that the store does not hold; its title is then empty.
      const conversation = conversations[item.hit.conversation_id];
      const title = conversation ? conversationTitle(conversation, users, words) : '';
      return <SearchHitRow hit={item.hit} title={title} time={timeOf(item.hit.sent_at_ms)} term={term} />;
    }
    const { conversation } = item;
    const id = conversation.conversation_id;
    // `position` counts from 1, as aria-posinset does. It is null as soon as there are hits,
    // because the container is then no listbox and its rows must not be options.
    return (
      <ConversationRow
        conversation={conversation}
        rawTitle={rawTitle(conversation, users, words)}
        title={conversationTitle(conversation, users, words)}
        preview={previewText(translator, conversation, users, me)}
        draft={drafts[id] ? t('list.draft', { text: drafts[id] }) : ''}
        typing={typingText(translator, conversation.kind, typing[id], users)}
        time={conversation.last_message ? timeOf(conversationTime(conversation)) : ''}
        isSelected={id === selectedId}
        isTabStop={id === tabStop}
        position={hasHits ? null : index + 1}
        count={visible.length}
        onOpen={openConversation}
        onFocusRow={setFocusId}
      />
    );
  };

  // Waits until the search is over, so the words do not flash up while messages are still being
  // looked for.
  const isFruitless = term !== '' && items.length === 0 && !searching;
  // The container is a listbox only if it holds options and nothing else, so not beside a heading
  // and hits and not when empty. The wrappers are then presentational, which keeps the options
  // directly under the listbox for screen readers. The two pads stand in for the rows that are not
  // rendered; an item with `apart` is placed at that offset, outside the normal flow.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows in it have the focus
    <div
      ref={scroller}
      onScroll={list.onScroll}
      onKeyDown={onKeyDown}
      className="min-h-0 flex-1 overflow-y-auto [overflow-anchor:none]"
    >
      <div style={{ height: list.topPad }} />
      <div
        ref={body}
        {...(!hasHits && visible.length > 0 && { role: 'listbox', 'aria-label': t('list.title') })}
        className="relative"
      >
        {list.slice.map(({ item, index, key, apart }) => (
          <div
            key={key}
            data-vkey={key}
            role={hasHits ? undefined : 'presentation'}
            style={apart === undefined ? undefined : { position: 'absolute', insetInline: 0, top: apart }}
          >
            {renderItem(item, index)}
          </div>
        ))}
      </div>
      <div style={{ height: list.bottomPad }} />
      {isFruitless && <p className="px-8 pt-8 text-center text-body-sm text-muted">{t('list.noResults')}</p>}
    </div>
  );
}

/**
 * One selector for each field, so changes elsewhere in the store cause no render. The drafts are
 * compared entry by entry: a new object with the same texts counts as unchanged.
 */
function useListState() {
  return {
    users: useHvChatClientStore((state) => state.users),
    typing: useHvChatClientStore((state) => state.typing),
    selectedId: useHvChatClientStore((state) => state.selectedId),
    filter: useHvChatClientStore((state) => state.filter),
    results: useHvChatClientStore((state) => state.results),
    searching: useHvChatClientStore((state) => state.searching),
    conversations: useHvChatClientStore((state) => state.conversations),
    drafts: useHvChatClientStore(useShallow(waitingDrafts)),
  };
}
