// What a conversation has beyond its group: the title, how far it is read, its warnings, and this device's flags.
import type { HvChatIntegrityWarning } from '../../../shared/chat/chat-records';
import { EngineError } from '../engine-error';
import { openRecords } from '../store/records';
import type { Store } from '../store/store';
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

export function createConversations(store: Store, news: News) {
  const records = openRecords<Conversation>(store, 'conversations');

  function change(id: string, patch: Partial<Conversation>) {
    records.set(id, { ...(records.get(id) ?? FRESH), ...patch });
    news.conversation(id);
  }

  return Object.freeze({
    get: records.get,
    ids: records.ids,
    require(id: string) {
      const conversation = records.get(id);
      if (!conversation) throw new EngineError('unknown_conversation');
      return conversation;
    },
    /** Makes it, if need be. */
    change,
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
