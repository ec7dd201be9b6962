// Marks a conversation read as soon as the user can really see its newest messages.
import { useEffect, useRef } from 'react';
import { useChatSeen } from '../signals/use-chat-seen';
import { useHvChatClientStore } from '../store/chat-store';
import { scheduleMarkRead } from '../store/read-marks';

export function useMarkRead(conversationId: string, isAtEnd: boolean) {
  const isSeen = useChatSeen();
  const unread = useHvChatClientStore((state) => state.conversations[conversationId]?.unread ?? 0);
  const lastSeq = useHvChatClientStore((state) => state.threads[conversationId]?.messages.at(-1)?.seq ?? null);
  // A thread that is not in the store gives undefined, which is not null either, so it counts as
  // loading and nothing is marked.
  const isLoading = useHvChatClientStore((state) => state.threads[conversationId]?.loading !== null);
  const markedSeq = useRef(0);
  const isDue = isSeen && unread > 0 && isAtEnd && !isLoading;

  // Marks one newest message once, even if `unread` changes meanwhile. Without a known message
  // there is nothing to compare, so a change of `unread` schedules again.
  useEffect(() => {
    if (!isDue || (lastSeq !== null && lastSeq === markedSeq.current)) return;
    markedSeq.current = lastSeq ?? 0;
    scheduleMarkRead(conversationId);
  }, [isDue, lastSeq, unread, conversationId]);
}
