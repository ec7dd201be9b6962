// The sends that the engine has not confirmed. One whose outcome is unclear may have gone out already, so the very same
// message is sent again until the engine says that it has it: it keeps one id, and is never there twice.
import { attemptAsync } from '../../../../shared/base/attempt';
import type { HvChatFailure, HvChatResult } from '../../../../shared/chat/chat-result';
import type { EngineParams, EngineResult } from '../../../../shared/chat/engine-protocol';
import type { HvChatPendingItem } from '../../../../shared/chat/hvchat-events';
import type { HvChatUnsent } from '../../../../shared/chat/hvchat-state';
import { withTimeLimit } from '../../../base/timing/time-limit';
import { createTimerSlot, type TimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { type DiscardedIds, memoryDiscardedIds } from './discarded-ids';

const PENDING_RESEND_BASE_MS = 5_000;
const PENDING_RESEND_MAX_MS = 60_000;
/**
 * Counts timed resends only: with the first send, a message goes out up to seven times before it
 * is given up.
 */
const PENDING_RESEND_ATTEMPTS = 6;
/**
 * Not a hard limit, because only failed entries are removed to make room.
 */
const PENDING_MAX = 200;
const PENDING_HELD_MAX_MS = 60 * 60_000;

export type SendInput = EngineParams<'messages.send'>;
export type SendResult = HvChatResult<EngineResult<'messages.send'>>;
export type ConversationFate = { readonly state: string | null; readonly hasServerProblem: boolean };
type Entry = {
  view: HvChatPendingItem;
  /**
   * A resend passes this same input, so the id and the text stay as they were first given.
   */
  readonly input: SendInput;
  /** Timed resends so far. */
  attempts: number;
  readonly timer: TimerSlot;
  /**
   * A count and not a flag: the user may send again while an earlier call is running, and then two
   * calls are out for one entry.
   */
  inflight: number;
  /** The engine reported the message while a call was running. */
  storedSeen: boolean;
};

export type PendingQueueDeps = {
  send: (input: SendInput) => Promise<SendResult>;
  deleteLocal: (conversationId: string, messageId: string) => void;
  /** The chat server has a problem with the conversation, which may pass. */
  serverProblem: (conversationId: string) => boolean;
  changed: (conversationId: string) => void;
  timers: Timers;
  now: () => number;
  discarded?: DiscardedIds;
};
export type PendingQueue = ReturnType<typeof createPendingQueue>;

/** The engine may have stored the message. */
export const sendOutcomeUnknown = ({ error, detail }: HvChatFailure) =>
  error === 'internal' ||
  (error === 'busy' && detail === 'timeout') ||
  (error === 'unavailable' && detail === 'interrupted');

const isConfirming = ({ view }: Entry) => view.state === 'sending' || view.state === 'uncertain';

export function createPendingQueue(deps: PendingQueueDeps) {
  const { send: sendOut, deleteLocal, serverProblem, changed, timers, now } = deps;
  const discarded = deps.discarded ?? memoryDiscardedIds(now);
  const entries = new Map<string, Entry>();
  let isSuspended = false;
  let isDisposed = false;

  // Compares the entry itself and not just its id. After a removal the same id may have a new
  // entry, which the late answer to an old call must not touch.
  const isStored = (entry: Entry) => entries.get(entry.input.client_msg_id) === entry;
  const entriesOf = (conversationId: string) =>
    [...entries.values()].filter(({ input }) => input.conversation_id === conversationId);
  const find = (conversationId: string, messageId: string) =>
    entriesOf(conversationId).find(({ input }) => input.client_msg_id === messageId);

  // Cancels the timer too, so nothing fires for an entry that is gone. Telling of the change is
  // left to the caller.
  function drop(entry: Entry) {
    entry.timer.cancel();
    entries.delete(entry.input.client_msg_id);
  }
  // Clears the old failure unless a new one is given, and leaves maybe_stored as it was.
  const mark = (entry: Entry, state: HvChatPendingItem['state'], failure: string | null = null) => {
    entry.view = { ...entry.view, state, failure };
  };

  function makeEntry(input: SendInput): Entry {
    const view: HvChatPendingItem = {
      conversation_id: input.conversation_id,
      client_msg_id: input.client_msg_id,
      text: input.text,
      reply_to: input.reply_to ?? null,
      mentions: [...(input.mentions ?? [])],
      sent_at_ms: now(),
      state: 'sending',
      failure: null,
      maybe_stored: false,
    };
    const entry = { view, input, attempts: 0, timer: createTimerSlot(timers), inflight: 0, storedSeen: false };
    entries.set(input.client_msg_id, entry);
    // The new entry is already in the map but is still sending, so trimming cannot remove it.
    trim();
    return entry;
  }

  // Removes the oldest failed entries without a running call until the queue fits. If 201 entries
  // are all uncertain, none goes. The changes are told after the loop, once for each conversation,
  // so that listeners see the final queue.
  function trim() {
    const shortened = new Set<string>();
    for (const entry of entries.values()) {
      if (entries.size <= PENDING_MAX) break;
      if (entry.view.state !== 'failed' || entry.inflight > 0) continue;
      drop(entry);
      shortened.add(entry.input.conversation_id);
    }
    for (const conversationId of shortened) changed(conversationId);
  }

  // A call that throws becomes an internal failure, which counts as an unknown outcome, so the
  // message is sent again rather than lost.
  async function attempt(entry: Entry): Promise<SendResult> {
    entry.inflight++;
    const result = await attemptAsync<SendResult, SendResult>(
      () => sendOut(entry.input),
      () => ({ ok: false, error: 'internal' }),
    );
    entry.inflight--;
    return settle(entry, result);
  }

  function settle(entry: Entry, result: SendResult): SendResult {
    // The entry may have been dropped or replaced while the call ran. The caller still gets the
    // plain answer, but the queue is left alone.
    if (isDisposed || !isStored(entry)) return result;
    const { conversation_id, client_msg_id } = entry.input;
    // A report from the engine outweighs a failed answer: a timeout after such a report is
    // returned as a success.
    if (result.ok || entry.storedSeen) {
      drop(entry);
      changed(conversation_id);
      return result.ok ? result : { ok: true, value: { client_msg_id } };
    }
    // The new state must be set before the change is told, because listeners read the queue at
    // that moment.
    const pending = decide(entry, result);
    changed(conversation_id);
    return { ...result, pending };
  }

  /** What becomes of a send that failed. */
  function decide(entry: Entry, failure: HvChatFailure): 'held' | 'uncertain' | 'failed' {
    const { error } = failure;
    const isOnHold = error === 'conversation_blocked' || error === 'conversation_broken';
    // Without a server problem these two errors pass on to the rules below and end as failed, as
    // waiting would have no end to hope for.
    if (isOnHold && serverProblem(entry.input.conversation_id)) {
      hold(entry);
      return 'held';
    }
    const isUnknown = sendOutcomeUnknown(failure);
    // Nothing in the queue takes this mark back: a later clear refusal says nothing about whether
    // an earlier call was stored.
    if (isUnknown) entry.view = { ...entry.view, maybe_stored: true };
    // This call did not get through, but an earlier one may have, so the question stays open. A
    // first send answered with plain unavailable fails, while the same answer after an interrupted
    // call leads to a resend.
    const didNotReachIt = entry.view.maybe_stored && (error === 'unavailable' || error === 'busy');
    if ((isUnknown || didNotReachIt) && entry.attempts < PENDING_RESEND_ATTEMPTS) {
      mark(entry, 'uncertain');
      scheduleResend(entry);
      return 'uncertain';
    }
    entry.timer.cancel();
    mark(entry, 'failed', error);
    return 'failed';
  }

  function scheduleResend(entry: Entry) {
    entry.timer.cancel();
    // While suspended the entry stays uncertain without a timer, and no attempt is used up;
    // engineReady picks it up later.
    if (isSuspended) return;
    // The exponent is the number of resends before this one: 0 gives 5 seconds, 3 gives 40, and 4
    // would give 80 but is cut to 60.
    const delayMs = Math.min(PENDING_RESEND_MAX_MS, PENDING_RESEND_BASE_MS * 2 ** entry.attempts);
    entry.attempts++;
    entry.timer.set(delayMs, () => resend(entry));
  }

  // The state is not changed while the resend runs. An entry with a running call is passed over,
  // so timers and engine events do not start a second call beside it.
  function resend(entry: Entry) {
    const waits = entry.view.state === 'uncertain' || entry.view.state === 'held';
    if (isStored(entry) && entry.inflight === 0 && waits) void attempt(entry);
  }

  function hold(entry: Entry) {
    mark(entry, 'held');
    entry.timer.set(PENDING_HELD_MAX_MS, () => {
      // If a resend is running when the hour ends, its answer decides instead.
      if (!isStored(entry) || entry.view.state !== 'held' || entry.inflight > 0) return;
      mark(entry, 'failed', 'conversation_blocked');
      changed(entry.input.conversation_id);
    });
  }

  const resendAll = (state: 'uncertain' | 'held', list: readonly Entry[]) => {
    for (const entry of list) if (entry.view.state === state) resend(entry);
  };

  // Touches held sends only; uncertain ones wait for their timer or for engineReady.
  const conversationActive = (conversationId: string) => resendAll('held', entriesOf(conversationId));

  // Fails what was held. Uncertain sends go on as before, since they may have gone out before the
  // conversation was left.
  function conversationLeft(conversationId: string) {
    const held = entriesOf(conversationId).filter(({ view }) => view.state === 'held');
    for (const entry of held) {
      entry.timer.cancel();
      mark(entry, 'failed', 'left');
    }
    if (held.length > 0) changed(conversationId);
  }

  // Drops entries of any state, even with a call running; settle then finds the entry gone and
  // ignores it. The remembered discards of the conversation go too.
  function conversationRemoved(conversationId: string) {
    const own = entriesOf(conversationId);
    own.forEach(drop);
    discarded.removeConversation(conversationId);
    if (own.length > 0) changed(conversationId);
  }

  return Object.freeze({
    async send(input: SendInput): Promise<SendResult> {
      // After dispose a send goes straight to the engine and is not tracked.
      if (isDisposed) return sendOut(input);
      // Sending an id again revokes its discard; otherwise its report would still be answered as
      // discarded and the message hidden.
      discarded.remove(input.client_msg_id);
      const known = entries.get(input.client_msg_id);
      // Entries are keyed by the message id alone, so tracking this one would overwrite the entry
      // of the other conversation.
      if (known && known.input.conversation_id !== input.conversation_id) return sendOut(input);
      if (known) {
        // Without this the planned resend could fire beside the new call. Resetting the attempts
        // gives the message its full number of resends again.
        known.timer.cancel();
        known.attempts = 0;
        mark(known, 'sending');
      }
      const entry = known ?? makeEntry(input);
      // Told before the engine is asked, so the unsent message is already known and counted if
      // everything ends during the call.
      changed(input.conversation_id);
      return attempt(entry);
    },

    /** The engine reports an outgoing message. */
    stored(conversationId: string, messageId: string): 'discarded' | null {
      if (discarded.has(conversationId, messageId)) return 'discarded';
      const entry = find(conversationId, messageId);
      // The entry must stay until its call answers, because settle needs it to turn a failed
      // answer into a success.
      if (entry && entry.inflight > 0) entry.storedSeen = true;
      else if (entry) {
        drop(entry);
        changed(conversationId);
      }
      return null;
    },

    engineReady: () => resendAll('uncertain', [...entries.values()]),
    conversationActive,
    conversationLeft,
    conversationRemoved,
    /** After the engine has told all its conversations; the state of one that it does not list is null. */
    syncConversations(fateOf: (conversationId: string) => ConversationFate) {
      // The ids are gathered first, as the loop may remove entries. A conversation that still has
      // a server problem matches no branch, so its held sends keep waiting.
      for (const conversationId of new Set([...entries.values()].map(({ input }) => input.conversation_id))) {
        const { state, hasServerProblem } = fateOf(conversationId);
        if (state === null) conversationRemoved(conversationId);
        else if (state === 'left' || state === 'removed') conversationLeft(conversationId);
        else if (!hasServerProblem) conversationActive(conversationId);
      }
    },

    // Hands out copies, so a caller cannot change the queue's own views. The time is set when the
    // entry is made, so resending does not move a message in the list.
    list: (conversationId: string): HvChatPendingItem[] =>
      entriesOf(conversationId)
        .map(({ view }) => ({ ...view, mentions: [...view.mentions] }))
        .sort((one, other) => one.sent_at_ms - other.sent_at_ms),

    discard(conversationId: string, messageId: string): HvChatResult {
      const entry = find(conversationId, messageId);
      // What is no longer there counts as discarded, so asking twice does no harm.
      if (!entry) return { ok: true, value: null };
      // A held or failed send can also have a call running, and its answer could still change the
      // outcome.
      if (isConfirming(entry) || entry.inflight > 0) return { ok: false, error: 'busy', detail: 'unconfirmed' };
      drop(entry);
      changed(conversationId);
      // A send that cannot have been stored needs no memory. The others are remembered first, so
      // that the message is already hidden when the local copy is being deleted.
      if (entry.view.maybe_stored) {
        discarded.add(conversationId, messageId);
        deleteLocal(conversationId, messageId);
      }
      return { ok: true, value: null };
    },

    /** Before the engine ends. Answers how many sends are left, of any state. */
    async finalAttempt(limitMs: number): Promise<number> {
      // Held sends, failed ones and those with a running call are not tried, yet they count in the
      // answer.
      const last = [...entries.values()].filter(({ view, inflight }) => view.state === 'uncertain' && inflight === 0);
      for (const { timer } of last) timer.cancel();
      // The limit ends the waiting and not the calls: a late answer still reaches settle, which
      // ignores it after dispose.
      if (last.length > 0) await withTimeLimit(timers, limitMs, Promise.all(last.map(attempt)), () => []);
      return entries.size;
    },

    /** Until `resume` nothing is sent again; the next `engineReady` does it. */
    suspend() {
      isSuspended = true;
      // Held sends keep their timer, so their hour goes on during the suspension.
      for (const { view, timer } of entries.values()) if (view.state === 'uncertain') timer.cancel();
    },
    resume() {
      isSuspended = false;
    },

    size: () => entries.size,
    counts(): HvChatUnsent {
      const views = [...entries.values()];
      const countOf = (state: string) => views.filter(({ view }) => view.state === state).length;
      return { confirming: views.filter(isConfirming).length, held: countOf('held'), failed: countOf('failed') };
    },

    /** Answers how many it had. */
    dispose(): number {
      // Set so that answers still to come pass through settle without effect. No change is told,
      // so the caller must deal with any count it has stored.
      isDisposed = true;
      const count = entries.size;
      for (const { timer } of entries.values()) timer.cancel();
      entries.clear();
      return count;
    },
  });
}
