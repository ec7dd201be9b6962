// Turns the messages of a thread into the rows that are drawn, with days, gaps and the line "Unread" between them.
import type { HvChatIntegrityWarning } from '../../../../shared/chat/chat-records';
import { isSameDay } from '../format/chat-dates';
import { messageTime } from '../format/chat-names';
import type { ChatMessage } from '../store/chat-store';
import { rowKey } from '../store/message-order';

export type TimelineRow = { readonly key: string } & (
  | { readonly kind: 'loader' | 'unread' }
  | { readonly kind: 'date'; readonly ms: number }
  | { readonly kind: 'gap'; readonly warning: HvChatIntegrityWarning }
  | { readonly kind: 'system' | 'undecryptable'; readonly message: ChatMessage }
  /** `first` and `last`: its place among the messages that one person wrote in a row. */
  | { readonly kind: 'message'; readonly message: ChatMessage; readonly first: boolean; readonly last: boolean }
);

type Thread = {
  readonly messages: readonly ChatMessage[];
  readonly warnings: readonly HvChatIntegrityWarning[];
  readonly firstUnreadSeq: number | null;
  readonly hasOlder: boolean;
};

const RUN_GAP_MS = 5 * 60_000;

/** These stand between the messages; all others above the thread. */
export const isGapWarning = ({ kind }: HvChatIntegrityWarning) =>
  kind === 'sender_gap' || kind === 'messages_missing' || kind === 'undecryptable';

const isNote = ({ kind }: ChatMessage) => kind === 'system' || kind === 'undecryptable';

export function sameRun(a: ChatMessage, b: ChatMessage): boolean {
  if (isNote(a) || isNote(b) || a.sender_account_id !== b.sender_account_id || a.outgoing !== b.outgoing) return false;
  const [from, to] = [messageTime(a), messageTime(b)];
  return Math.abs(to - from) < RUN_GAP_MS && isSameDay(from, to);
}

const gapKey = ({ kind, at_ms, from, device_id }: HvChatIntegrityWarning) =>
  `g${kind}${at_ms}${from ?? ''}${device_id ?? ''}`;

export function buildTimeline({ messages, warnings, firstUnreadSeq, hasOlder }: Thread): TimelineRow[] {
  const rows: TimelineRow[] = hasOlder ? [{ kind: 'loader', key: 'loader' }] : [];
  // Gaps in a history that is not loaded yet come with it.
  const loadedFrom = hasOlder && messages[0] ? messageTime(messages[0]) : Number.NEGATIVE_INFINITY;
  const gaps = warnings
    .filter((warning) => isGapWarning(warning) && warning.at_ms >= loadedFrom)
    .sort((a, b) => a.at_ms - b.at_ms);
  let isUnreadPlaced = firstUnreadSeq === null;
  let previous: ChatMessage | null = null;
  let day: number | null = null;

  const hasGapBefore = (message: ChatMessage) => gaps.length > 0 && gaps[0]!.at_ms <= messageTime(message);
  const beginsUnread = ({ seq, outgoing }: ChatMessage) =>
    !isUnreadPlaced && seq !== null && seq >= firstUnreadSeq! && !outgoing;
  const addGap = (warning: HvChatIntegrityWarning) => rows.push({ kind: 'gap', key: gapKey(warning), warning });

  for (const [at, message] of messages.entries()) {
    const time = messageTime(message);
    if (day === null || !isSameDay(day, time)) {
      rows.push({ kind: 'date', key: `d${new Date(time).toDateString()}`, ms: time });
      day = time;
      previous = null;
    }
    while (hasGapBefore(message)) {
      addGap(gaps.shift()!);
      previous = null;
    }
    if (beginsUnread(message)) {
      rows.push({ kind: 'unread', key: 'unread' });
      isUnreadPlaced = true;
      previous = null;
    }
    const key = rowKey(message);
    if (message.kind === 'system' || message.kind === 'undecryptable') {
      rows.push({ kind: message.kind, key, message });
      previous = null;
      continue;
    }
    const next = messages[at + 1];
    const first = previous === null || !sameRun(previous, message);
    const last = !next || hasGapBefore(next) || beginsUnread(next) || !sameRun(message, next);
    rows.push({ kind: 'message', key, message, first, last });
    previous = message;
  }
  gaps.forEach(addGap);
  return rows;
}

const FIXED_HEIGHTS = { loader: 44, date: 44, unread: 36, system: 34, gap: 34, undecryptable: 34 } as const;

/** Until a row is drawn, the list takes it to be this high. The bubbles are drawn to the same measures. */
export function estimateRowHeight(row: TimelineRow, charsPerLine = 62): number {
  if (row.kind !== 'message') return FIXED_HEIGHTS[row.kind];
  const { message, first, last } = row;
  const text = message.text ?? '';
  const lines = Math.max(1, Math.ceil(text.length / charsPerLine) + (text.match(/\n/g)?.length ?? 0));
  return (
    38 +
    22 * lines -
    (first ? 0 : 4) +
    (last ? 8 : 0) +
    (message.reactions.length > 0 ? 20 : 0) +
    (message.reply_to !== null ? 44 : 0)
  );
}
