// Decides whether a message that the engine shows is one that the user has discarded.
import type { HvChatConversationView, HvChatMessageView } from '../../../../shared/chat/chat-records';
import type { DiscardedIds } from './discarded-ids';

export type DiscardedViewDeps = {
  discarded: DiscardedIds;
  /** It was delivered all the same, so the user must see it. */
  onDelivered: () => void;
  deleteLocal: (conversationId: string, messageId: string) => void;
};
export type DiscardedView = ReturnType<typeof createDiscardedView>;

export function createDiscardedView({ discarded, onDelivered, deleteLocal }: DiscardedViewDeps) {
  function isShown({ conversation_id, client_msg_id, outgoing, seq, status }: HvChatMessageView): boolean {
    if (!outgoing || !discarded.has(conversation_id, client_msg_id)) return true;
    if (seq !== null) {
      discarded.remove(client_msg_id);
      onDelivered();
      return true;
    }
    if (status === 'failed') {
      discarded.remove(client_msg_id);
      deleteLocal(conversation_id, client_msg_id);
    }
    return false;
  }

  return Object.freeze({
    isShown,
    conversation: (view: HvChatConversationView): HvChatConversationView =>
      view.last_message && !isShown(view.last_message) ? { ...view, last_message: null } : view,
    isListed: discarded.has,
  });
}
