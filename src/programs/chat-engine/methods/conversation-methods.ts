// The methods about conversations.
import { forbidden } from '../engine-error';
import type { Parts } from '../engine-parts';
import { MAX_RECEIPT_IDS } from '../groups/contents';
import type { Methods } from './methods';

export function conversationMethods(parts: Parts) {
  const { store, relay, groups, membership, outbox, conversations, preferences, views, notices, online } = parts;

  return {
    'conversations.read'() {
      // After the answer: the core drops events while it is locked, and reads this list when it is unlocked.
      setImmediate(notices.repeatRejections);
      return { conversations: views.conversations() };
    },
    'conversations.readOne'({ conversation_id: id }) {
      conversations.require(id);
      return { conversation: views.conversation(id)! };
    },
    async 'conversations.create'({ kind, accounts, title = null }) {
      const known = kind === 'direct' && accounts.length === 1 ? membership.findDirect(accounts[0]!) : null;
      return { conversation_id: known ?? (await online(() => membership.create(kind, accounts, title))) };
    },
    'conversations.recreate': async ({ conversation_id: id, exclude_accounts }) => ({
      conversation_id: await online(() => membership.recreate(id, exclude_accounts)),
    }),
    'conversations.addMembers': ({ conversation_id: id, accounts }) =>
      online(() => membership.addMembers(id, accounts)),
    'conversations.removeAccount': ({ conversation_id: id, account_id }) =>
      online(() => membership.removeAccount(id, account_id)),
    'conversations.leave': ({ conversation_id: id }) => online(() => membership.leave(id)),
    'conversations.setTitle'({ conversation_id: id, title }) {
      if (groups.requireWritable(id).charter.kind === 'direct') throw forbidden('direct_conversation');
      outbox.add(id, { type: 'title', title });
    },
    'conversations.setLocal'({ conversation_id: id, ...flags }) {
      conversations.require(id);
      conversations.change(id, flags);
    },
    'conversations.markRead': ({ conversation_id: id, up_to_seq }) =>
      store.atomically(() => {
        const { upToSeq, ids } = conversations.markRead(id, up_to_seq);
        if (!preferences.readReceipts.get() || groups.require(id).end) return;
        while (ids.length > 0) outbox.add(id, { type: 'read', ids: ids.splice(0, MAX_RECEIPT_IDS), upToSeq });
      }),
    'conversations.setTyping'({ conversation_id: id, active }) {
      const { state } = groups.conditionOf(groups.require(id));
      if (state === 'active' && relay.login) outbox.add(id, { type: 'typing', active });
    },
  } satisfies Partial<Methods>;
}
