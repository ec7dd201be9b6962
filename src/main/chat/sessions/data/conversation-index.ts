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

export type ConversationIndex = ReturnType<typeof createConversationIndex>;

export function createConversationIndex(onTotals: (totals: { unread: number; mentionUnread: number }) => void) {
  const rows = new Map<string, Row>();
  const take = (view: HvChatConversationView) => void rows.set(view.conversation_id, rowOf(view));

  /** Muted conversations do not count. */
  function tellTotals() {
    const counted = [...rows.values()].filter(({ facts }) => !facts.muted);
    const sum = (key: 'unread' | 'mentionUnread') => counted.reduce((total, row) => total + row[key], 0);
    onTotals({ unread: sum('unread'), mentionUnread: sum('mentionUnread') });
  }

  return Object.freeze({
    setAll(views: readonly HvChatConversationView[]) {
      rows.clear();
      for (const view of views) take(view);
      tellTotals();
    },
    upsert(view: HvChatConversationView) {
      take(view);
      tellTotals();
    },
    remove(id: string) {
      rows.delete(id);
      tellTotals();
    },
    /** The totals go with the chat, or with what says why it has stopped. */
    clear: () => rows.clear(),
    info: (id: string): ConversationFacts | null => rows.get(id)?.facts ?? null,
  });
}
