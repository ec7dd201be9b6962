// Where the line "Unread" stands. What comes while nobody looks begins it anew.
import { useEffect } from 'react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { useChatSeen } from '../signals/use-chat-seen';
import { useHvChatClientStore } from '../store/chat-store';
import { firstUnreadOf } from '../store/message-pages';
import { updateThread } from '../store/threads';

/** `isHeld`: the line must stay in sight until somebody looks. */
export function useUnreadLine(conversation: HvChatConversationView) {
  const { conversation_id: id } = conversation;
  const known = useHvChatClientStore((state) => state.threads[id]?.firstUnreadSeq ?? null);
  const isSeen = useChatSeen();
  const unseen = isSeen ? null : firstUnreadOf(conversation);
  useEffect(() => {
    if (unseen !== null) updateThread(id, { firstUnreadSeq: unseen });
  }, [id, unseen]);
  return { firstUnreadSeq: unseen ?? known, isHeld: unseen !== null };
}
