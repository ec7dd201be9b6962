// The sends of one account's chat, with what of them must outlive it.
import { hvChatServerProblem } from '../../../../shared/chat/chat-records';
import type { HvChatEvent } from '../../../../shared/chat/hvchat-events';
import type { AccountCore } from '../account/account-core';
import type { HvChatSessionDeps } from '../contract';
import type { ConversationIndex } from '../data/conversation-index';
import type { SlotState } from '../slot/slot-state';
import { persistedDiscarded } from './discarded-ids';
import { createDiscardedView } from './discarded-view';
import { createPendingQueue } from './pending-queue';
import { createUnsentCount } from './unsent-counts';

const PENDING_FINAL_ATTEMPT_MS = 800;

export type AccountSendsDeps = Pick<HvChatSessionDeps, 'secrets' | 'timers' | 'now' | 'log'> & {
  core: AccountCore;
  state: Pick<SlotState, 'read' | 'patch'>;
  index: Pick<ConversationIndex, 'info'>;
  tellPage: (event: HvChatEvent) => void;
};

export function createAccountSends({ core, state, index, tellPage, secrets, timers, now, log }: AccountSendsDeps) {
  const { folder } = core;
  // The queue and the view must share this one list: the queue adds to it what it discards, and
  // the view asks it and removes what has been settled.
  const discardedIds = persistedDiscarded({ folder, secrets, now, log });
  // Nobody waits for this call, and a failure is swallowed, so that it cannot surface as an
  // unhandled rejection.
  const deleteLocal = (conversation_id: string, target: string) =>
    void core.tell('messages.deleteLocal', { conversation_id, target }).catch(() => {});
  const writeUnsentCount = createUnsentCount(folder, log);
  const queue = createPendingQueue({
    send: (input) => core.ask('messages.send', input),
    deleteLocal,
    // A conversation that the index does not know counts as having no server problem, so its
    // refused sends fail at once instead of being held.
    serverProblem(id) {
      const known = index.info(id);
      return known !== null && hvChatServerProblem(known);
    },
    changed(conversation_id) {
      // The callback may name the queue because the queue calls it only after it has been created.
      // Once the core is cancelled nothing is told or written here; finish and end write the count
      // themselves.
      if (core.isCancelled) return;
      state.patch({ unsent: queue.counts() });
      writeUnsentCount(queue.size()); // before the engine has it: everything may be killed at any moment
      tellPage({ type: 'pending', conversation_id, pending: queue.list(conversation_id) });
    },
    discarded: discardedIds,
    timers,
    now,
  });

  return Object.freeze({
    queue,
    discarded: createDiscardedView({
      discarded: discardedIds,
      // Each call raises the count by one. The view removes the id first, so one discard is
      // counted once.
      onDelivered: () => state.patch({ discardedSent: state.read().discardedSent + 1 }),
      deleteLocal,
    }),
    /** A last attempt. How many are left is remembered for the account's next chat. */
    async finish(warning: string) {
      const left = await queue.finalAttempt(PENDING_FINAL_ATTEMPT_MS);
      if (left > 0) log.warn(warning, { count: left });
      writeUnsentCount(left);
    },
    /** `forget`: nobody shall hear of those that were not confirmed. */
    end({ forget }: { forget: boolean }) {
      // Disposing empties the queue without calling changed. Unless `forget` is set, the count on
      // the disk therefore stays as it was last written.
      const dropped = queue.dispose();
      if (dropped > 0) log.warn('kiriman HV Chat yang belum pasti dibuang: sesi berakhir', { count: dropped });
      if (forget) writeUnsentCount(0);
    },
    resume() {
      queue.resume();
      // Resuming changes no entry and so triggers no changed; the count has to be written here.
      writeUnsentCount(queue.size());
    },
  });
}
