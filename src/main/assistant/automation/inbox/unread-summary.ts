// How much is unread in a service, and whether the rows that were read account for all of it.
import type { InboxUnit } from '../../../../shared/assistant/inbox-observation';
import type { ChatListReading } from '../../../../shared/assistant/page-operations';
import type { TitleUnreadStrategy } from '../../../../shared/services/catalog';
import { clampUnread, unreadFromTitle } from '../../../../shared/services/title-unread';
import { getDefinition } from '../../../services/catalog/catalog';

/** A number in parentheses anywhere in the title, such as (12) or (1.234+). */
const FALLBACK_TITLE: TitleUnreadStrategy = { kind: 'title', pattern: String.raw`\((\d[\d.,]*)\+?\)` };

export type UnreadSummary = { unread: number; unit: InboxUnit; complete: boolean };
type Counted = Pick<ChatListReading, 'title' | 'folderUnread' | 'rows'>;
export type Summarize = (reading: Counted, service: { type: string }) => UnreadSummary;

const badgedRows = ({ rows }: Counted) => rows.filter(({ unread }) => unread > 0);

export function summarizeWhatsApp(reading: Counted, { type }: { type: string }): UnreadSummary {
  const strategy = getDefinition(type)?.unread;
  const unread = unreadFromTitle(reading.title, strategy?.kind === 'title' ? strategy : FALLBACK_TITLE);
  return { unread, unit: 'chats', complete: badgedRows(reading).length >= unread };
}

export function summarizeTelegram(reading: Counted): UnreadSummary {
  const { folderUnread, title } = reading;
  const badged = badgedRows(reading);
  const messages = badged.reduce((sum, { unread, muted }) => (muted ? sum : sum + unread), 0);
  const inTitle = unreadFromTitle(title, FALLBACK_TITLE);
  if (inTitle > (folderUnread ?? messages)) return { unread: inTitle, unit: 'unknown', complete: messages >= inTitle };
  if (folderUnread !== null) return { unread: folderUnread, unit: 'chats', complete: badged.length >= folderUnread };
  return { unread: clampUnread(messages), unit: 'messages', complete: true };
}

/**
 * So many unread chats are not among the rows; at least one where the service counts something else. The services do not
 * count muted chats. Should one do so, that shows once the rows are the `whole` list.
 */
export function countMissing({ unread, unit, complete }: UnreadSummary, reading: Counted, isWhole = false): number {
  if (unit !== 'chats') return complete ? 0 : 1;
  const counted = badgedRows(reading).filter(({ muted }) => isWhole || !muted);
  return Math.max(0, unread - counted.length);
}
