// The types of service whose chat list can be watched.
import telegramPage from 'page-function:telegram';
import whatsappPage from 'page-function:whatsapp';
import { TG_SELECTORS } from '../../../../shared/assistant/telegram-page';
import { WA_SELECTORS } from '../../../../shared/assistant/whatsapp-selectors';

import type { ChatListPage } from './chat-list-page';
import { summarizeTelegram, summarizeWhatsApp } from './unread-summary';

export const CHAT_LIST_PAGES: ReadonlyMap<string, ChatListPage> = new Map([
  ['whatsapp', { fn: whatsappPage, sel: WA_SELECTORS, summarize: summarizeWhatsApp }],
  ['telegram', { fn: telegramPage, sel: TG_SELECTORS, summarize: summarizeTelegram }],
]);
