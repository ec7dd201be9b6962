// Finds and clicks the rows of the chat list, or of the search results that take their place.
import type { FoundChat, SearchReading } from '../../../shared/assistant/page-operations';
import { sameName } from '../../../shared/assistant/same-name';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { scrollerAround, visualOrder } from '../common/chat-list';
import { all, firstIndex, isLaidOut, one, oneAt } from '../common/find';
import { scrollTo } from '../common/history';
import { click } from '../common/input';
import { sameTitle } from '../common/text';
import { queryOf } from './search-box';
import { titleOf } from './title';

/** From the top down: a search lists the contact first, and below it the chats that only mention the number. */
function titledRows(sel: WhatsAppSelectors) {
  let section = 0;
  return visualOrder(all(sel.chatRow)).flatMap((row) => {
    // Today's rows react on an inner cell, which the title lies in.
    const element = one(sel.chatRowTitle, row);
    const title = titleOf(element);
    if (element && title) return [{ row, element, title, section }];
    section++; // the heading of search results
    return [];
  });
}

export function findChat(
  sel: WhatsAppSelectors,
  { name, click: isToClick }: { name: string; click: boolean },
): FoundChat {
  const hits = titledRows(sel).filter(({ title }) => sameName(title, name));
  if (isToClick && hits[0] && hits.length === 1) click(hits[0].element);
  return { status: hits.length > 0 ? 'found' : 'not_found', matches: hits.length, key: null };
}

/** Of search results only the first section are chats: under the next heading one may come again, for a message in it. */
export function readSearchRows(sel: WhatsAppSelectors): SearchReading {
  const searchBox = oneAt(sel.search);
  const rows = titledRows(sel);
  const [first, last] = [rows[0], rows.at(-1)];
  const scroller = scrollerAround(first?.row);
  // Counted from the start of the list, whichever part of it is in sight.
  const startPx = scroller ? scroller.getBoundingClientRect().top - scroller.scrollTop : 0;
  const box = last?.row.getBoundingClientRect();
  const leftPx = scroller && box ? scroller.scrollHeight - (box.bottom - startPx) : 0;
  return {
    query: queryOf(searchBox.element),
    rows: rows.map(({ row, title, section }) => ({
      title,
      place: String(Math.round(row.getBoundingClientRect().top - startPx)),
      isChat: section === first?.section,
    })),
    hasHeading: first !== undefined && first.section > 0,
    // Below the last row there is another section, or no room for one more row.
    isEnd: last?.section !== first?.section || (isLaidOut() && leftPx < (box?.height ?? 1)),
    idx: { search: searchBox.index, ...rowIndexes(sel, rows.length > 0) },
  };
}

export function scrollToRow(sel: WhatsAppSelectors, place: string): boolean {
  const scroller = scrollerAround(all(sel.chatRow)[0]);
  if (scroller) scrollTo(scroller, Number(place));
  return scroller !== null;
}

export const rowIndexes = (sel: WhatsAppSelectors, hasTitledRow: boolean) => ({
  chatRow: firstIndex(sel.chatRow),
  chatRowTitle: hasTitledRow ? firstIndex(sel.chatRowTitle) : -1,
});

/** The list may have changed since it was read. */
export function clickRow(sel: WhatsAppSelectors, index: number, title: string): boolean {
  const row = titledRows(sel)[index];
  if (!row || !sameTitle(row.title, title)) return false;
  click(row.element);
  return true;
}
