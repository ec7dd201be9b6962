// Collects what has changed, and tells the core once the transaction is through: each thing once, conversations first.
import type { HvChatConversationView, HvChatMessageView } from '../../../shared/chat/chat-records';
import type { Emit } from '../core-pipe';

export type News = Readonly<{
  conversation(id: string): void;
  /** Its conversation counts as changed too. */
  message(conversationId: string, id: string, notify?: boolean): void;
  emit: Emit;
}>;
export type NewsDeps = {
  emit: Emit;
  viewConversation: (id: string) => HvChatConversationView | null;
  viewMessage: (conversationId: string, id: string) => HvChatMessageView | null;
};

export function createNews({ emit, viewConversation, viewMessage }: NewsDeps): News {
  const conversations = new Set<string>();
  const messages = new Map<string, { conversationId: string; id: string; notify: boolean }>();
  const others: Array<() => void> = [];
  let isDue = false;

  function tell() {
    isDue = false;
    for (const id of conversations) {
      const conversation = viewConversation(id);
      if (conversation) emit('event.conversation', { conversation });
    }
    for (const { conversationId, id, notify } of messages.values()) {
      const message = viewMessage(conversationId, id);
      if (message) emit('event.message', { message, notify: notify && message.kind === 'text' });
    }
    conversations.clear();
    messages.clear();
    for (const other of others.splice(0)) other();
  }

  function tellSoon() {
    if (!isDue) queueMicrotask(tell);
    isDue = true;
  }

  return Object.freeze<News>({
    conversation(id) {
      conversations.add(id);
      tellSoon();
    },
    message(conversationId, id, notify = false) {
      const key = conversationId + id;
      conversations.add(conversationId);
      messages.set(key, { conversationId, id, notify: notify || (messages.get(key)?.notify ?? false) });
      tellSoon();
    },
    emit(name, params) {
      others.push(() => emit(name, params));
      tellSoon();
    },
  });
}
