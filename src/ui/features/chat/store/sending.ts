// Sends messages. Each is shown at once and never lost: the core's queue takes it over, and tells what becomes of it.
// The answer, the queue's reports and the engine's copy of the message come in any order.
import type { HvChatPendingItem } from '../../../../shared/chat/hvchat-events';
import type { ChatMessage } from './chat-store';
import { toastChatError } from './error-text';
import { currentToken, isStillCurrent } from './generation';
import { findMessage, replaceMessage, upsertMessage, withoutMessage } from './message-order';
import { loadLatestPage } from './message-pages';
import { confirmLocal, localMessage, pendingToMessage, withPending } from './pending-messages';
import { invokeActive, invokeForSlot, type OperationValue } from './requests';
import { beginFlight, endFlight, isInFlight, noteQueue } from './sends-in-flight';
import { ensureThread, threadOf, updateThread } from './threads';

type SendOptions = { replyTo?: string | null; mentions?: readonly string[]; retryId?: string };
type SendAnswer = Awaited<ReturnType<typeof invokeForSlot<'sendMessage'>>>;

/**
 * 16 random bytes become 32 hex digits; the padding keeps a byte such as 5 as "05", so the length
 * is fixed.
 */
const newClientMsgId = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('');

export async function sendChatMessage(
  conversationId: string,
  text: string,
  { replyTo = null, mentions = [], retryId }: SendOptions = {},
) {
  // A retry keeps its id, so the queue's reports and the engine's copy still find the same
  // message.
  const id = retryId ?? newClientMsgId();
  const before = findMessage(threadOf(conversationId)?.messages, id);
  // A second call for a send that is still out does nothing, and neither does one for a message
  // the engine already has.
  if (isInFlight(id) || (before && !before.localOnly)) return;

  const token = currentToken();
  // Has to come before the request: from here applyPending leaves the message alone, and noteQueue
  // collects what the queue says about it.
  beginFlight(id, conversationId);
  // Before anything is waited for, so that it goes to its own account whatever the user does next.
  const sending = invokeForSlot(token.slot, 'sendMessage', {
    conversation_id: conversationId,
    text,
    client_msg_id: id,
    ...(replyTo !== null && { reply_to: replyTo }),
    ...(mentions.length > 0 && { mentions }),
  });
  // On a retry localKey and maybeStored come from the earlier copy: the row keeps its key, and a
  // doubt whether the message was stored is not forgotten.
  const message: ChatMessage = {
    ...localMessage({
      conversation_id: conversationId,
      client_msg_id: id,
      text,
      reply_to: replyTo,
      mentions,
      sent_at_ms: Date.now(),
    }),
    localKey: before?.localKey ?? id,
    maybeStored: before?.maybeStored ?? false,
  };
  // From the middle of the history the reader first comes back to the newest messages.
  if (threadOf(conversationId)?.hasNewer) await loadLatestPage(conversationId);
  // Loading the page may have taken a while; after an account change the message must not land in
  // the new account's threads. The request itself runs on.
  if (isStillCurrent(token)) showSend(message);

  // Awaited only after the message is shown, since applyAnswer changes a message that is in the
  // list and does not add one.
  const answer = await sending;
  if (isStillCurrent(token)) applyAnswer(conversationId, id, answer);
}

function showSend(message: ChatMessage) {
  // Without a cached thread one is made here; loading is null because a new thread would otherwise
  // count as loading its first page.
  ensureThread(message.conversation_id, { loading: null });
  updateThread(message.conversation_id, ({ messages }) => {
    const there = findMessage(messages, message.client_msg_id);
    if (there && !there.localOnly) return {}; // the engine's copy was faster
    return { messages: upsertMessage(withoutMessage(messages, message.client_msg_id), message), firstUnreadSeq: null };
  });
}

function applyAnswer(conversationId: string, id: string, answer: SendAnswer) {
  // Ends the flight and takes its last report in one step. From now on applyPending handles this
  // message again.
  const report = endFlight(id);
  updateThread(conversationId, ({ messages }) => {
    if (answer.ok) return { messages: confirmed(messages, id, answer.value) };
    return {
      messages: replaceMessage(messages, id, (message) => {
        // The order decides: the engine's copy wins, then what the queue reported during the
        // flight, and the answer's own error comes last.
        if (!message.localOnly) return message;
        // The queue had held the message and then no longer did, so it counts as sent although the
        // answer was an error.
        if (report === 'gone') return confirmLocal(message);
        if (report !== null) return pendingToMessage(message, report);
        // Uncertain and held sends show as queued, without an error. An answer with an error and
        // no pending value gives "failed" with mainOwned false, so a later queue list that lacks
        // the message leaves it in place.
        const isWaiting = answer.pending === 'uncertain' || answer.pending === 'held';
        return {
          ...message,
          status: isWaiting ? 'queued' : 'failed',
          failure: isWaiting ? null : answer.error,
          mainOwned: answer.pending !== undefined,
          uncertain: answer.pending === 'uncertain',
          held: answer.pending === 'held',
          maybeStored: message.maybeStored || answer.pending === 'uncertain',
        };
      }),
    };
  });
}

/** The engine may have given the message another id. */
function confirmed(
  messages: readonly ChatMessage[],
  id: string,
  { client_msg_id }: OperationValue<'sendMessage'>,
): readonly ChatMessage[] {
  // The engine's copy is already in the list under its own id; keeping the local one would show
  // the message twice.
  if (client_msg_id !== id && findMessage(messages, client_msg_id)) return withoutMessage(messages, id);
  return replaceMessage(messages, id, (message) => confirmLocal(message, client_msg_id));
}

/** All sends of the conversation that the core's queue holds now. */
export function applyPending(conversationId: string, pending: readonly HvChatPendingItem[]) {
  const thread = threadOf(conversationId);
  // Comes before the check for a thread: a send in flight must learn of the queue even when its
  // thread is not cached.
  noteQueue(conversationId, pending);
  if (!thread) return;
  const items = new Map(pending.map((item) => [item.client_msg_id, item]));
  // In flatMap an empty array removes the message, and a plain message stays or is replaced.
  const updated = thread.messages.flatMap((message) => {
    if (!message.localOnly || isInFlight(message.client_msg_id)) return message;
    const item = items.get(message.client_msg_id);
    if (item) return pendingToMessage(message, item);
    // The queue never took this one over, so its absence from the list says nothing.
    if (!message.mainOwned) return message;
    // A message the queue owned and no longer lists is done: a failed one disappears, any other is
    // confirmed.
    return message.status === 'failed' ? [] : confirmLocal(message);
  });
  const messages = withPending(updated, pending);
  // Compares by identity, which works because untouched messages are passed on as the same
  // objects. Without a change the store is not written.
  const hasChanged =
    messages.length !== thread.messages.length || messages.some((one, at) => one !== thread.messages[at]);
  if (hasChanged) updateThread(conversationId, { messages });
}

export async function retryChatMessage(conversationId: string, message: ChatMessage) {
  const { client_msg_id: id, text, reply_to, mentions } = message;
  // A local message is sent anew from its own text under the old id; one that the engine has is
  // retried by id alone.
  if (message.localOnly && text !== null) {
    await sendChatMessage(conversationId, text, { replyTo: reply_to, mentions, retryId: id });
    return;
  }
  const mark = (changes: Partial<ChatMessage>) =>
    updateThread(conversationId, ({ messages }) => ({
      messages: replaceMessage(messages, id, (old) => ({ ...old, ...changes })),
    }));
  const token = currentToken();
  mark({ status: 'sending', failure: null });
  const answer = await invokeActive('retryMessage', conversationId, id);
  // On success nothing more is written here. After an account change neither the toast nor the
  // mark would belong to what is on the screen.
  if (answer.ok || !isStillCurrent(token)) return;
  toastChatError(answer);
  mark({ status: 'failed', failure: answer.error });
}
