// Reads what the rows of the chat list say, and touches nothing.
import type { ChatListReading, ChatListRow, UnreadRow } from '../../../shared/assistant/page-operations';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { chatListHead, readRows, readScroll } from '../common/chat-list';
import { all, closest, every, firstIndex, one, oneAt } from '../common/find';
import { norm, numFrom, textOf } from '../common/text';
import { rowIndexes } from './chat-rows';
import { queryOf } from './search-box';
import { readLogin } from './state';
import { statusInside, statusOfNames } from './status-icons';
import { titleOf } from './title';

const TIME_LIKE = [
  /^\d{1,2}[:.]\d\d(?:\s?[ap]\.?m\.?)?$/i,
  /^\d{1,2}[/.-]\d{1,2}[/.-]\d{2,4}$/,
  /^(?:yesterday|today|(?:mon|tues|wednes|thurs|fri|satur|sun)day)$/i,
  /^(?:kemarin|hari ini|senin|selasa|rabu|kamis|jumat|sabtu|minggu)$/i,
];

export function readChatList(sel: WhatsAppSelectors, limit: number, gen: number): ChatListReading {
  const head = { ...chatListHead(readLogin(sel), gen), idx: { app: oneAt(sel.app).index } };
  if (head.login !== 'logged_in') return head;
  const listShown = one(sel.chatListRoot[0]) !== null;
  if (queryOf(one(sel.search)) !== '') return { ...head, listShown, searching: true };
  const elements = all(sel.chatRow);
  const rows = readRows(elements, limit, (element): ChatListRow | null => {
    const row = readRow(sel, element);
    return row && { ...row, mine: isMine(sel, element), muted: one(sel.chatRowMuted, element) !== null };
  });
  const idx = { ...head.idx, ...rowIndexes(sel, rows.length > 0), chatRowBadge: firstIndex(sel.chatRowBadge) };
  return { ...head, listShown, rows, rowsSeen: elements.length, scroll: readScroll(elements), idx };
}

function readRow(sel: WhatsAppSelectors, row: HTMLElement): UnreadRow | null {
  const title = one(sel.chatRowTitle, row);
  const chat = titleOf(title);
  if (!title || !chat) return null;
  const preview = previewOf(sel, row, title, chat);
  return { chat, unread: unreadOf(sel, row), preview, time: timeOf(sel, row), isGroup: showsAuthor(sel, row) || null };
}

/** Only a group names who wrote last. */
const showsAuthor = (sel: WhatsAppSelectors, row: HTMLElement) =>
  /:$/.test(norm(textOf(one(sel.chatRowStatusArea, row), '[title]')));

/** A chat that was only marked as unread has a badge without a number. */
function unreadOf(sel: WhatsAppSelectors, row: HTMLElement): number {
  const badge = one(sel.chatRowBadge, row);
  return badge ? (numFrom(badge.getAttribute('aria-label')) ?? numFrom(badge.textContent) ?? 1) : 0;
}

const previewOf = (sel: WhatsAppSelectors, row: HTMLElement, title: HTMLElement, chat: string) =>
  [...all(sel.chatRowPreview, row), ...all('span[title]', row)]
    .filter((part) => !part.contains(title) && !title.contains(part) && !closest(part, sel.chatRowLabel))
    .map((part) => norm(part.getAttribute('title')))
    .find((text) => text !== '' && text !== chat) ?? null;

function timeOf(sel: WhatsAppSelectors, row: HTMLElement): string | null {
  const findTime = (parts: Array<Element | null>) =>
    parts.map((part) => norm(part?.textContent)).find((text) => TIME_LIKE.some((form) => form.test(text))) ?? null;
  return findTime([one(sel.chatRowTime, row)]) ?? findTime(all(':is(div, span):not(:has(*))', row));
}

function isMine(sel: WhatsAppSelectors, row: HTMLElement): boolean {
  const area = one(sel.chatRowStatusArea, row);
  if (area) return statusInside(sel, area) !== 'unknown';
  const icons = every(sel.chatRowStatusIcon, row);
  return (
    statusOfNames(icons.map((icon) => icon.getAttribute('data-icon') || icon.getAttribute('data-testid'))) !== 'unknown'
  );
}
