// Marks a conversation read, a moment after its newest messages were seen.
import { chatState } from './chat-store';
import { updateConversation } from './conversations';
import { afterDelay, perGeneration } from './generation';
import { lastSeq } from './message-order';
import { invokeForSlot } from './requests';
import { threadOf } from './threads';

const MARK_READ_DELAY_MS = 350;

/**
 * One cancel function per conversation whose mark is waiting.
 */
const planned = perGeneration(() => new Map<string, () => void>());

export function scheduleMarkRead(conversationId: string) {
  const { slot, conversations } = chatState();
  const conversation = conversations[conversationId];
  const thread = threadOf(conversationId);
  // With newer messages still to load, the last one here is not the newest, so nothing is marked.
  if (!conversation || !thread || thread.hasNewer) return;
  const seq = lastSeq(thread.messages);
  // With unread messages left, the mark goes out even when the seq is already covered.
  if (seq === 0 || (conversation.unread === 0 && seq <= conversation.read_up_to_seq)) return;

  // Cancels the earlier timer, so a burst of calls ends in one request.
  planned().get(conversationId)?.();
  const cancel = afterDelay(MARK_READ_DELAY_MS, () => {
    planned().delete(conversationId);
    // Read again after the wait: if the mark moved to 12 meanwhile, a planned 10 leaves it at 12.
    const readSoFar = chatState().conversations[conversationId]?.read_up_to_seq ?? 0;
    updateConversation(conversationId, { unread: 0, mention_unread: 0, read_up_to_seq: Math.max(readSoFar, seq) });
    // The slot is the one from the time of planning, so switching accounts does not redirect the
    // request.
    void invokeForSlot(slot, 'markRead', conversationId, seq);
  });
  planned().set(conversationId, cancel);
}
