// The people that one account chats with: their names, and the notifications about what they write.
import type { AccountCore } from '../account/account-core';
import { createChatNotifier } from '../notices/chat-notifier';
import type { SlotParts } from '../slot/slot-parts';
import { createPeersCache } from './peers-cache';
import { createPeersFile } from './peers-file';

export type AccountPeopleDeps = {
  core: AccountCore;
  slot: Pick<
    SlotParts,
    'deps' | 'facts' | 'state' | 'index' | 'api' | 'beta' | 'isGated' | 'windowFocused' | 'openRequests'
  >;
};

export function createAccountPeople({ core, slot }: AccountPeopleDeps) {
  const { facts, state, index, api, beta, isGated, windowFocused, openRequests } = slot;
  const { secrets, timers, now, log, notify } = slot.deps;

  const peers = createPeersCache({
    file: createPeersFile({ folder: core.folder, secrets, log: log.child('peers') }),
    async resolve(ids) {
      const resolved = await api.resolveUsers(ids);
      const { error, detail } = resolved.failure ?? {};
      if (error === 'beta_required') timers.after(0, () => beta.denied(core.accountId, detail === 'primary'));
      return resolved;
    },
    timers,
    now,
  });

  const notifier = createChatNotifier({
    lang: slot.deps.lang,
    conversation: index.info,
    async fetchConversation(conversation_id) {
      const read = await core.ask('conversations.readOne', { conversation_id });
      if (!read.ok || core.isCancelled) return null;
      index.upsert(read.value.conversation);
      state.patch(index.totals());
      return index.info(conversation_id);
    },
    knownName: (id) => peers.known(id)?.display_name ?? null,
    async resolveName(id) {
      const resolved = await peers.resolve([id]);
      return resolved.ok ? (resolved.value[0]?.display_name ?? null) : null;
    },
    isOnScreen: (id) => facts.viewing === id && windowFocused() && !isGated(),
    previewAllowed: slot.deps.previewAllowed,
    accountLabel: notify.label,
    show: slot.deps.showSystemNotification,
    onClick: openRequests.open,
    onStaleClick: slot.deps.showWindow,
    tagPrefix: notify.tagPrefix,
    group: notify.group,
    timers,
    now,
    log,
  });
  return { peers, notifier };
}
