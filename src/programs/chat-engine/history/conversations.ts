// What a conversation has beyond its group: the title, how far it is read, its warnings, and this device's flags.
import type { HvChatIntegrityWarning } from '../../../shared/chat/chat-records';
import { EngineError } from '../engine-error';
import { openRecords } from '../store/records';
import type { Store } from '../store/store';
import type { Messages } from './messages';
import type { News } from './news';

export type Conversation = {
  title: string | null;
  titleSeq: number;
  readUpToSeq: number;
  warnings: HvChatIntegrityWarning[];
  muted: boolean;
  pinned: boolean;
  archived: boolean;
};
export type Conversations = ReturnType<typeof createConversations>;

/** Of each kind, so that a flood of one cannot push out another. */
const MAX_WARNINGS = 8;
const FRESH: Conversation = {
  title: null,
  titleSeq: 0,
  readUpToSeq: 0,
  warnings: [],
  muted: false,
  pinned: false,
  archived: false,
};

export type ConversationsDeps = { store: Store; messages: Pick<Messages, 'lastSent' | 'markRead'>; news: News };

export function createConversations({ store, messages, news }: ConversationsDeps) {
  const records = openRecords<Conversation>(store, 'conversations');

  function change(id: string, patch: Partial<Conversation>) {
    records.set(id, { ...(records.get(id) ?? FRESH), ...patch });
    news.conversation(id);
  }

  function requireOne(id: string) {
    const conversation = records.get(id);
    if (!conversation) throw new EngineError('unknown_conversation');
    return conversation;
  }

  return Object.freeze({
    get: records.get,
    ids: records.ids,
    require: requireOne,
    /** Makes it, if need be. */
    change,
    /** As far as there are messages. Answers the ids of those that were unread. */
    markRead(id: string, wishedSeq: number) {
      const upToSeq = Math.min(wishedSeq, messages.lastSent(id)?.seq ?? 0);
      if (upToSeq > requireOne(id).readUpToSeq) change(id, { readUpToSeq: upToSeq });
      return { upToSeq, ids: messages.markRead(id, upToSeq) };
    },
    warn(id: string, warning: HvChatIntegrityWarning) {
      const warnings = [...(records.get(id)?.warnings ?? []), warning];
      const tooOld = warnings.filter(({ kind }) => kind === warning.kind).slice(0, -MAX_WARNINGS);
      change(id, { warnings: warnings.filter((kept) => !tooOld.includes(kept)) });
      news.emit('event.integrity', { conversation_id: id, warning });
    },
    remove(id: string) {
      records.remove(id);
      news.emit('event.conversationRemoved', { conversation_id: id });
    },
  });
}
