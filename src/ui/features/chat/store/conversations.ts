// Changes what the page knows of a conversation, and the marks that it has on this device only.
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { chatState, setChatState } from './chat-store';
import { toastChatError } from './error-text';
import { currentToken, isStillCurrent } from './generation';
import { invokeActive } from './requests';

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
