// Makes the list of unread chats from the rows that a page showed.
import { MAX_CHAT_CHARS } from '../../../shared/assistant/command-payloads';
import {
  MAX_PREVIEW_CHARS,
  MAX_TIME_CHARS,
  MAX_UNREAD_COUNT,
  type UnreadChat,
} from '../../../shared/assistant/command-results';
import type { UnreadRow } from '../../../shared/assistant/page-operations';
import { cleanOptional, cleanString } from './text-rules';

export const cleanUnreadChats = (rows: readonly UnreadRow[], limit: number): UnreadChat[] =>
  rows
    .map(({ chat, unread, preview, time }) => ({
      chat: cleanString(chat, MAX_CHAT_CHARS),
      unread: Math.min(MAX_UNREAD_COUNT, Math.trunc(unread)),
      preview: cleanOptional(preview, MAX_PREVIEW_CHARS),
      time: cleanOptional(time, MAX_TIME_CHARS),
    }))
    .filter(({ chat, unread }) => chat !== '' && unread > 0)
    .slice(0, limit);
