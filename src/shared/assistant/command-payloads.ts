// What a command of the hub must carry. All lengths count UTF-16 units.
import * as v from 'valibot';
import { wholeNumber } from '../base/schema-rules';

export const MAX_MESSAGE_CHARS = 4_096;
export const MAX_CHAT_CHARS = 256;
export const DEFAULT_READ_LIMIT = 20;
export const MAX_READ_LIMIT = 100;

const ChatSchema = v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(MAX_CHAT_CHARS));
/** The library's own records would take a list too. */
const RecordSchema = v.custom<Record<string, unknown>>(
  (value) => typeof value === 'object' && value !== null && !Array.isArray(value),
);

export const MessageSendPayloadSchema = v.strictObject({
  to: ChatSchema,
  text: v.pipe(v.string(), v.minLength(1), v.maxLength(MAX_MESSAGE_CHARS)),
});
export const ConversationReadPayloadSchema = v.object({
  chat: ChatSchema,
  limit: v.optional(wholeNumber(1, MAX_READ_LIMIT)),
});
export const UnreadListPayloadSchema = v.nullish(
  v.pipe(RecordSchema, v.object({ include_chats: v.optional(v.boolean(), false) })),
  {},
);
