// The pages whose chat list can be watched. Their texts are large.
import telegramPage from 'page-function:telegram';
import whatsappPage from 'page-function:whatsapp';
import { TG_SELECTORS } from '../../../../shared/assistant/telegram-page';
import { WA_SELECTORS } from '../../../../shared/assistant/whatsapp-selectors';

import type { ChatListPage } from './chat-list-page';
import { summarizeTelegram, summarizeWhatsApp } from './unread-summary';

export const whatsappChatList: ChatListPage = { fn: whatsappPage, sel: WA_SELECTORS, summarize: summarizeWhatsApp };
export const telegramChatList: ChatListPage = { fn: telegramPage, sel: TG_SELECTORS, summarize: summarizeTelegram };
