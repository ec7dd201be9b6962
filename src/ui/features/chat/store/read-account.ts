// Reads what the screens show of an account, in order, whenever the core says that it may be out of date.
import type { HvChatEvent } from '../../../../shared/chat/hvchat-events';
import { loadBlocks, loadProfile } from './account-data';
import { chatState, setChatState } from './chat-store';
import { currentToken, isStillCurrent, perGeneration } from './generation';
import { IS_APPLIED_AGAIN, reduceChatEvent } from './live-events';
import { loadLatestPage } from './message-pages';
import { peopleOf, requestUsers } from './people';
import { invokeActive } from './requests';
import { openShellTarget } from './selection';
import { isStageAttached } from './viewing';

const MAX_BUFFERED = 2_000;

/** The epoch for which the data was last read. */
const lastRead = perGeneration(() => ({ epoch: -1 }));
/** One buffer for each list that is being read: it may be older than the events that arrive meanwhile. */
const buffers = perGeneration(() => new Set<HvChatEvent[]>());

/** The core raises the epoch when an engine is ready, and when the lock or the privacy screen opens. */
export function readAccount() {
  const { status, selectedId, listFailed } = chatState();
  if (!isStageAttached() || status.phase !== 'ready') return;
  const isSameEpoch = status.epoch === lastRead().epoch;
  if (isSameEpoch && !listFailed) return;
  lastRead().epoch = status.epoch;
  void readConversations(selectedId);
  if (isSameEpoch) return; // only the list had failed
  void loadProfile();
  void loadBlocks();
  openShellTarget();
}

/** The messages come after the list: it knows which of them are unread. */
async function readConversations(openId: string | null) {
  const token = currentToken();
  await loadConversationList();
  if (openId !== null && isStillCurrent(token) && chatState().listLoaded) void loadLatestPage(openId);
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

/** What the core tells while the list is being read is applied to it once it is there. */
export function takeChatEvent(event: HvChatEvent) {
  if (IS_APPLIED_AGAIN[event.type]) {
    for (const buffer of buffers()) {
      buffer.push(event);
      if (buffer.length > MAX_BUFFERED) buffer.shift();
    }
  }
  if (chatState().listLoaded || event.type === 'devices') reduceChatEvent(event);
}
