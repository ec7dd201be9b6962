// The conversations of one account, as its engine tells them. Each answer also keeps the core's own list up to date, even
// when the page may not get it.
import type { HvChatResult } from '../../../../shared/chat/chat-result';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import type { EngineHost } from '../../engine/contract';
import type { ConversationFacts, ConversationIndex } from '../data/conversation-index';
import { UNAVAILABLE } from '../refusals';
import type { DiscardedView } from '../sending/discarded-view';
import type { AccountCore } from './account-core';

export type AccountConversations = ReturnType<typeof createAccountConversations>;
export type AccountConversationsDeps = {
  core: Pick<AccountCore, 'ask' | 'runs' | 'isCancelled'>;
  index: Pick<ConversationIndex, 'setAll' | 'upsert' | 'info'>;
  discarded: Pick<DiscardedView, 'conversation'>;
  isGated: () => boolean;
};

export function createAccountConversations({ core, index, discarded, isGated }: AccountConversationsDeps) {
  async function ask(id: string): Promise<HvChatResult<EngineResult<'conversations.readOne'>>> {
    const answer = await core.ask('conversations.readOne', { conversation_id: id });
    if (core.isCancelled) return UNAVAILABLE;
    if (answer.ok) index.upsert(answer.value.conversation);
    return answer;
  }

  return Object.freeze({
    /** For an engine that has just come up. */
    async load(host: EngineHost): Promise<boolean> {
      const answer = await host.call('conversations.read', {});
      if (!answer.ok || !core.runs(host)) return false;
      index.setAll(answer.value.conversations);
      return true;
    },
    /** For the core itself, also while the application is locked or covered. */
    fetchFacts: async (id: string): Promise<ConversationFacts | null> => ((await ask(id)).ok ? index.info(id) : null),

    async readAll(): Promise<HvChatResult<EngineResult<'conversations.read'>>> {
      const answer = await core.ask('conversations.read', {});
      if (core.isCancelled) return UNAVAILABLE;
      if (answer.ok) index.setAll(answer.value.conversations);
      if (isGated()) return UNAVAILABLE;
      if (!answer.ok) return answer;
      return { ok: true, value: { conversations: answer.value.conversations.map(discarded.conversation) } };
    },
    async readOne(id: string): Promise<HvChatResult<EngineResult<'conversations.readOne'>>> {
      const answer = await ask(id);
      if (isGated()) return UNAVAILABLE;
      if (!answer.ok) return answer;
      return { ok: true, value: { conversation: discarded.conversation(answer.value.conversation) } };
    },
  });
}
