// The conversations of the account, with the search over names and messages.
import { MessageSquarePlus, Search, X } from 'lucide-react';
import { type KeyboardEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { KeyCaps } from '../../../kit/controls/key-caps';
import { FIELD_CLASS } from '../../../kit/controls/text-input';
import { Tooltip } from '../../../kit/controls/tooltip';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useNow } from '../../../texts/clocks';
import { listTime } from '../format/chat-dates';
import { conversationTime, conversationTitle, rawTitle } from '../format/chat-names';
import { type SearchHit, useHvChatClientStore } from '../store/chat-store';
import { setSearchQuery } from '../store/message-search';
import { openChatDialog } from '../store/notices';
import { selectConversation } from '../store/selection';
import { useVirtualList } from '../virtual-list/use-virtual-list';
import { ConversationRow } from './conversation-row';
import { ListFilters } from './list-filters';
import { ListNotices } from './list-notices';
import { previewText, rowForKey, titleWords, typingText, visibleConversations } from './list-rules';
import { SearchHitRow } from './search-hit-row';

const ROW_ESTIMATE_PX = 72;
const OVERSCAN_PX = 360;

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
const newChat = () => openChatDialog({ type: 'newChat' });
const openConversation = (id: string) => selectConversation(id, { focus: true });

function useCounts(all: readonly HvChatConversationView[]) {
  return useMemo(() => {
    const current = all.filter(({ archived }) => !archived);
    return {
      unread: current.filter(({ unread }) => unread > 0).length,
      mentions: current.filter(({ mention_unread }) => mention_unread > 0).length,
      archived: all.length - current.length,
    };
  }, [all]);
}

export function ConversationList({ hidden = false }: { hidden?: boolean }) {
  const translator = useHvChatTranslator();
  const { t, tp } = translator;
  const conversations = useHvChatClientStore((state) => state.conversations);
  const listLoaded = useHvChatClientStore((state) => state.listLoaded);
  const listFailed = useHvChatClientStore((state) => state.listFailed);
  const query = useHvChatClientStore((state) => state.query);
  const all = useMemo(() => Object.values(conversations), [conversations]);
  const counts = useCounts(all);
  const isEmpty = listLoaded && all.length === 0;
  const count =
    counts.unread > 0 ? tp('list.countUnread', all.length, { unread: counts.unread }) : tp('list.count', all.length);
  const rows = useRef<{ focusFirst: () => boolean }>(null);

  function onSearchKey(event: KeyboardEvent) {
    if (event.key === 'Escape' && query !== '') {
      event.stopPropagation();
      setSearchQuery('');
    }
    if (event.key === 'ArrowDown' && rows.current?.focusFirst()) event.preventDefault();
  }

  return (
    <section
      aria-label={t('list.title')}
      hidden={hidden}
      className={cn('flex min-h-0 shrink-0 flex-col border-line border-r bg-canvas', hidden && 'hidden')}
      style={{ width: 'var(--hvc-list-width)' }}
    >
      <header className="flex items-center gap-2 px-4 pt-3 pb-2">
        <div className="min-w-0 flex-1">
          <h2 className="font-semibold text-subtitle">{t('list.title')}</h2>
          <p className="h-[17px] truncate text-caption text-muted">{listLoaded && count}</p>
        </div>
        <Tooltip content={t('list.new')}>
          <Button variant="ghost" size="icon" aria-label={t('list.new')} onClick={newChat}>
            <MessageSquarePlus aria-hidden />
          </Button>
        </Tooltip>
      </header>
      <div className="relative mx-3 mb-2">
        <Search aria-hidden className="pointer-events-none absolute inset-y-0 left-2.5 my-auto size-4 text-subtle" />
        <input
          type="text"
          data-hvc-search
          spellCheck={false}
          aria-label={t('list.search')}
          placeholder={t('list.search')}
          value={query}
          onChange={({ target }) => setSearchQuery(target.value)}
          onKeyDown={onSearchKey}
          className={cn(FIELD_CLASS, 'h-9 w-full px-8.5 text-body-sm')}
        />
        {query !== '' && (
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={t('list.clearSearch')}
            onClick={() => setSearchQuery('')}
            className="absolute inset-y-0 right-1.5 my-auto"
          >
            <X aria-hidden />
          </Button>
        )}
      </div>
      {query.trim() === '' && !isEmpty && <ListFilters counts={counts} />}
      <ListNotices />
      {listLoaded && !isEmpty && <ListRows all={all} handle={rows} />}
      {isEmpty && (
        <div className="flex flex-1 flex-col items-center justify-center gap-2 px-8 text-center">
          <h3 className="font-semibold text-body">{t('list.empty.title')}</h3>
          <p className="text-balance text-body-sm text-muted">{t('list.empty.body')}</p>
          <Button variant="primary" className="mt-2" onClick={newChat}>
            {t('list.empty.action')}
          </Button>
        </div>
      )}
      {!listLoaded && listFailed && (
        <p role="alert" className="flex-1 px-8 pt-10 text-center text-body-sm text-muted">
          {t('list.failed')}
        </p>
      )}
      {!listLoaded && !listFailed && <Placeholders />}
      <footer aria-hidden className="flex shrink-0 gap-4 border-line border-t px-4 py-2 text-micro text-muted">
        <span>
          <KeyCaps keys={['↑', '↓']} /> {t('list.keys.move')}
        </span>
        <span>
          <KeyCaps keys={['Enter']} /> {t('list.keys.open')}
        </span>
        <span>
          <KeyCaps keys={['Ctrl', 'F']} /> {t('list.keys.search')}
        </span>
      </footer>
    </section>
  );
}

const Placeholders = () => (
  <div aria-hidden className="flex-1 overflow-hidden px-4.5">
    {[62, 48, 70, 55, 40, 66, 50].map((width) => (
      <div key={width} className="flex h-[72px] animate-pulse items-center gap-3">
        <span className="size-11 shrink-0 rounded-full bg-hover" />
        <span className="flex-1 space-y-2">
          <span className="block h-3 rounded-full bg-hover" style={{ width: `${width}%` }} />
          <span className="block h-3 rounded-full bg-hover" style={{ width: `${width + 20}%` }} />
        </span>
      </div>
    ))}
  </div>
);

type ListRowsProps = {
  all: readonly HvChatConversationView[];
  handle: React.RefObject<{ focusFirst: () => boolean } | null>;
};

function ListRows({ all, handle }: ListRowsProps) {
  const translator = useHvChatTranslator();
  const { t, lang } = translator;
  const { users, typing, selectedId, filter, results, searching, conversations } = useListState();
  const term = useHvChatClientStore(({ query }) => query.trim().toLowerCase());
  const me = useHvChatClientStore(({ status }) => status.accountId);
  const now = useNow(60_000);
  const scroller = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const [focusId, setFocusId] = useState<string | null>(null);
  const wantedFocus = useRef<string | null>(null);

  const visible = useMemo(
    () => visibleConversations(translator, all, users, { term, filter }),
    [translator, all, users, term, filter],
  );
  const hasHits = term !== '' && results.length > 0;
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
  const tabStop = [focusId, selectedId].find(isVisible) ?? visible[0]?.conversation_id ?? null;
  const currentIndex = visible.findIndex(({ conversation_id }) => conversation_id === tabStop);

  function focusRow(index: number) {
    const id = visible[index]?.conversation_id;
    if (id === undefined) return false;
    wantedFocus.current = id;
    setFocusId(id);
    list.ensureVisible(index);
    return true;
  }
  handle.current = { focusFirst: () => focusRow(Math.max(0, currentIndex)) };

  useLayoutEffect(() => {
    const row = body.current?.querySelector<HTMLElement>(`[data-conversation="${wantedFocus.current}"]`);
    if (!row) return; // it comes with the next rows
    wantedFocus.current = null;
    row.focus({ preventScroll: true });
  });

  function onKeyDown(event: KeyboardEvent) {
    // Enter and Space press the row that has the focus, whether it is a conversation or a message.
    if (!(event.target as Element).closest('[data-conversation]') && event.target !== event.currentTarget) return;
    const target = rowForKey(event.key, currentIndex, visible.length);
    if (target === null || visible.length === 0) return;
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
      const conversation = conversations[item.hit.conversation_id];
      const title = conversation ? conversationTitle(conversation, users, words) : '';
      return <SearchHitRow hit={item.hit} title={title} time={timeOf(item.hit.sent_at_ms)} term={term} />;
    }
    const { conversation } = item;
    const id = conversation.conversation_id;
    return (
      <ConversationRow
        conversation={conversation}
        rawTitle={rawTitle(conversation, users, words)}
        title={conversationTitle(conversation, users, words)}
        preview={previewText(translator, conversation, users, me)}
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

  const isFruitless = term !== '' && items.length === 0 && !searching;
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

function useListState() {
  return {
    users: useHvChatClientStore((state) => state.users),
    typing: useHvChatClientStore((state) => state.typing),
    selectedId: useHvChatClientStore((state) => state.selectedId),
    filter: useHvChatClientStore((state) => state.filter),
    results: useHvChatClientStore((state) => state.results),
    searching: useHvChatClientStore((state) => state.searching),
    conversations: useHvChatClientStore((state) => state.conversations),
  };
}
