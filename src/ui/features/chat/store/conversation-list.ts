// Reads the conversations, and changes the marks that they have on this device only.
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import type { HvChatEvent } from '../../../../shared/chat/hvchat-events';
import { chatState, setChatState } from './chat-store';
import { toastChatError } from './error-text';
import { currentToken, isStillCurrent, perGeneration } from './generation';
import { reduceChatEvent } from './live-events';
import { peopleOf, requestUsers } from './people';
import { invokeActive } from './requests';

const MAX_BUFFERED = 2_000;

/** One buffer for each list that is being read: it may be older than the events that arrive meanwhile. */
const buffers = perGeneration(() => new Set<HvChatEvent[]>());

export function recordChatEvent(event: HvChatEvent) {
  if (event.type === 'typing' || event.type === 'devices') return;
  for (const buffer of buffers()) {
    buffer.push(event);
    if (buffer.length > MAX_BUFFERED) buffer.shift();
  }
}

export async function loadConversationList() {
  const token = currentToken();
  const buffer: HvChatEvent[] = [];
  buffers().add(buffer);
  const answer = await invokeActive('readConversations');
  if (!isStillCurrent(token)) return;
  buffers().delete(buffer);
  if (!answer.ok) {
    setChatState(({ listLoaded }) => ({ listFailed: !listLoaded }));
    return;
  }
  const { conversations } = answer.value;
  setChatState({
    conversations: Object.fromEntries(conversations.map((one) => [one.conversation_id, one])),
    listLoaded: true,
    listFailed: false,
  });
  for (const event of buffer) reduceChatEvent(event);
  requestUsers(conversations.flatMap(peopleOf));
}

type Flags = Pick<HvChatConversationView, 'muted' | 'pinned' | 'archived'>;

export function updateConversation(id: string, patch: Partial<HvChatConversationView>) {
  setChatState((state) => {
    const conversation = state.conversations[id];
    return conversation ? { conversations: { ...state.conversations, [id]: { ...conversation, ...patch } } } : state;
  });
}

async function setConversationFlags(id: string, patch: Partial<Flags>) {
  const before = chatState().conversations[id];
  if (!before) return;
  const token = currentToken();
  updateConversation(id, patch);
  const answer = await invokeActive('setConversationLocal', id, patch);
  if (answer.ok || !isStillCurrent(token)) return;
  toastChatError(answer);
  const names = Object.keys(patch) as Array<keyof Flags>;
  updateConversation(id, Object.fromEntries(names.map((name) => [name, before[name]])));
}

const toggle = (flag: keyof Flags) => (id: string) =>
  setConversationFlags(id, { [flag]: !chatState().conversations[id]?.[flag] });

export const toggleMuted = toggle('muted');
export const togglePinned = toggle('pinned');
export const toggleArchived = toggle('archived');
