// Reads the pages of a thread: the newest one, those at both ends, and the surroundings of a message.
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import type { HvChatPendingItem } from '../../../../shared/chat/hvchat-events';
import { type ChatMessage, type ChatThread, chatState } from './chat-store';
import { toastChatError } from './error-text';
import { currentToken, isStillCurrent } from './generation';
import { cameAfter, liveCount } from './live-stamps';
import { compareMessages, findMessage, firstSeq, lastSeq, rowKey, upsertMessage } from './message-order';
import { pendingToMessage, withPending } from './pending-messages';
import { peopleInMessages, requestUsers } from './people';
import { invokeActive } from './requests';
import { isInFlight } from './sends-in-flight';
import { ensureThread, threadOf, updateThread } from './threads';

/**
 * Also the measure for jumps and for catching up: half of it goes above the target's seq, and a
 * gap larger than it is not filled by one page.
 */
export const PAGE_SIZE = 60;
const MAX_PAGE_SIZE = 200;
/** Read messages above the first unread one. */
const CONTEXT = 20;

/** Where the line "Unread" goes. */
export const firstUnreadOf = (conversation: HvChatConversationView | undefined): number | null =>
  conversation && conversation.unread > 0 ? conversation.read_up_to_seq + 1 : null;

/** Later loads of the same thread make this one's answer worthless. */
function replaceWindow(conversationId: string, changes: Partial<ChatThread>): () => boolean {
  // Raising the window number makes answers to earlier loads of this thread worthless, including
  // those of loadAtEnd. The function that is returned must be asked again after each await, before
  // anything is written.
  const token = currentToken();
  ensureThread(conversationId);
  updateThread(conversationId, ({ window }) => ({ ...changes, window: window + 1 }));
  const opened = threadOf(conversationId)?.window;
  return () => isStillCurrent(token) && threadOf(conversationId)?.window === opened;
}

export async function loadLatestPage(conversationId: string) {
  const conversation = chatState().conversations[conversationId];
  const unread = conversation?.unread ?? 0;
  // While this is 'initial', withLiveMessage takes in new messages even if the old window did not
  // reach the end.
  const isWanted = replaceWindow(conversationId, { loading: 'initial', failed: false, stalled: null });
  // Must be taken before the request: whatever is stamped above this count came while the page was
  // being read, and may be newer than its copy there.
  const since = liveCount();
  // 10 unread give 60, 100 give 120, and 500 are cut to 200.
  const limit = Math.min(MAX_PAGE_SIZE, Math.max(PAGE_SIZE, unread + CONTEXT));

  const page = await invokeActive('readMessages', { conversation_id: conversationId, limit });
  if (!isWanted()) return;
  if (!page.ok) {
    updateThread(conversationId, { loading: null, failed: true });
    return;
  }
  const queue = await invokeActive('readPending', conversationId);
  if (!isWanted()) return;

  // The unread line is worked out from the conversation as it was before the requests, so reading
  // meanwhile does not move it; a line that is there already stays. If the queue could not be
  // read, null keeps the unsent rows.
  updateThread(conversationId, ({ messages: cached, firstUnreadSeq, newestSeq }) => {
    const messages = mergeLatestPage(page.value.messages, cached, queue.ok ? queue.value.pending : null, since);
    return {
      messages,
      hasOlder: page.value.has_more,
      hasNewer: false,
      loading: null,
      firstUnreadSeq: firstUnreadSeq ?? firstUnreadOf(conversation),
      newestSeq: Math.max(newestSeq, lastSeq(messages)),
    };
  });
  requestUsers(peopleInMessages(page.value.messages));
}

/** Adds to the page what is newer than it, and what has not been confirmed. `pending` is null when nobody knows. */
export function mergeLatestPage(
  page: readonly ChatMessage[],
  cached: readonly ChatMessage[],
  pending: readonly HvChatPendingItem[] | null,
  since: number,
): readonly ChatMessage[] {
  const known = new Map(cached.map((message) => [message.client_msg_id, message]));
  const merged = page.map((message) => {
    const copy = known.get(message.client_msg_id);
    if (!copy) return message;
    // A confirmed copy that came by event since the request wins over the page. Otherwise the page
    // wins but takes over the localKey, so that the row of one's own send keeps its identity on
    // the screen.
    if (!copy.localOnly && cameAfter(message, since)) return copy;
    return copy.localKey === undefined ? message : { ...message, localKey: copy.localKey };
  });

  const inPage = new Set(page.map(({ client_msg_id }) => client_msg_id));
  const queued = new Set(pending?.map(({ client_msg_id }) => client_msg_id));
  // The core had this send but no longer lists it, and no request for it is under way, so the
  // cached copy is out of date. With an unknown queue nothing may be dropped on these grounds.
  const isLeftByQueue = (message: ChatMessage) =>
    pending !== null && message.mainOwned && !queued.has(message.client_msg_id) && !isInFlight(message.client_msg_id);
  const newer = cached.filter((message) => {
    if (inPage.has(message.client_msg_id)) return false;
    // With a page that ends at 160, a cached 161 stays, while a cached 150 that the page lacks is
    // dropped. An empty page has 0 as its last seq and would let all of them through, so there
    // just those that came by event since the request stay.
    if (message.seq !== null) return message.seq > lastSeq(page) && (page.length > 0 || cameAfter(message, since));
    return message.localKey !== undefined && !isLeftByQueue(message);
  });

  // Keyed by id, so that an item of the queue below replaces the cached copy instead of standing
  // beside it.
  const extras = new Map(newer.map((message) => [message.client_msg_id, message]));
  for (const item of pending ?? []) {
    const id = item.client_msg_id;
    const copy = known.get(id);
    // The page or a confirmed copy knows more than the queue, and a send in flight is still looked
    // after elsewhere.
    if (inPage.has(id) || isInFlight(id) || (copy && !copy.localOnly)) continue;
    extras.set(id, pendingToMessage(copy, item));
  }
  return extras.size === 0 ? merged : [...merged, ...extras.values()].sort(compareMessages);
}

/** A page that could not be read is tried again when the user scrolls. */
async function loadAtEnd(conversationId: string, end: 'older' | 'newer', isByUser: boolean) {
  const thread = threadOf(conversationId);
  // One load at a time: a running load of any kind turns this one away, so paths that end a load
  // have to set loading back to null.
  if (!thread || thread.loading !== null || !(end === 'older' ? thread.hasOlder : thread.hasNewer)) return;
  if (thread.stalled === end && !isByUser) return;
  const edge = end === 'older' ? firstSeq(thread.messages) : lastSeq(thread.messages);
  // 0 means that no loaded message has a seq, so there is nothing to read on from.
  if (!edge) return;

  const token = currentToken();
  // The window number is compared but not raised, as this page extends the window instead of
  // replacing it.
  const isWanted = () => isStillCurrent(token) && threadOf(conversationId)?.window === thread.window;
  updateThread(conversationId, { loading: end, stalled: null });
  const cursor = end === 'older' ? { before_seq: edge } : { after_seq: edge };
  const page = await invokeActive('readMessages', { conversation_id: conversationId, ...cursor, limit: PAGE_SIZE });
  if (!isWanted()) return;
  if (!page.ok) {
    updateThread(conversationId, { loading: null, stalled: end });
    return;
  }
  // Behind the newest message come the sends that still wait.
  const isEnd = end === 'newer' && !page.value.has_more;
  const queue = isEnd ? await invokeActive('readPending', conversationId) : null;
  if (!isWanted()) return;
  updateThread(conversationId, ({ messages, newestSeq }) => {
    const known = new Set(messages.map(({ client_msg_id }) => client_msg_id));
    // A live event or an overlap may have brought some of them already.
    const added = page.value.messages.filter(({ client_msg_id }) => !known.has(client_msg_id));
    if (end === 'older') return { messages: [...added, ...messages], hasOlder: page.value.has_more, loading: null };
    // Sends that nobody has ordered yet stay last.
    const isOrdered = ({ seq }: ChatMessage) => seq !== null;
    const rest = messages.filter((message) => !isOrdered(message));
    // Short of the end, live messages raise newestSeq but are left out of the list. If the load
    // began with newestSeq 200, the page ends at 200 and 201 came meanwhile, then 201 is still
    // missing and hasNewer stays true, though the page said it was the last.
    const hasMissedLive = newestSeq > Math.max(thread.newestSeq, lastSeq(added));
    return {
      messages: withPending([...messages.filter(isOrdered), ...added, ...rest], queue?.ok ? queue.value.pending : []),
      hasNewer: page.value.has_more || hasMissedLive,
      loading: null,
    };
  });
  requestUsers(peopleInMessages(page.value.messages));
}

export const loadOlder = (conversationId: string, isByUser = false) => loadAtEnd(conversationId, 'older', isByUser);
export const loadNewer = (conversationId: string, isByUser = false) => loadAtEnd(conversationId, 'newer', isByUser);

/** Shows a message, with what surrounds it. The conversation is selected already. */
export async function showMessage(conversationId: string, id: string, seq: number | null) {
  ensureThread(conversationId);
  // The nonce tells a jump from an earlier one to the same row.
  const jumpTo = (key: string) => ({ jump: { key, nonce: Date.now() } });
  function scrollTo(): boolean {
    const there = findMessage(threadOf(conversationId)?.messages, id);
    if (there) updateThread(conversationId, jumpTo(rowKey(there)));
    return there !== undefined;
  }
  if (scrollTo()) return;
  // With 1000 as the last seq, a jump to 980 reads the newest page, since 980 + 30 lies beyond the
  // end. A jump to 900 reads up to 60 messages before 930. When the last seq is unknown, the
  // surroundings are read.
  const known = chatState().conversations[conversationId]?.last_seq ?? 0;
  // One of the newest comes with all of them, and with the sends that still wait.
  if (seq === null || (known > 0 && seq + PAGE_SIZE / 2 > known)) {
    await loadLatestPage(conversationId);
    scrollTo();
    return;
  }
  const isWanted = replaceWindow(conversationId, { stalled: null });
  const page = await invokeActive('readMessages', {
    conversation_id: conversationId,
    before_seq: seq + PAGE_SIZE / 2,
    limit: PAGE_SIZE,
  });
  if (!isWanted()) return;
  if (!page.ok) {
    toastChatError(page);
    // An earlier load may have left loading set, and its answer is now dropped, so it has to be
    // cleared here. Messages from before stay on the screen, and failed is set just when there are
    // none.
    updateThread(conversationId, ({ messages }) => ({ loading: null, failed: messages.length === 0 }));
    return;
  }
  const found = page.value.messages;
  updateThread(conversationId, ({ messages, newestSeq, window }) => {
    const newest = Math.max(newestSeq, known);
    // Sends that are not confirmed are not in the page that was read, so they are carried over.
    const unsent = messages.filter(({ localOnly }) => localOnly);
    return {
      messages: unsent.length > 0 ? [...found, ...unsent].sort(compareMessages) : found,
      hasOlder: page.value.has_more,
      hasNewer: lastSeq(found) < newest,
      loading: null,
      failed: false,
      firstUnreadSeq: null,
      newestSeq: newest,
      window: window + 1, // a page that was asked for since belongs to the messages from before
      ...jumpTo(id),
    };
  });
  requestUsers(peopleInMessages(found));
}

/** Reads what a cached thread has missed. */
export async function catchUpThread(conversationId: string) {
  const thread = threadOf(conversationId);
  const conversation = chatState().conversations[conversationId];
  const last = lastSeq(thread?.messages ?? []);
  const missing = (conversation?.last_seq ?? 0) - last;
  // Without an ordered message there is no point to read on from.
  if (!thread || last === 0 || missing <= 0) return;
  // One page could not close a larger gap and would leave a hole. With 130 as the conversation's
  // last seq and 100 loaded, the 30 missing ones are read after 100.
  if (missing > PAGE_SIZE) {
    await loadLatestPage(conversationId);
    return;
  }
  const token = currentToken();
  const page = await invokeActive('readMessages', {
    conversation_id: conversationId,
    after_seq: last,
    limit: PAGE_SIZE,
  });
  // A failure stays silent: the thread is as before, and the gap can be read later.
  if (!page.ok || !isStillCurrent(token) || threadOf(conversationId)?.window !== thread.window) return;
  // Live messages may have come in meanwhile, so each one is put in by id instead of appended.
  updateThread(conversationId, ({ messages, newestSeq }) => ({
    messages: page.value.messages.reduce(upsertMessage, messages),
    newestSeq: Math.max(newestSeq, lastSeq(page.value.messages)),
  }));
  requestUsers(peopleInMessages(page.value.messages));
}
