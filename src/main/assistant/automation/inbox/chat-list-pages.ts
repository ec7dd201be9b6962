// The types of service whose chat list can be watched.
import telegramPage from 'page-function:telegram';
import { TG_SELECTORS } from '../../../../shared/assistant/telegram-page';
import type { ChatListPage } from './chat-list-page';
import { summarizeTelegram } from './unread-summary';

export const CHAT_LIST_PAGES: ReadonlyMap<string, ChatListPage> = new Map([
  ['telegram', { fn: telegramPage, sel: TG_SELECTORS, summarize: summarizeTelegram }],
]);
