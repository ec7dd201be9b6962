// What a command of the hub answers. All lengths count UTF-16 units.
import * as v from 'valibot';
import { matching, wholeNumber } from '../base/schema-rules';
import { INBOX_CHAT_ID_PATTERN } from '../online/hub-frames';
import { MAX_CHAT_CHARS, MAX_READ_LIMIT } from './command-payloads';

export const MAX_RESULT_TEXT_CHARS = 4_096;
export const MAX_PREVIEW_CHARS = 1_024;
export const MAX_TIME_CHARS = 64;
export const MAX_UNREAD_CHATS = 100;
export const MAX_UNREAD_COUNT = 1_000_000;

const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
const ChatSchema = text(1, MAX_CHAT_CHARS);
const TimeSchema = v.nullable(text(0, MAX_TIME_CHARS));
const UnreadSchema = wholeNumber(0, MAX_UNREAD_COUNT);

export const MessageSendResultSchema = v.strictObject({
  /** "pending": the send was triggered, but the service does not show it as sent. */
  status: v.picklist(['sent', 'pending']),
  chat: ChatSchema,
  message_id: v.optional(text(1, 256)),
  chat_id: v.optional(matching(INBOX_CHAT_ID_PATTERN)),
  /** The same text to the same person was on its way already: this is that message. */
  duplicate: v.optional(v.boolean()),
  /** The service shows the message in other characters: it has taken some of them as formatting. */
  text_changed: v.optional(v.boolean()),
});

const SentBySchema = v.strictObject({
  kind: v.picklist(['owner', 'member', 'ai']),
  id: v.nullable(matching(/^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)),
});
export const ConversationMessageSchema = v.strictObject({
  direction: v.picklist(['in', 'out']),
  author: v.nullable(text(0, MAX_CHAT_CHARS)),
  text: text(0, MAX_RESULT_TEXT_CHARS),
  time: TimeSchema,
  /** The same with date and zone, where it is known. */
  at: v.optional(v.pipe(v.string(), v.isoTimestamp())),
  key: v.optional(matching(INBOX_CHAT_ID_PATTERN)),
  sent_by: v.optional(SentBySchema),
});
export const ConversationReadResultSchema = v.strictObject({
  chat: ChatSchema,
  messages: v.pipe(v.array(ConversationMessageSchema), v.maxLength(MAX_READ_LIMIT)),
});

export const UnreadChatSchema = v.strictObject({
  chat: ChatSchema,
  unread: UnreadSchema,
  preview: v.nullable(text(0, MAX_PREVIEW_CHARS)),
  time: TimeSchema,
  /** The same with date and zone. Where the service shows only a day, its date. */
  at: v.optional(v.union([v.pipe(v.string(), v.isoTimestamp()), v.pipe(v.string(), v.isoDate())])),
  /** Absent where the service does not tell. */
  group: v.optional(v.boolean()),
});
export const UnreadListResultSchema = v.strictObject({
  total: wholeNumber(0, Number.MAX_SAFE_INTEGER),
  services: v.array(
    v.strictObject({
      service: text(1, 128),
      account: text(1, 128),
      name: text(1, 128),
      unread: UnreadSchema,
      chats: v.optional(v.pipe(v.array(UnreadChatSchema), v.maxLength(MAX_UNREAD_CHATS))),
      /** The service counts so many more unread chats than were found. */
      chats_missing: v.optional(UnreadSchema),
      chats_skipped: v.optional(v.picklist(['in_use', 'not_logged_in', 'reads_disabled', 'permission'])),
    }),
  ),
});

export type MessageSendResult = v.InferOutput<typeof MessageSendResultSchema>;
export type SentBy = v.InferOutput<typeof SentBySchema>;
export type ConversationMessage = v.InferOutput<typeof ConversationMessageSchema>;
export type ConversationReadResult = v.InferOutput<typeof ConversationReadResultSchema>;
export type UnreadChat = v.InferOutput<typeof UnreadChatSchema>;
export type UnreadListResult = v.InferOutput<typeof UnreadListResultSchema>;
