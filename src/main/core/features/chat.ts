// Gives the built-in chat a place in the application.
import type { HvChatManager } from '../../chat/accounts/contract';
import { createChatSubstitute } from '../../chat/accounts/substitute';
import { chatUiPart } from '../../chat/accounts/ui-part';
import type { Feature } from './feature';

export function wireChat(): Feature<HvChatManager, 'chatSession' | 'chatAccounts'> {
  const chat = createChatSubstitute();
  return { service: chat, ui: chatUiPart(chat), start: chat.start, stop: chat.stop };
}
