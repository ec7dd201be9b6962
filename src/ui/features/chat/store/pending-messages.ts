// How a send that is not confirmed looks in its thread.
import type { HvChatPendingItem } from '../../../../shared/chat/hvchat-events';
import { type ChatMessage, chatState } from './chat-store';
import { findMessage, upsertMessage } from './message-order';
import { isInFlight } from './sends-in-flight';

type NewMessage = Pick<ChatMessage, 'conversation_id' | 'client_msg_id' | 'text' | 'reply_to' | 'sent_at_ms'> & {
  readonly mentions: readonly string[];
};

/** A message of our own that no server has seen. */
export function localMessage({ mentions, ...message }: NewMessage): ChatMessage {
  const { accountId, deviceId } = chatState().status;
  return {
    ...message,
    mentions: [...mentions],
    seq: null,
    sender_account_id: accountId ?? '',
    sender_device_id: deviceId ?? '',
    outgoing: true,
    server_time_ms: null,
    kind: 'text',
    edited_at_ms: null,
    reactions: [],
    status: 'sending',
    failure: null,
    read_by: [],
    system: null,
    identity_pending: false,
    from_blocked: false,
    localKey: message.client_msg_id,
    localOnly: true,
  };
}

const STATUS_OF = { sending: 'sending', uncertain: 'queued', held: 'queued', failed: 'failed' } as const;

/** As the core's queue holds it; `local` is the copy that is shown now. */
export function pendingToMessage(local: ChatMessage | undefined, item: HvChatPendingItem): ChatMessage {
  const { conversation_id, client_msg_id, text, reply_to, mentions } = item;
  const sent_at_ms = local?.sent_at_ms ?? item.sent_at_ms;
  const message = localMessage({ conversation_id, client_msg_id, text, reply_to, mentions, sent_at_ms });
  return {
    ...message,
    sender_account_id: local?.sender_account_id ?? message.sender_account_id,
    sender_device_id: local?.sender_device_id ?? message.sender_device_id,
    localKey: local?.localKey ?? client_msg_id,
    status: STATUS_OF[item.state],
    failure: item.state === 'failed' ? item.failure : null,
    mainOwned: true,
    uncertain: item.state === 'uncertain',
    held: item.state === 'held',
    maybeStored: item.maybe_stored,
  };
}

/** Adds the sends that the core's queue holds and that nobody shows yet. */
export const withPending = (messages: readonly ChatMessage[], pending: readonly HvChatPendingItem[]) =>
  pending.reduce((list, item) => {
    const isShown = isInFlight(item.client_msg_id) || findMessage(list, item.client_msg_id);
    return isShown ? list : upsertMessage(list, pendingToMessage(undefined, item));
  }, messages);

/** The engine has taken it over; its own copy is still to come, unless it is here already. */
export function confirmLocal(message: ChatMessage, id = message.client_msg_id): ChatMessage {
  return {
    ...message,
    client_msg_id: id,
    localOnly: false,
    mainOwned: false,
    uncertain: false,
    held: false,
    ...(message.localOnly && { status: 'queued', failure: null }),
  };
}
