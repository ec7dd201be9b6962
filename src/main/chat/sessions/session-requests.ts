// Answers the page's requests about one account's chat. Most go to the engine, the rest to the account API.
import { randomBytes } from 'node:crypto';
import type { HvChatResult } from '../../../shared/chat/chat-result';
import type { EngineMethod, EngineParams, EngineResult } from '../../../shared/chat/engine-protocol';
import type { HvChatState } from '../../../shared/chat/hvchat-state';
import type { HvChatProfile } from '../../../shared/chat/server-answers';
import type { AccountChat } from './account/account-chat';
import type { ChatApi } from './api/chat-api';
import type { HvChatSessionDeps, HvChatSessionRequests } from './contract';
import { forbidden, UNAVAILABLE } from './refusals';
import { removeLostCount } from './sending/unsent-counts';
import type { BetaAccess } from './slot/beta-access';
import type { ChatScreen } from './slot/chat-screen';
import type { OwnProfile } from './slot/own-profile';
import type { SlotState } from './slot/slot-state';

/**
 * The parts come narrowed to the methods used here. The chat comes as a function, not as a value,
 * because it can be replaced or go away between two requests and must be looked up for each one.
 */
export type SessionRequestsDeps = Pick<HvChatSessionDeps, 'primary' | 'log'> & {
  /** Null while no account's chat runs. */
  current: () => AccountChat | null;
  api: ChatApi;
  beta: Pick<BetaAccess, 'refresh' | 'join'>;
  state: Pick<SlotState, 'read' | 'patch'>;
  screen: Pick<ChatScreen, 'isGated' | 'setOpen'>;
  ownProfile: Pick<OwnProfile, 'noteOwnProfile'>;
  /** For calls to the account API: the answer counts only while the same account is there. */
  forAccount: <Value>(ask: () => Promise<HvChatResult<Value>>) => Promise<HvChatResult<Value>>;
  /** For the page, which learns from it what it was asked to open. */
  readState: () => HvChatState;
  /**
   * Resolves to the state as it is after the attempt. A failed start is therefore seen in the
   * phase, not in an error.
   */
  retryStart: () => Promise<HvChatState>;
  resetLocalData: () => Promise<HvChatResult<HvChatState>>;
};

/**
 * Requests take one of three ways: to the engine through ask, read or tell, to a part of the
 * running chat through withChat, or to the account API through forAccount. The first two answer
 * UNAVAILABLE while no chat runs. A few work without a chat, such as reading the state or
 * acknowledging a notice.
 */
export function createSessionRequests(deps: SessionRequestsDeps): HvChatSessionRequests {
  const { current, api, beta, state, screen, ownProfile, forAccount, log } = deps;

  // The fallback stands for a missing chat alone: `?.` then gives undefined. A refusal by the
  // engine is an answer of its own and passes through unchanged.
  const ask = async <Method extends EngineMethod>(method: Method, params: EngineParams<Method>) =>
    current()?.core.ask(method, params) ?? UNAVAILABLE;
  const read = async <Method extends EngineMethod>(
    method: Method,
    params: EngineParams<Method>,
  ): Promise<HvChatResult<EngineResult<Method>>> => current()?.core.read(method, params) ?? UNAVAILABLE;
  const tell = async <Method extends EngineMethod>(method: Method, params: EngineParams<Method>) =>
    current()?.core.tell(method, params) ?? UNAVAILABLE;
  // The chat is looked up once and handed to the work, so all steps of one request stay with the
  // same chat even if another takes its place meanwhile.
  const withChat = async <Result>(work: (chat: AccountChat) => Promise<HvChatResult<Result>>) => {
    const chat = current();
    return chat ? work(chat) : UNAVAILABLE;
  };

  /** The names may be news for others, and the id for the chat itself. */
  async function withProfile(asked: () => Promise<HvChatResult<HvChatProfile>>) {
    // A refusal goes back before anything is noted, and so does the answer for an account that has
    // changed during the call. Names of a previous account thus don't reach the parts below.
    const answer = await forAccount(asked);
    if (!answer.ok) return answer;
    const { account_id, username, display_name } = answer.value;
    // Three places learn from one answer: the slot's own profile, which is kept outside the chat,
    // then the chat's list of peers and its identity, both skipped while no chat runs.
    ownProfile.noteOwnProfile(answer.value);
    // A peer is noted only with an id and a display name. A profile that still lacks either is
    // returned to the page but not listed; a missing username is no obstacle.
    if (account_id !== null && display_name !== null) current()?.peers.note({ account_id, username, display_name });
    current()?.identity.noteProfileChatId(answer.value);
    return answer;
  }

  return {
    'hvchat:readState': async () => deps.readState(),
    'hvchat:retryStart': deps.retryStart,
    'hvchat:resetLocalData': deps.resetLocalData,
    // Goes to the screen and not to the engine, so it works while no chat runs.
    async 'hvchat:setViewing'(conversationId) {
      screen.setOpen(conversationId);
    },

    'hvchat:readProfile': () => withProfile(api.readProfile),
    'hvchat:setDisplayName': (name) => withProfile(() => api.setDisplayName(name)),
    'hvchat:claimUsername': (name) => withProfile(() => api.claimUsername(name)),
    'hvchat:setDiscoverable': (isOn) => forAccount(() => api.setDiscoverable(isOn)),
    // A name that nobody has is a success with the value null, not an error, so the value is
    // tested as well before the peer is noted.
    async 'hvchat:lookupUser'(name) {
      const answer = await forAccount(() => api.lookupUser(name));
      if (answer.ok && answer.value) current()?.peers.note(answer.value);
      return answer;
    },
    'hvchat:resolveUsers': (ids) => withChat(({ peers }) => forAccount(() => peers.resolve(ids))),
    'hvchat:readBeta': () => beta.refresh(true),
    'hvchat:joinBeta': beta.join,

    'hvchat:enrollFirst': (label) => withChat(({ enrolment }) => enrolment.enrollFirst(label)),
    'hvchat:identityReset': (input) => withChat(({ enrolment }) => enrolment.resetIdentity(input)),
    'hvchat:readResetStatus': () => forAccount(api.readReset),
    // Only the portal, or the computer where the account is the primary one, may take a reset back.
    'hvchat:cancelReset': async () => (deps.primary ? forAccount(api.cancelReset) : forbidden('desktop_scope_chat')),

    'hvchat:readDevices': () => read('devices.read', {}),
    'hvchat:revokeDevice': (id) => withChat(({ approval }) => approval.revoke(id)),
    'hvchat:linkStartNew': (label) => withChat(({ offer }) => offer.start(label)),
    'hvchat:linkCancel': () => withChat(({ offer }) => offer.cancel()),
    'hvchat:linkPreview': (input) => withChat(({ approval }) => approval.preview(input)),
    'hvchat:linkApprove': (input) => withChat(({ approval }) => approval.approve(input)),

    'hvchat:readConversations': () => withChat(({ conversations }) => conversations.readAll()),
    'hvchat:readConversation': (id) => withChat(({ conversations }) => conversations.readOne(id)),
    'hvchat:createConversation': (input) => ask('conversations.create', input),
    'hvchat:setConversationTitle': (conversation_id, title) =>
      tell('conversations.setTitle', { conversation_id, title }),
    'hvchat:addMembers': (conversation_id, accounts) => tell('conversations.addMembers', { conversation_id, accounts }),
    'hvchat:removeMember': (conversation_id, account_id) =>
      tell('conversations.removeAccount', { conversation_id, account_id }),
    'hvchat:leaveConversation': (conversation_id) => tell('conversations.leave', { conversation_id }),
    'hvchat:recreateConversation': (conversation_id, exclude_accounts) =>
      ask('conversations.recreate', { conversation_id, exclude_accounts }),
    'hvchat:setConversationLocal': (conversation_id, patch) =>
      tell('conversations.setLocal', { conversation_id, ...patch }),
    'hvchat:markRead': (conversation_id, up_to_seq) => tell('conversations.markRead', { conversation_id, up_to_seq }),
    'hvchat:setTyping': (conversation_id, active) => tell('conversations.setTyping', { conversation_id, active }),

    // The chat is taken before the wait, because its own list of discarded messages has to filter
    // the answer. `read` looks the chat up again in the same turn, before anything can change, so
    // both are the same one.
    async 'hvchat:readMessages'(input) {
      const chat = current();
      const answer = await read('messages.read', input);
      if (!answer.ok || !chat) return answer;
      const { messages, has_more } = answer.value;
      // The filter runs after the engine has cut the page, and `has_more` is passed on as it came.
      // If the engine gives 20 messages and 3 are not shown, the page gets 17, so a short or even
      // empty list does not mean the end.
      return { ok: true, value: { messages: messages.filter(chat.discarded.isShown), has_more } };
    },
    // Filters like readMessages, but by the pair of conversation and message id, since the hits
    // can come from different conversations.
    async 'hvchat:searchMessages'(input) {
      const chat = current();
      const answer = await read('messages.search', input);
      if (!answer.ok || !chat) return answer;
      const isWanted = (hit: { conversation_id: string; client_msg_id: string }) =>
        !chat.discarded.isListed(hit.conversation_id, hit.client_msg_id);
      return { ok: true, value: { results: answer.value.results.filter(isWanted) } };
    },

    'hvchat:sendMessage': ({ client_msg_id = randomBytes(16).toString('hex'), ...input }) =>
      withChat(async (chat) => {
        // An id given by the page is kept. Without one, 16 random bytes make an id of 32 hex
        // characters, so the queue gets an id in either case.
        const answer = await chat.queue.send({ ...input, client_msg_id });
        // The chat may have been cancelled while the send was waiting. A refresh would then work
        // on a chat that is over, so it is left out.
        if (answer.ok && !chat.core.isCancelled) chat.status.refreshStatusSoon();
        return answer;
      }),
    'hvchat:readPending': async (id) =>
      screen.isGated() ? UNAVAILABLE : { ok: true, value: { pending: current()?.queue.list(id) ?? [] } },
    'hvchat:discardPending': async (conversationId, messageId) =>
      current()?.queue.discard(conversationId, messageId) ?? { ok: true, value: null },
    // Clears the count in both places, the file and the state. Without a chat there is no folder
    // to clear, and only the state is reset.
    async 'hvchat:ackLostSends'() {
      const chat = current();
      // If the file stayed, the next takeLostCount would add its number again: after 5
      // acknowledged and 2 new ones the user would be told of 7.
      if (chat) removeLostCount(chat.core.folder, log);
      // Compared first, so that a second acknowledgement does not patch a state that is already at
      // 0.
      if (state.read().lostSends !== 0) state.patch({ lostSends: 0 });
      return null;
    },
    // Touches only the state, as no file is removed for this count here, unlike for the lost
    // sends.
    async 'hvchat:ackDiscardedSent'() {
      if (state.read().discardedSent !== 0) state.patch({ discardedSent: 0 });
      return null;
    },
    // Answers with success even without a chat, as there is no warning left to acknowledge then.
    async 'hvchat:ackStorageWarning'() {
      current()?.status.acknowledgeWarning();
      return { ok: true, value: null };
    },

    'hvchat:editMessage': (conversation_id, target, text) => tell('messages.edit', { conversation_id, target, text }),
    'hvchat:deleteMessage': (conversation_id, target) => tell('messages.delete', { conversation_id, target }),
    'hvchat:deleteMessageLocal': (conversation_id, target) => tell('messages.deleteLocal', { conversation_id, target }),
    'hvchat:reactMessage': (conversation_id, target, emoji, remove) =>
      tell('messages.react', { conversation_id, target, emoji, remove }),
    'hvchat:retryMessage': (conversation_id, client_msg_id) =>
      tell('messages.retry', { conversation_id, client_msg_id }),

    'hvchat:readSafety': (account_id) => read('safety.read', { account_id }),
    'hvchat:setVerified': (account_id, verified, aik_fp) =>
      tell('safety.setVerified', { account_id, verified, aik_fp }),
    'hvchat:acceptIdentity': (account_id, aik_fp) => tell('identity.accept', { account_id, aik_fp }),
    'hvchat:readBlocks': () => read('blocks.read', {}),
    'hvchat:setBlocked': (account_id, blocked) => tell('blocks.set', { account_id, blocked }),
    'hvchat:readPrivacy': () => read('privacy.read', {}),
    'hvchat:setPrivacy': (privacy) => read('privacy.set', privacy),
    'hvchat:sendReport': (report) => tell('reports.send', report),
  };
}
