// Opens conversations, also one that a notification or a search has found.
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { chatState, setChatState } from './chat-store';
import { currentToken, isStillCurrent } from './generation';
import { reduceChatEvent } from './live-events';
import { catchUpThread, firstUnreadOf, loadLatestPage, showMessage } from './message-pages';
import { invokeActive } from './requests';
import { evictThreads, threadOf, updateThread } from './threads';
import { reportViewing } from './viewing';

function select(id: string | null, hasFocus: boolean) {
  setChatState(({ composerFocus }) => ({
    selectedId: id,
    composerFocus: id !== null && hasFocus ? composerFocus + 1 : composerFocus,
  }));
  if (id !== null) updateThread(id, { firstUnreadSeq: firstUnreadOf(chatState().conversations[id]) });
  reportViewing();
}

/** Leaves the middle of the history: the newest messages come in its place, and what waits to be sent stays. */
function returnToNewest(id: string) {
  updateThread(id, ({ messages }) => ({ messages: messages.filter(({ seq }) => seq === null) }));
  void loadLatestPage(id);
}

/** `focus`: the composer takes the keyboard. */
export function selectConversation(id: string | null, { focus = false } = {}) {
  const isOpen = id === chatState().selectedId;
  select(id, focus);
  if (id === null) return;
  updateThread(id, { jump: null });
  const thread = threadOf(id);
  if (!thread || thread.failed) void loadLatestPage(id);
  else if (!thread.hasNewer) void catchUpThread(id);
  else if (!isOpen) returnToNewest(id);
  evictThreads(id);
}

/** The chat's stage is shown again: the open conversation goes on where the user stopped reading. */
export function resumeReading() {
  const { selectedId: id, conversations } = chatState();
  if (id === null) return;
  updateThread(id, { jump: null, firstUnreadSeq: firstUnreadOf(conversations[id]) });
  if (threadOf(id)?.hasNewer) returnToNewest(id);
}

export async function jumpToMessage(conversationId: string, messageId: string, seq: number | null) {
  select(conversationId, false);
  const shown = showMessage(conversationId, messageId, seq);
  evictThreads(conversationId);
  await shown;
}

export async function revealConversation(id: string) {
  if (!chatState().conversations[id]) {
    const token = currentToken();
    const answer = await invokeActive('readConversation', id);
    if (!answer.ok || !isStillCurrent(token)) return;
    reduceChatEvent({ type: 'conversation', conversation: answer.value.conversation });
  }
  selectConversation(id, { focus: true });
}

/** What the shell was asked to show, for example by a click on a notification. It waits until the chat can show it. */
export function openShellTarget() {
  const { target } = useHvChatShellStore.getState();
  if (target === null || chatState().status.phase !== 'ready') return;
  useHvChatShellStore.setState({ target: null });
  void revealConversation(target);
}
