/*
 * Runs the chat store against a core played by hand: a test calls a store function or pushes an
 * event, takes the request that this caused, answers it when it chooses, and compares what the
 * store then holds. Because answers are given by hand, news can arrive in any order, which is what
 * many of the cases are about. `open` brings the store to a common start, one open conversation
 * with messages 1 to 3, and clears the requests left over from that. The stores and the bridge are
 * shared by all tests, so `beforeEach` has to empty the request queue and choose the account
 * afresh.
 */
import assert from 'node:assert/strict';
import { beforeEach, test, vi } from 'vitest';
import type { HvChatMessageView } from '../../../../shared/chat/chat-records';
import type { HvChatEvent, HvChatPendingItem } from '../../../../shared/chat/hvchat-events';
import { installManualBridge } from '../../../../testing/fixtures/manual-bridge';
import {
  chatAccount,
  chatConversation,
  chatMessage,
  hexId,
  ME,
  OTHER_SLOT,
  readyState,
  SLOT,
} from '../../../../testing/played-core/chat-samples';
import { useOverlayState } from '../../../logic/view-host/overlay';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { type ChatMessage, chatState } from './chat-store';
import { beginEdit, endComposerMode, setDraft, unsentDrafts } from './drafts';
import { attachChatStore } from './follow-core';
import { canDeleteMessage, deleteChatMessage, editChatMessage, toggleReaction } from './message-changes';
import { rowKey } from './message-order';
import { loadNewer, loadOlder } from './message-pages';
import { requestUsers } from './people';
import { scheduleMarkRead } from './read-marks';
import { jumpToMessage, selectConversation } from './selection';
import { retryChatMessage, sendChatMessage } from './sending';

const ROOM = hexId(100);
const core = installManualBridge(); // the page follows the core's events once, for all tests
/**
 * Two accounts, so that tests can switch away from SLOT and back.
 */
const accounts = { accounts: [chatAccount(), chatAccount({ slot: OTHER_SLOT })], max: 5, canAdd: true, adding: null };
const push = (event: HvChatEvent) => core.push('hvchat:event', { slot: SLOT, event });
/**
 * Throws when the thread is not in the store, so it can be used only while ROOM is loaded.
 */
const messages = () => chatState().threads[ROOM]!.messages;
const ok = (value: unknown = null) => ({ ok: true, value });
const page = (list: HvChatMessageView[], has_more = false) => ok({ messages: list, has_more });
/**
 * Text and status in one string, so a single comparison covers order, content and state.
 */
const shown = () => messages().map((message) => `${message.text} ${message.status}`);
/**
 * Raises the end of the conversation without delivering a message. After `grow(900)` the loaded
 * messages 1 to 3 are far from the newest, and a jump to 500 lands in the middle.
 */
const grow = (last_seq: number) => push({ type: 'conversation', conversation: chatConversation({ last_seq }) });
/**
 * Takes every waiting request without answering it, so that the next `core.request` finds only
 * what the test itself has caused.
 */
const clear = () => {
  for (const channel of core.waiting()) core.request(channel);
};

/** One conversation with Sari, three messages long, is open. */
async function open({ unread = 0, hasOlder = false } = {}) {
  attachChatStore();
  core.push('hvchat:changed', { slot: SLOT, state: readyState() });
  // The read position follows from `unread`: with 2 unread of 3 it is 1, so message 2 is the first
  // unread one.
  const conversation = chatConversation({ last_seq: 3, unread, read_up_to_seq: 3 - unread });
  await core.request('hvchat:readConversations').answer(ok({ conversations: [conversation] }));
  selectConversation(ROOM);
  await core.request('hvchat:readMessages').answer(
    page(
      [1, 2, 3].map((n) => chatMessage(n)),
      hasOlder,
    ),
  );
  // Loading the newest messages is followed by a read of the queue of sends; the thread is
  // complete only after both answers.
  await core.request('hvchat:readPending').answer(ok({ pending: [] }));
  clear();
}

beforeEach(() => {
  clear();
  // The active account goes to null first, so that setting SLOT below is a change even when the
  // last test ended on SLOT.
  useHvChatShellStore.setState({ accounts, active: null, states: {} });
  useHvChatShellStore.setState({ active: SLOT, open: true });
});

/**
 * By default a send whose fate is unknown. The id has to be the `client_msg_id` of the row that
 * the item stands for.
 */
const pendingItem = (id: string, facts: Partial<HvChatPendingItem>): HvChatPendingItem => ({
  conversation_id: ROOM,
  client_msg_id: id,
  text: 'Halo',
  reply_to: null,
  mentions: [],
  sent_at_ms: 1,
  state: 'uncertain',
  failure: null,
  maybe_stored: true,
  ...facts,
});
/**
 * Reports the whole queue of ROOM, not a change to it: called without items, it says that the
 * queue is empty.
 */
const reportQueue = (...pending: HvChatPendingItem[]) => push({ type: 'pending', conversation_id: ROOM, pending });

// What happens to a send, in each order in which the news can come. It is one row all the while.
type Steps = { id: string; answer: (value: unknown) => Promise<void>; copy: () => void };
/**
 * An error that carries `pending` is not a refusal: the row goes to queued. The plain
 * `unavailable` in the table below makes it failed.
 */
const uncertain = { ok: false, error: 'not_connected', pending: 'uncertain' };
const sends: Array<[what: string, run: (steps: Steps) => Promise<void>, status: string]> = [
  ['is answered', ({ answer, id }) => answer(ok({ client_msg_id: id })), 'queued'],
  [
    'is answered, then arrives',
    async ({ answer, copy, id }) => {
      await answer(ok({ client_msg_id: id }));
      copy();
    },
    'sent',
  ],
  [
    'arrives before its answer',
    async ({ answer, copy, id }) => {
      copy();
      await answer(ok({ client_msg_id: id }));
    },
    'sent',
  ],
  ['is refused', ({ answer }) => answer({ ok: false, error: 'unavailable' }), 'failed'],
  ['stays uncertain', ({ answer }) => answer(uncertain), 'queued'],
  [
    'fails in the queue before its answer comes',
    async ({ answer, id }) => {
      // The queue has already told of the final failure when the uncertain answer comes; that
      // older news must not turn the row back to queued.
      reportQueue(pendingItem(id, { state: 'uncertain' }));
      reportQueue(pendingItem(id, { state: 'failed', failure: 'left' }));
      await answer(uncertain);
    },
    'failed',
  ],
  [
    'leaves the queue before its answer comes',
    async ({ answer, id }) => {
      // The item enters the queue and leaves it before any copy arrives. The late answer must not
      // make the row local again, hence the check of `localOnly`.
      reportQueue(pendingItem(id, {}));
      reportQueue();
      await answer(uncertain);
      assert.equal(messages().at(-1)?.localOnly, false);
    },
    'queued',
  ],
];
for (const [what, run, status] of sends) {
  test(`a message that ${what}`, async () => {
    await open();
    // Not awaited: the promise would wait for an answer that this test gives only further down.
    void sendChatMessage(ROOM, 'Halo');
    assert.deepEqual(shown().at(-1), 'Halo sending');
    // The key from before any news. It has to be the same at the end, or the row would be drawn as
    // a new one when the copy comes.
    const row = rowKey(messages().at(-1)!);
    const { args, answer } = core.request('hvchat:sendMessage');
    // The id is made on sending, and the copy pushed below carries the same one; that is how the
    // two are joined.
    const id = (args[1] as { client_msg_id: string }).client_msg_id;
    const copy = () =>
      push({
        type: 'message',
        message: chatMessage(4, { client_msg_id: id, text: 'Halo', sender_account_id: ME, status: 'sent' }),
      });
    await run({ id, answer, copy });
    // Four rows are the three from `open` and this one. A fifth would mean that the copy was added
    // beside the row that was already there.
    assert.deepEqual([messages().length, shown().at(-1), rowKey(messages().at(-1)!)], [4, `Halo ${status}`, row]);
  });
}

test('a refused message is sent again as the same one', async () => {
  await open();
  void sendChatMessage(ROOM, 'Halo');
  const first = core.request('hvchat:sendMessage');
  await first.answer({ ok: false, error: 'unavailable' });
  void retryChatMessage(ROOM, messages().at(-1)!);
  // Equal arguments include the `client_msg_id`, so the retry is the same message to the core; the
  // count below shows that it also reuses its row.
  assert.deepEqual(core.request('hvchat:sendMessage').args, first.args);
  assert.equal(messages().length, 4);
});

test('a message written in the middle of the history goes out at once, and shows below the newest', async () => {
  await open();
  grow(900);
  void jumpToMessage(ROOM, hexId(7), 500);
  const { args, answer } = core.request('hvchat:readMessages');
  // The page is laid around the target: 60 messages below 530 are 470 to 529 when none is missing,
  // with 500 about in the middle.
  assert.deepEqual(args[1], { conversation_id: ROOM, before_seq: 530, limit: 60 });
  await answer(page([chatMessage(500, { client_msg_id: hexId(7) })], true));
  assert.equal(chatState().threads[ROOM]?.hasNewer, true);

  void sendChatMessage(ROOM, 'Halo');
  // The send is taken before the newest page has been answered, so it does not wait for the window
  // to move.
  assert.equal((core.request('hvchat:sendMessage').args[1] as { text: string }).text, 'Halo');
  await core.request('hvchat:readMessages').answer(page([chatMessage(900)], true));
  await core.request('hvchat:readPending').answer(ok({ pending: [] }));
  // The window around 500 has been replaced by the newest page. The row stays although the queue
  // was read as empty, since its own request is still unanswered.
  assert.deepEqual(shown(), ['Pesan 900 delivered', 'Halo sending']);
});

test('a page that could not be read waits for the next scroll; one of an earlier window is dropped', async () => {
  await open({ hasOlder: true });
  void loadOlder(ROOM);
  await core.request('hvchat:readMessages').answer({ ok: false, error: 'internal' });
  void loadOlder(ROOM);
  // After the failure a plain call asks for nothing, which keeps it from repeating a failing read.
  // Only the call with `true` tries again.
  assert.ok(!core.waiting().includes('hvchat:readMessages'));
  void loadOlder(ROOM, true);
  const late = core.request('hvchat:readMessages');
  grow(900);
  void jumpToMessage(ROOM, hexId(7), 500);
  await core.request('hvchat:readMessages').answer(page([chatMessage(500, { client_msg_id: hexId(7) })], true));
  // This page was asked for before the jump. Joined to the new window, message 0 would stand right
  // before 500 with everything between them missing.
  await late.answer(page([chatMessage(0)]));
  assert.deepEqual(shown(), ['Pesan 500 delivered']);
});

test('only what arrives live from others is new', async () => {
  await open();
  const arrivals = () => chatState().threads[ROOM]?.arrivals.map(({ message }) => message.text);
  // Four cases, of which one counts: a changed copy of a known message, an own message, a new one
  // from somebody else, and that same one again with another status.
  push({ type: 'message', message: chatMessage(2, { text: 'Diedit' }) });
  push({ type: 'message', message: chatMessage(4, { sender_account_id: ME }) });
  push({ type: 'message', message: chatMessage(5) });
  push({ type: 'message', message: chatMessage(5, { status: 'read' }) });
  assert.deepEqual(arrivals(), ['Pesan 5']);
  assert.equal(shown()[1], 'Diedit delivered');
});

test('another account, a lock or the privacy screen leaves nothing behind, and drafts come back to who wrote them', async () => {
  await open();
  setDraft(ROOM, 'Belum selesai');
  // SLOT's ready state stays in the shell store while the other account is active, so that the
  // return finds the chat running.
  useHvChatShellStore.setState({ states: { [SLOT]: readyState() }, active: OTHER_SLOT });
  assert.deepEqual([chatState().drafts, chatState().conversations], [{}, {}]);
  useHvChatShellStore.setState({ active: SLOT });
  assert.deepEqual([chatState().drafts[ROOM], chatState().selectedId], ['Belum selesai', ROOM]);
  core.push('lock:changed', { locked: true });
  // A lock takes the drafts out of the store as well, unlike a stop of the chat, which leaves them
  // there.
  assert.deepEqual([chatState().drafts, chatState().threads], [{}, {}]);
});

test('after an unlock the open conversation begins at its first unread message', async () => {
  await open();
  core.push('lock:changed', { locked: true });
  core.push('hvchat:changed', { slot: SLOT, state: readyState({ epoch: 9 }) });
  // The messages have to wait for the conversations: where to begin depends on the read position,
  // which comes only with them. Here it is 3, so the first unread message is 4.
  assert.ok(!core.waiting().includes('hvchat:readMessages'));
  const conversation = chatConversation({ last_seq: 5, read_up_to_seq: 3, unread: 2 });
  await core.request('hvchat:readConversations').answer(ok({ conversations: [conversation] }));
  await core.request('hvchat:readMessages').answer(page([chatMessage(4), chatMessage(5)], true));
  await core.request('hvchat:readPending').answer(ok({ pending: [] }));
  assert.equal(chatState().threads[ROOM]?.firstUnreadSeq, 4);
});

test('a conversation under a dialog is not on the screen, so what comes is notified', async () => {
  await open();
  useOverlayState.setState({ mode: 'blur' });
  // Null tells the core that no conversation is in view, though ROOM is still selected; the id is
  // sent again once the overlay has gone.
  assert.deepEqual(core.request('hvchat:setViewing').args, [SLOT, null]);
  useOverlayState.setState({ mode: null });
  assert.deepEqual(core.request('hvchat:setViewing').args, [SLOT, ROOM]);
});

test('an edit gives way to the draft that it displaced', async () => {
  await open();
  setDraft(ROOM, 'Draf');
  beginEdit(ROOM, messages()[0]!);
  // The composer now holds the text of the message being edited. `unsentDrafts` has to report the
  // displaced draft instead, since the edit is no unsent message.
  assert.equal(chatState().drafts[ROOM], 'Pesan 1');
  assert.deepEqual(unsentDrafts(chatState()), [[ROOM, { text: 'Draf', replyTo: null }]]);
  endComposerMode(ROOM);
  assert.deepEqual([chatState().drafts[ROOM], chatState().composer], ['Draf', {}]);
});

test('an edit waits for its account as a draft does, and never comes back as a new message', async () => {
  await open();
  setDraft(ROOM, 'Draf');
  beginEdit(ROOM, messages()[0]!);
  setDraft(ROOM, 'Pesan baru');
  useHvChatShellStore.setState({ states: { [SLOT]: readyState() }, active: OTHER_SLOT });
  assert.deepEqual([chatState().drafts, chatState().composer], [{}, {}]);
  useHvChatShellStore.setState({ active: SLOT });
  // The mode has to return together with the text. With the text alone, sending would post the
  // changed wording as a new message.
  assert.deepEqual([chatState().drafts[ROOM], chatState().composer[ROOM]?.mode], ['Pesan baru', 'edit']);
  endComposerMode(ROOM);
  // The displaced draft has also outlived the change of account.
  assert.equal(chatState().drafts[ROOM], 'Draf');
});

test('the text of an edit that failed comes back to be saved again, but never into what is being written', async () => {
  await open();
  const { client_msg_id: id } = messages()[0]!;
  const failure = { ok: false, error: 'not_connected' };
  void editChatMessage(ROOM, id, 'Pesan baru');
  // Typed while the edit is under way, so the failed text has no room to return to and the
  // composer stays out of edit mode.
  setDraft(ROOM, 'Hal lain');
  await core.request('hvchat:editMessage').answer(failure);
  assert.deepEqual([chatState().drafts[ROOM], chatState().composer], ['Hal lain', {}]);

  // This time nothing is typed before the failure. The edit comes back into the composer, and the
  // draft that stood there is displaced until the mode ends.
  void editChatMessage(ROOM, id, 'Pesan baru');
  const { composerFocus } = chatState();
  await core.request('hvchat:editMessage').answer(failure);
  // The row has its old text, and `composerFocus` has not grown: a failure that comes later must
  // not pull the keyboard to the composer.
  assert.deepEqual([shown()[0], chatState().composerFocus], ['Pesan 1 delivered', composerFocus]);
  assert.deepEqual(
    [chatState().drafts[ROOM], chatState().composer[ROOM]],
    ['Pesan baru', { mode: 'edit', targetId: id }],
  );
  endComposerMode(ROOM);
  assert.equal(chatState().drafts[ROOM], 'Hal lain');
});

test('reactions and deletions show at once, and are taken back when they fail', async () => {
  await open();
  const reactions = () => messages()[0]?.reactions.map(({ emoji, account_ids }) => `${emoji} ${account_ids.length}`);
  void toggleReaction(ROOM, messages()[0]!, '👍');
  assert.deepEqual(reactions(), ['👍 1']);
  await core.request('hvchat:reactMessage').answer({ ok: false, error: 'internal' });
  assert.deepEqual(reactions(), []);
  // With `false` the deletion goes out as `deleteMessageLocal`. The row is gone before the answer,
  // and the failure puts it back in its old place.
  void deleteChatMessage(ROOM, messages()[0]!.client_msg_id, false);
  assert.equal(messages().length, 2);
  await core.request('hvchat:deleteMessageLocal').answer({ ok: false, error: 'internal' });
  assert.equal(shown()[0], 'Pesan 1 delivered');
  // A send that may or may not have reached the server cannot be deleted.
  assert.equal(canDeleteMessage({ localOnly: true, uncertain: true } as ChatMessage), false);
});

test('many looks make one read mark, and a name is asked for once', async () => {
  await open({ unread: 2 });
  // Only the timers are faked. They are real again before the part below, which relies on promises
  // alone.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  for (let look = 0; look < 5; look++) scheduleMarkRead(ROOM);
  vi.advanceTimersByTime(350);
  vi.useRealTimers();
  // One request for five calls, marking everything up to message 3, the last one.
  assert.deepEqual(core.request('hvchat:markRead').args, [SLOT, ROOM, 3]);
  // No second mark is waiting, and the count is 0 although the request has not been answered.
  assert.deepEqual([core.waiting(), chatState().conversations[ROOM]?.unread], [[], 0]);

  const strangers = Array.from({ length: 300 }, (_, n) => `stranger-${n}`);
  // The null is skipped, and the repeated names in the next call add nothing: 300 strangers and 2
  // members make 302, sent as 256 and 46.
  requestUsers([...strangers, null]);
  requestUsers(strangers);
  // The names are collected and asked for together only after the current code has run, so the
  // test has to yield once.
  await Promise.resolve();
  const sizes = [1, 2].map(() => (core.request('hvchat:resolveUsers').args[1] as string[]).length);
  assert.deepEqual(sizes, [256, 46]); // with the two in the conversation, whom nobody could name yet
});

test('a reaction to a message from before the window leaves no hole in the history', async () => {
  await open({ hasOlder: true });
  push({ type: 'message', message: chatMessage(0) });
  // Message 0 is older than the window, and more may lie between them, so it is left out; reading
  // older pages can bring it later.
  assert.deepEqual(shown(), ['Pesan 1 delivered', 'Pesan 2 delivered', 'Pesan 3 delivered']);
});

test('what arrives while a page is read is not lost', async () => {
  await open();
  const other = hexId(101);
  push({ type: 'conversation', conversation: chatConversation({ conversation_id: other }) });
  selectConversation(other);
  push({ type: 'message', message: chatMessage(1, { conversation_id: other }) });
  // The page is empty, but the message pushed while it was being read has to stay: the answer is
  // merged in, not put in place of what is there.
  await core.request('hvchat:readMessages').answer(page([]));
  await core.request('hvchat:readPending').answer(ok({ pending: [] }));
  assert.equal(chatState().threads[other]?.messages.length, 1);

  grow(600);
  void jumpToMessage(ROOM, hexId(7), 500);
  await core.request('hvchat:readMessages').answer(page([chatMessage(500, { client_msg_id: hexId(7) })]));
  void loadNewer(ROOM);
  push({ type: 'message', message: chatMessage(601) });
  await core.request('hvchat:readMessages').answer(page([chatMessage(600)]));
  await core.request('hvchat:readPending').answer(ok({ pending: [] }));
  // The page ended at 600 and claimed that nothing follows, but 601 arrived while it was being
  // read. With `hasNewer` false, the reader would have no way to go on to it.
  assert.equal(chatState().threads[ROOM]?.hasNewer, true);
});

test('an older page of the messages from before a jump is dropped, also when it was asked for during the jump', async () => {
  await open({ hasOlder: true });
  grow(900);
  void jumpToMessage(ROOM, hexId(7), 500);
  const jump = core.request('hvchat:readMessages');
  // Asked for after the jump has begun but before its page is there, so it still refers to the old
  // messages and has to be dropped like one from before the jump.
  void loadOlder(ROOM);
  const late = core.request('hvchat:readMessages');
  await jump.answer(page([chatMessage(500, { client_msg_id: hexId(7) })], true));
  await late.answer(page([chatMessage(0)]));
  assert.deepEqual(shown(), ['Pesan 500 delivered']);
});

test('a conversation that a notification asked for opens once the chat runs', async () => {
  attachChatStore();
  core.push('hvchat:changed', { slot: SLOT, state: readyState({ phase: 'starting' }) });
  useHvChatShellStore.setState({ target: ROOM });
  // The wish is kept while the chat is starting. The conversation is read, and then selected, once
  // the state is ready.
  assert.deepEqual(core.waiting().includes('hvchat:readConversation'), false);
  core.push('hvchat:changed', { slot: SLOT, state: readyState({ epoch: 9 }) });
  await core.request('hvchat:readConversation').answer(ok({ conversation: chatConversation() }));
  assert.equal(chatState().selectedId, ROOM);
});

test('what was being written is still there after the chat has stopped and runs again', async () => {
  await open();
  setDraft(ROOM, 'Belum selesai');
  core.push('hvchat:changed', { slot: SLOT, state: readyState({ phase: 'disabled' }) });
  // The threads go and can be read again; the draft exists nowhere but here, so it has to stay.
  assert.deepEqual([chatState().threads, chatState().drafts[ROOM]], [{}, 'Belum selesai']);
});

test('sends that still wait show at the end, whichever way the reader gets there', async () => {
  await open();
  const other = hexId(101);
  const waiting = pendingItem(hexId(8), { conversation_id: other, state: 'held' });
  const hit = chatMessage(890, { conversation_id: other });
  const texts = () => chatState().threads[other]?.messages.map(({ text }) => text);
  push({ type: 'conversation', conversation: chatConversation({ conversation_id: other, last_seq: 900 }) });

  void jumpToMessage(other, hit.client_msg_id, 890); // one of the newest
  await core.request('hvchat:readMessages').answer(page([hit]));
  await core.request('hvchat:readPending').answer(ok({ pending: [waiting] }));
  // A jump close to the end loads the newest messages, so the queue is read right away, and the
  // wish to show the hit is kept with it.
  assert.deepEqual([texts(), chatState().threads[other]?.jump?.key], [['Pesan 890', 'Halo'], hit.client_msg_id]);

  // Removing the conversation drops its thread, so that the second way starts without the rows of
  // the first.
  push({ type: 'conversationRemoved', conversation_id: other });
  push({ type: 'conversation', conversation: chatConversation({ conversation_id: other, last_seq: 900 }) });
  void jumpToMessage(other, hexId(7), 500);
  await core.request('hvchat:readMessages').answer(page([chatMessage(500, { conversation_id: other })]));
  void loadNewer(other);
  // The first page around 500 does not reach the end, so the waiting send is not read yet. This
  // one does, and the read of the queue follows.
  await core.request('hvchat:readMessages').answer(page([hit]));
  await core.request('hvchat:readPending').answer(ok({ pending: [waiting] }));
  assert.deepEqual(texts(), ['Pesan 500', 'Pesan 890', 'Halo']);
});

// Both ways the thread is drawn anew.
const returns: Array<[what: string, goAndComeBack: () => void]> = [
  [
    'to the chat',
    () => {
      useHvChatShellStore.setState({ open: false });
      useHvChatShellStore.setState({ open: true });
    },
  ],
  [
    'to a conversation',
    () => {
      selectConversation(null);
      selectConversation(ROOM);
    },
  ],
];
for (const [what, goAndComeBack] of returns) {
  test(`who comes back ${what} reads on at the first unread message, or sees the newest`, async () => {
    await open({ unread: 2 });
    const firstUnread = () => chatState().threads[ROOM]?.firstUnreadSeq;
    assert.equal(firstUnread(), 2);
    push({ type: 'conversation', conversation: chatConversation({ last_seq: 3, read_up_to_seq: 3 }) });
    // Coming back works out the first unread message anew. Everything up to 3 is read by now, so
    // there is none; after message 4 it is 4.
    goAndComeBack();
    assert.equal(firstUnread(), null);
    push({ type: 'message', message: chatMessage(4) });
    push({ type: 'conversation', conversation: chatConversation({ last_seq: 4, read_up_to_seq: 3, unread: 1 }) });
    goAndComeBack();
    assert.equal(firstUnread(), 4);

    grow(900);
    void jumpToMessage(ROOM, hexId(7), 500);
    await core.request('hvchat:readMessages').answer(page([chatMessage(500, { client_msg_id: hexId(7) })], true));
    // Selecting the open conversation again must not throw away the place in the history that the
    // jump led to.
    selectConversation(ROOM); // it is open already
    assert.deepEqual(shown(), ['Pesan 500 delivered']);
    // Leaving and returning does give that place up: the newest page is read and replaces the
    // window around 500.
    goAndComeBack();
    await core.request('hvchat:readMessages').answer(page([chatMessage(900)], true));
    await core.request('hvchat:readPending').answer(ok({ pending: [] }));
    assert.deepEqual(shown(), ['Pesan 900 delivered']);
  });
}
