// The conversations of the account, with the search over names and messages.
import { MessageSquarePlus, Search, X } from 'lucide-react';
import { type KeyboardEvent, useMemo, useRef } from 'react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { KeyCaps } from '../../../kit/controls/key-caps';
import { FIELD_CLASS } from '../../../kit/controls/text-input';
import { Tooltip } from '../../../kit/controls/tooltip';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useHvChatClientStore } from '../store/chat-store';
import { setSearchQuery } from '../store/message-search';
import { openChatDialog } from '../store/notices';
import { ListFilters } from './list-filters';
import { ListNotices } from './list-notices';
import { ListRows } from './list-rows';

/**
 * Kept outside the component because the button in the header and the one in the empty list share
 * it.
 */
const newChat = () => openChatDialog({ type: 'newChat' });

/**
 * Counts conversations, not messages: one with nine unread messages adds one to `unread`. Archived
 * ones are left out of `unread` and `mentions`. With five conversations, one archived and two of
 * the others unread, the result is unread 2 and archived 1. The memo holds as long as the caller
 * passes the same array.
 */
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

/**
 * Shows one of four things below the search: rows, an invitation to start a chat, a failure, or
 * placeholders. `listLoaded` goes before `listFailed`, so a failure that is reported once the list
 * is there does not replace the rows. `hidden` only hides the section; it stays mounted and keeps
 * its state.
 */
export function ConversationList({ hidden = false }: { hidden?: boolean }) {
  const { t, tp } = useHvChatTranslator();
  const conversations = useHvChatClientStore((state) => state.conversations);
  const listLoaded = useHvChatClientStore((state) => state.listLoaded);
  const listFailed = useHvChatClientStore((state) => state.listFailed);
  const query = useHvChatClientStore((state) => state.query);
  // Object.values builds a new array on each call. Without the memo the counts here and the
  // filtered rows in ListRows would be worked out again at every render, also for each typed
  // letter of a search.
  const all = useMemo(() => Object.values(conversations), [conversations]);
  const counts = useCounts(all);
  // Before loading has finished, no conversations means that nothing is known yet, so the
  // invitation must wait for `listLoaded`.
  const isEmpty = listLoaded && all.length === 0;
  // The total includes archived conversations while the unread number does not. With nothing
  // unread the shorter text is used.
  const count =
    counts.unread > 0 ? tp('list.countUnread', all.length, { unread: counts.unread }) : tp('list.count', all.length);
  // ListRows fills this while it renders. It is null until then, so the key handler has to ask
  // before it calls.
  const rows = useRef<{ focusFirst: () => boolean }>(null);

  function onSearchKey(event: KeyboardEvent) {
    // Escape first empties the search and goes no further, so handlers further out do not act on
    // the same press. With an empty field it passes through to them.
    if (event.key === 'Escape' && query !== '') {
      event.stopPropagation();
      setSearchQuery('');
    }
    // The default is prevented only when a row has really taken the focus. If there is none to go
    // to, the key keeps its usual effect in the field.
    if (event.key === 'ArrowDown' && rows.current?.focusFirst()) event.preventDefault();
  }

  // The two checks of the query differ on purpose of what they show: the clear button appears for
  // any text, even a single blank, while the filters stay until there is something other than
  // blanks to search for. The line for the count has a fixed height, so the header does not jump
  // when the number arrives.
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

/**
 * Each bar's width is also its React key, so the numbers must differ from one another. The second
 * bar is 20 points wider than the first: 62 gives 82%, and the largest, 70, gives 90%, which still
 * fits. The height of 72px is that of a real row, so little moves when the rows replace these.
 */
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
