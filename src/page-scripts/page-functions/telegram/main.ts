// The page function of Telegram Web K: all that the core reads and does in that page.
import type { TelegramOperations, TelegramSelectors } from '../../../shared/assistant/telegram-page';
import { definePageFunction } from '../common/page-function';
import { chatOperations } from './chat';
import { leftColumnOperations } from './left-column';

export default definePageFunction<TelegramSelectors, TelegramOperations>((sel) => ({
  ...chatOperations(sel),
  ...leftColumnOperations(sel),
}));
