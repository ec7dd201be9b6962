// What the observer needs to know of a kind of service, and what it accepts as a reading of its chat list.
import * as v from 'valibot';
import type { ChatListReading } from '../../../../shared/assistant/page-operations';
import type { UnreadSummary } from './unread-summary';

export type ChatListPage = {
  /** The page function; it has the operations "chatList" and "chatListStop". */
  readonly fn: string;
  readonly sel: { readonly version: string };
  summarize(reading: ChatListReading, service: { type: string }): UnreadSummary;
};

const ChatListSchema = v.object({
  login: v.picklist(['logged_in', 'logged_out', 'loading']),
  searching: v.boolean(),
  title: v.string(),
  folderUnread: v.nullable(v.number()),
  rows: v.array(v.object({ chat: v.string(), unread: v.number() })),
  rowsSeen: v.number(),
  gen: v.number(),
  at: v.pipe(v.number(), v.finite()),
  mono: v.number(),
  doc: v.string(),
  idx: v.record(v.string(), v.unknown()),
});

export const isChatList = (answer: unknown): answer is ChatListReading => v.is(ChatListSchema, answer);
