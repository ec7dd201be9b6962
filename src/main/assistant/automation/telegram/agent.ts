// Telegram's page function with its selector table.
import telegramPage from 'page-function:telegram';
import { type TelegramOperations, TG_SELECTORS } from '../../../../shared/assistant/telegram-page';
import type { PageAgent } from '../page-agent';

export const TELEGRAM_AGENT: PageAgent<TelegramOperations> = { fn: telegramPage, sel: TG_SELECTORS };
