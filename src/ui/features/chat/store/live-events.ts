// Applies what the core tells of the chat while it runs.
import type { HvChatIntegrityWarning } from '../../../../shared/chat/chat-records';
import type { HvChatEvent } from '../../../../shared/chat/hvchat-events';
import { messageTime } from '../format/chat-names';
import { type ChatMessage, type ChatThread, chatState, setChatState } from './chat-store';
import { updateConversation } from './conversations';
import { currentToken, isStillCurrent } from './generation';
import { stampLive } from './live-stamps';
import { findMessage, firstSeq, upsertMessage } from './message-order';
import { peopleInMessages, peopleOf, requestUsers } from './people';
import { invokeActive } from './requests';
import { applyPending } from './sending';
import { updateThread } from './threads';
import { applyTyping } from './typing';
import { reportViewing } from './viewing';

/**
 * Per conversation; addWarning drops the oldest beyond this.
 */
const MAX_WARNINGS = 256;
const MAX_ARRIVALS = 50;

/**
 * Answers just the parts of the thread that change. A message that does not fit the loaded window
 * still raises newestSeq, and loadAtEnd later tells from this that it has to read on.
 */
function withLiveMessage(thread: ChatThread, message: ChatMessage): Partial<ChatThread> {
  const { messages, hasOlder, hasNewer, loading, arrivals, newestSeq } = thread;
  // A reaction to an old message brings it alone. Put above the others, it would hide that those between are missing.
  const isOlder = hasOlder && message.seq !== null && message.seq < firstSeq(messages);
  // While the newest page is being read, it may be too old for this message.
  const isInWindow = !isOlder && (!hasNewer || loading === 'initial');
  // A message that is shown already is replaced wherever the window stands, so an edit reaches it.
  // With seq 100 to 160 loaded and older ones left, a reaction to 40 changes no row, while one to
  // 120 does.
  const belongsHere = isInWindow || findMessage(messages, message.client_msg_id);
  // An edit or a reaction comes with the old seq of its message, so it does not count as an
  // arrival. The same holds when a buffered event is applied a second time.
  const isNew = message.seq !== null && message.seq > newestSeq;
  // The number goes on from the last arrival, not from the length of the list: after 1 to 50 comes
  // 51, and 1 falls out.
  const arrival = { number: (arrivals.at(-1)?.number ?? 0) + 1, message };
  return {
    ...(belongsHere && { messages: upsertMessage(messages, message) }),
    ...(isNew && { newestSeq: message.seq! }),
    ...(isNew && !message.outgoing && { arrivals: [...arrivals, arrival].slice(-MAX_ARRIVALS) }),
  };
}

/**
 * The stamp lets this copy win over the one in a page that was asked for before it came.
 */
function applyLiveMessage(message: ChatMessage) {
  const { conversation_id: id, sender_account_id: sender, client_msg_id } = message;
  stampLive(message);
  requestUsers(peopleInMessages([message]));
  updateThread(id, (thread) => withLiveMessage(thread, message));

  const conversation = chatState().conversations[id];
  const last = conversation?.last_message;
  // The event may repeat the message that the list shows, for instance with a new text. Its time
  // is kept, so the conversation does not move.
  if (last?.client_msg_id === client_msg_id) {
    // The time by which the list is sorted came with the conversation.
    updateConversation(id, { last_message: { ...message, sent_at_ms: last.sent_at_ms } });
  } else if (conversation && (!last || messageTime(message) >= messageTime(last))) {
    // On equal times the one that came later wins. A change to an older message fails the
    // comparison and leaves the preview alone.
    updateConversation(id, { last_message: message });
  }
  if (chatState().typing[id]?.[sender] !== undefined) applyTyping(id, sender, false);
}

/**
 * The list, the thread and the selection change in one update, so that selectedId does not point
 * to a conversation that is gone in between.
 */
function removeConversation(id: string) {
  setChatState(({ conversations: { [id]: _, ...conversations }, threads: { [id]: __, ...threads }, selectedId }) => ({
    conversations,
    threads,
    selectedId: selectedId === id ? null : selectedId,
  }));
  reportViewing();
}

function addWarning(conversationId: string, warning: HvChatIntegrityWarning) {
  const warnings = chatState().conversations[conversationId]?.warnings ?? [];
  // A warning has no id, so these four fields together stand for one. Applying a buffered event
  // again must not list it twice.
  const isKnown = warnings.some(
    ({ kind, at_ms, account_id, device_id }) =>
      kind === warning.kind &&
      at_ms === warning.at_ms &&
      account_id === warning.account_id &&
      device_id === warning.device_id,
  );
  if (!isKnown) updateConversation(conversationId, { warnings: [...warnings, warning].slice(-MAX_WARNINGS) });
}

/**
 * Goes through the reducer like an event from the core, so an open dialog and the names are looked
 * after, too. If the read fails, the old conversation stays.
 */
async function readAgain(conversationId: string) {
  const token = currentToken();
  const answer = await invokeActive('readConversation', conversationId);
  if (answer.ok && isStillCurrent(token)) {
    reduceChatEvent({ type: 'conversation', conversation: answer.value.conversation });
  }
}

/** What comes while the list is being read is applied to that list, too, unless it would count twice. */
export const IS_APPLIED_AGAIN: Readonly<Record<HvChatEvent['type'], boolean>> = {
  message: true,
  conversation: true,
  pending: true,
  conversationRemoved: true,
  typing: false,
  integrity: true,
  identityChanged: true,
  devices: false,
};

export function reduceChatEvent(event: HvChatEvent) {
  switch (event.type) {
    case 'message':
      applyLiveMessage(event.message);
      break;
    case 'conversation': {
      const { conversation } = event;
      const id = conversation.conversation_id;
      setChatState(({ conversations, dialog }) => {
        // The dialog that offers to recreate a broken conversation closes by itself once that
        // conversation arrives in another state.
        const isMended = dialog?.type === 'recreate' && dialog.conversationId === id && conversation.state !== 'broken';
        return { conversations: { ...conversations, [id]: conversation }, dialog: isMended ? null : dialog };
      });
      requestUsers(peopleOf(conversation));
      break;
    }
    case 'pending':
      applyPending(event.conversation_id, event.pending);
      break;
    case 'conversationRemoved':
      removeConversation(event.conversation_id);
      break;
    case 'typing':
      applyTyping(event.conversation_id, event.account_id, event.active);
      break;
    case 'integrity':
      addWarning(event.conversation_id, event.warning);
      break;
    case 'identityChanged': {
      const { account_id, aik_fp, conversations, rejected } = event;
      // A rejected identity is noted beside the known one: identityFp stays as it was, and no
      // conversation is read again.
      if (rejected) {
        setChatState(({ rejectedIdentity }) => ({
          rejectedIdentity: { ...rejectedIdentity, [account_id]: { aik_fp, conversations } },
        }));
        break;
      }
      setChatState(({ identityFp }) => ({ identityFp: { ...identityFp, [account_id]: aik_fp } }));
      // The reads run side by side, so one that fails does not hold up the others.
      for (const id of conversations) void readAgain(id);
      break;
    }
    case 'devices':
      setChatState({ devices: event.devices });
      break;
    // Does nothing at run time. A new event type without a case of its own fails to compile here.
    default:
      event satisfies never;
  }
}
