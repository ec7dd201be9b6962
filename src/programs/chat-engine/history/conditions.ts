// Changes what stands in the way of a group: a problem, or its end. What waits to be sent is kept only while there is
// hope for it.
import { hvChatServerProblem } from '../../../shared/chat/chat-records';
import type { Group, Groups } from '../groups/groups';
import type { Outbox } from '../groups/outbox';
import type { Store } from '../store/store';
import type { Messages } from './messages';
import type { News } from './news';

export type Conditions = ReturnType<typeof createConditions>;
export type ConditionsDeps = {
  store: Pick<Store, 'atomically'>;
  groups: Pick<Groups, 'require' | 'save' | 'conditionOf'>;
  outbox: Pick<Outbox, 'clear'>;
  messages: Pick<Messages, 'unsent' | 'change'>;
  news: Pick<News, 'conversation'>;
};

export function createConditions({ store, groups, outbox, messages, news }: ConditionsDeps) {
  function failUnsent(id: string, failure: 'left' | 'conversation_broken') {
    outbox.clear(id);
    for (const message of [...messages.unsent(id)])
      if (message.status !== 'failed') messages.change(message, { status: 'failed', failure });
  }

  /** After another part has saved the group, or learned something about its members. */
  function review(group: Group) {
    const condition = groups.conditionOf(group);
    if (group.end) failUnsent(group.id, 'left');
    else if (condition.state === 'broken' && !hvChatServerProblem(condition))
      failUnsent(group.id, 'conversation_broken');
    news.conversation(group.id);
  }

  return Object.freeze({
    failUnsent,
    review,
    change(id: string, patch: Partial<Pick<Group, 'problem' | 'end' | 'isOldCopy'>>) {
      store.atomically(() => {
        const group = { ...groups.require(id), ...patch };
        groups.save(group);
        review(group);
      });
    },
  });
}
