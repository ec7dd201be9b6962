// The people that one account chats with: their names, and the notifications about what they write.

import type { AccountConversations } from '../account/account-conversations';
import type { AccountCore } from '../account/account-core';
import type { ChatApi } from '../api/chat-api';
import type { HvChatSessionDeps } from '../contract';
import type { ConversationIndex } from '../data/conversation-index';
import { createChatNotifier } from '../notices/chat-notifier';
import type { BetaAccess } from '../slot/beta-access';
import type { ChatScreen } from '../slot/chat-screen';
import { createPeersCache } from './peers-cache';
import { createPeersFile } from './peers-file';

export type AccountPeopleDeps = Pick<
  HvChatSessionDeps,
  'lang' | 'notify' | 'previewAllowed' | 'showSystemNotification' | 'showWindow' | 'secrets' | 'timers' | 'now' | 'log'
> & {
  core: AccountCore;
  api: Pick<ChatApi, 'resolveUsers'>;
  beta: Pick<BetaAccess, 'betaDenied'>;
  index: Pick<ConversationIndex, 'info'>;
  conversations: Pick<AccountConversations, 'fetchFacts'>;
  screen: Pick<ChatScreen, 'isConversationOnScreen'>;
  openConversation: (id: string) => void;
};

export function createAccountPeople(deps: AccountPeopleDeps) {
  const { core, api, beta, notify, secrets, timers, now, log } = deps;

  const peers = createPeersCache({
    file: createPeersFile({ folder: core.folder, secrets, log: log.child('peers') }),
    async resolve(ids) {
      const resolved = await api.resolveUsers(ids);
      const { error, detail } = resolved.failure ?? {};
      if (error === 'beta_required') timers.after(0, () => beta.betaDenied(core.accountId, detail === 'primary'));
      return resolved;
    },
    timers,
    now,
  });

  const notifier = createChatNotifier({
    lang: deps.lang,
    conversation: deps.index.info,
    fetchConversation: deps.conversations.fetchFacts,
    knownName: (id) => peers.known(id)?.display_name ?? null,
    async resolveName(id) {
      const resolved = await peers.resolve([id]);
      return resolved.ok ? (resolved.value[0]?.display_name ?? null) : null;
    },
    isConversationOnScreen: deps.screen.isConversationOnScreen,
    previewAllowed: deps.previewAllowed,
    accountLabel: notify.label,
    show: deps.showSystemNotification,
    onClick: deps.openConversation,
    onStaleClick: deps.showWindow,
    tagPrefix: notify.tagPrefix,
    group: notify.group,
    timers,
    now,
    log,
  });
  return { peers, notifier };
}
