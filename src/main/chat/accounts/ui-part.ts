// What the main window's page asks and hears of the built-in chat.
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { HvChatManager } from './contract';

export const chatUiPart = (chat: HvChatManager): UiPartsOf<'chatSession' | 'chatAccounts'> => ({
  chatSession: {
    requests: chat,
    events: { 'hvchat:changed': chat.onChange, 'hvchat:event': chat.onEvent, 'hvchat:open': chat.onOpenRequest },
  },
  chatAccounts: { requests: chat, events: { 'hvchat:accounts': chat.onAccounts } },
});
