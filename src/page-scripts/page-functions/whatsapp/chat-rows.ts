// Finds and clicks the rows of the chat list, or of the search results that take their place.
import type { FoundChat } from '../../../shared/assistant/page-operations';
import type { SearchReading } from '../../../shared/assistant/whatsapp-operations';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { bounded, visualOrder } from '../common/chat-list';
import { all, firstIndex, one, oneAt } from '../common/find';
import { click } from '../common/input';
import { sameName } from '../common/text';
import { queryOf } from './search-box';
import { titleOf } from './title';

const SEARCH_ROWS_MAX = 50;

/** From the top down: a search lists the contact first, and below it the chats that only mention the number. */
function titledRows(sel: WhatsAppSelectors) {
  let section = 0;
  return visualOrder(all(sel.chatRow)).flatMap((row) => {
    // Today's rows react on an inner cell, which the title lies in.
    const element = one(sel.chatRowTitle, row);
    const title = titleOf(element);
    if (element && title) return [{ element, title, section }];
    section++; // the heading of search results
    return [];
  });
}

/** Of search results only the chats count: under the next heading a chat may come again, for a message in it. */
export function findChat(
  sel: WhatsAppSelectors,
  { name, click: isToClick, inSearch }: { name: string; click: boolean; inSearch: boolean },
): FoundChat {
  const rows = titledRows(sel);
  const hits = rows.filter(
    ({ title, section }) => sameName(title, name) && (!inSearch || section === rows[0]!.section),
  );
  if (isToClick && hits[0] && hits.length === 1) click(hits[0].element);
  return { status: hits.length > 0 ? 'found' : 'not_found', matches: hits.length };
}

export function readSearchRows(sel: WhatsAppSelectors, limit: number): SearchReading {
  const box = oneAt(sel.search);
  const rows = titledRows(sel).slice(0, bounded(limit, 1, SEARCH_ROWS_MAX));
  return {
    query: queryOf(box.element),
    rows: rows.map(({ title }) => ({ title })),
    idx: { search: box.index, ...rowIndexes(sel, rows.length > 0) },
  };
}

export const rowIndexes = (sel: WhatsAppSelectors, hasTitledRow: boolean) => ({
  chatRow: firstIndex(sel.chatRow),
  chatRowTitle: hasTitledRow ? firstIndex(sel.chatRowTitle) : -1,
});

/** The list may have changed since it was read. */
export function clickRow(sel: WhatsAppSelectors, index: number, title: string): boolean {
  const row = titledRows(sel)[index];
  if (!row || !sameName(row.title, title)) return false;
  click(row.element);
  return true;
}
