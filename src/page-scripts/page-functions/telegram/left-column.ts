// The chat list with its search.
import type { ChatListReading, ChatListRow } from '../../../shared/assistant/page-operations';
import { sameName } from '../../../shared/assistant/same-name';
import type { TelegramOperations, TelegramSelectors } from '../../../shared/assistant/telegram-page';
import { readTelegramBadge } from '../../service-page/badges';
import { chatListHead, readRows, readScroll } from '../common/chat-list';
import { chatListOperations } from '../common/chat-list-watch';
import { all, closest, firstIndex, one, oneVisible } from '../common/find';
import { click, pressKey } from '../common/input';
import { lineOf, sameTitle } from '../common/text';
import { loginNow } from './login';

/** The page lists only so many results, and does not say that there are more. */
const RESULTS_CUT_AT = 20;

export function leftColumnOperations(sel: TelegramSelectors) {
  const titleOf = (row: HTMLElement) => lineOf(one(sel.rowTitle, row));
  const chatRows = () => all(sel.chatRow).filter((row) => !closest(row, sel.searchArea));
  const ownResults = () =>
    all(sel.searchRow, all(sel.searchOwnGroup)[0])
      .filter((row) => !closest(row, sel.searchGlobalGroup))
      .map((row, index) => ({
        row,
        title: titleOf(row) ?? '',
        place: row.getAttribute('data-peer-id') ?? String(index),
      }));

  function readRow(row: HTMLElement): ChatListRow | null {
    const chat = titleOf(row);
    if (chat === null) return null;
    const badge = one(sel.rowBadge, row);
    return {
      chat,
      unread: badge ? (readTelegramBadge(badge) ?? 1) : 0,
      preview: lineOf(one(sel.rowPreview, row), [...sel.rowBadge, '.dialog-subtitle-badge']),
      time: lineOf(one(sel.rowTime, row)),
      mine: one(sel.rowStatus, row)?.matches(':not(:empty), [class*="tgico-"]') ?? false, // every row has an empty one
      muted: Boolean(row.matches('.is-muted') || badge?.matches('.is-muted, .badge-gray') || one(sel.rowMuted, row)),
      key: row.getAttribute('data-peer-id'),
      isGroup: row.getAttribute('data-peer-id')?.startsWith('-') ?? null,
    };
  }

  function readList(limit: number, gen: number): ChatListReading {
    const head = chatListHead(loginNow(sel), gen);
    if (head.login !== 'logged_in') return head;
    const tab = one(sel.folderTab);
    const seen = chatRows();
    const rows = readRows(seen, limit, readRow);
    return {
      ...head,
      listShown: one(sel.chatListRoot) !== null,
      folderUnread: readTelegramBadge(tab && one(sel.folderBadge, tab)),
      rows,
      rowsSeen: seen.length,
      scroll: readScroll(seen),
      idx: {
        app: firstIndex(sel.app),
        chatRow: firstIndex(sel.chatRow),
        rowTitle: rows.length > 0 ? firstIndex(sel.rowTitle) : -1,
        rowBadge: firstIndex(sel.rowBadge),
      },
    };
  }

  function fillSearch(text: string) {
    const box = one(sel.search);
    if (!(box instanceof HTMLInputElement)) return { ok: false };
    if (text !== '') {
      box.focus();
      box.dispatchEvent(new FocusEvent('focus')); // it sets the search up, and a page without the focus gets none
    }
    box.value = text;
    box.dispatchEvent(new Event('input', { bubbles: true }));
    return { ok: box.value === text };
  }

  /** An empty box leaves the pane open. */
  function closeSearchPane() {
    const back = oneVisible(sel.searchArea) && oneVisible(sel.searchBack);
    if (back) click(back);
  }

  return {
    ...chatListOperations({
      root: () => one(sel.chatListRoot),
      rows: chatRows,
      attributes: ['class', 'title', 'aria-label', 'data-peer-id'],
      read: readList,
    }),

    findChat({ name, click: shouldClick }) {
      const hits = chatRows().filter((row) => sameName(titleOf(row), name));
      const only = hits.length === 1 ? hits[0] : undefined;
      if (only && shouldClick) click(only);
      const key = only?.getAttribute('data-peer-id') ?? null;
      return { status: hits.length > 0 ? 'found' : 'not_found', matches: hits.length, key };
    },

    search: ({ text }) => fillSearch(text),

    searchRows() {
      const box = one(sel.search);
      const rows = ownResults().map(({ title, place }) => ({ title, place, isChat: true }));
      return {
        query: box instanceof HTMLInputElement ? box.value : '',
        rows,
        hasHeading: rows.length > 0, // the group comes with its first result
        isEnd: rows.length < RESULTS_CUT_AT,
      };
    },

    scrollToRow({ place }) {
      const result = ownResults().find((one) => one.place === place);
      result?.row.scrollIntoView({ block: 'start' });
      return { ok: result !== undefined };
    },

    clickRow({ index, title }) {
      const result = ownResults()[index];
      if (!result || !sameTitle(result.title, title)) return { ok: false };
      click(result.row);
      return { ok: true };
    },

    clearSearch() {
      const answer = fillSearch('');
      closeSearchPane();
      return answer;
    },

    closeChat() {
      closeSearchPane(); // or the key would close only that
      pressKey(document.activeElement ?? document.body, 'Escape');
      return { ok: true };
    },
  } satisfies Partial<TelegramOperations>;
}
