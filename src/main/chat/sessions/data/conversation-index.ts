// What the core itself must know of the conversations: for badges, notifications, and sends that wait.
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';

export type ConversationFacts = Pick<
  HvChatConversationView,
  'kind' | 'title' | 'peer_account_id' | 'muted' | 'state' | 'problem'
>;
type Row = { facts: ConversationFacts; unread: number; mentionUnread: number };

function rowOf(view: HvChatConversationView): Row {
  const { kind, title, peer_account_id, muted, state, problem } = view;
  const facts = Object.freeze({ kind, title, peer_account_id, muted, state, problem });
  return { facts, unread: view.unread, mentionUnread: view.mention_unread };
}

export function createConversationIndex() {
  const rows = new Map<string, Row>();
  const upsert = (view: HvChatConversationView) => void rows.set(view.conversation_id, rowOf(view));

  return Object.freeze({
    setAll(views: readonly HvChatConversationView[]) {
      rows.clear();
      for (const view of views) upsert(view);
    },
    upsert,
    remove: (id: string) => void rows.delete(id),
    clear: () => rows.clear(),
    /** Muted conversations do not count. */
    totals() {
      const counted = [...rows.values()].filter(({ facts }) => !facts.muted);
      const sum = (key: 'unread' | 'mentionUnread') => counted.reduce((total, row) => total + row[key], 0);
      return { unread: sum('unread'), mentionUnread: sum('mentionUnread') };
    },
    info: (id: string): ConversationFacts | null => rows.get(id)?.facts ?? null,
  });
}
