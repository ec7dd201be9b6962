// The names of the people on the screen. All that are asked for in one task are resolved together.

import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import type { HvChatUser } from '../../../../shared/chat/server-answers';
import { type ChatMessage, chatState, setChatState } from './chat-store';
import { currentToken, isStillCurrent, perGeneration } from './generation';
import { invokeActive } from './requests';

type Id = string | null | undefined;

const wanted = perGeneration(() => ({ ids: new Set<string>(), isQueued: false }));

export const peopleOf = ({ peer_account_id, last_message, members }: HvChatConversationView): Id[] => [
  peer_account_id,
  last_message?.sender_account_id,
  ...members.map(({ account_id }) => account_id),
];

export const peopleInMessages = (messages: readonly ChatMessage[]): Id[] =>
  messages.flatMap(({ sender_account_id, mentions, system }) => [
    sender_account_id,
    ...mentions,
    system?.account_id,
    system?.actor_account_id,
  ]);

function addUsers(users: readonly HvChatUser[]) {
  if (users.length === 0) return;
  setChatState((state) => ({
    users: { ...state.users, ...Object.fromEntries(users.map((user) => [user.account_id, user])) },
  }));
}

/** Whoever had this username until now is asked for again, so that the two are not taken for one. */
export function addFoundUser(found: HvChatUser) {
  const { username, account_id } = found;
  const former = Object.values(chatState().users).filter(
    (user) => username !== null && user.username === username && user.account_id !== account_id,
  );
  addUsers([found]);
  const ids = former.map((user) => user.account_id);
  if (ids.length > 0) void resolvePart(wanted().ids, ids);
}

export function requestUsers(ids: readonly Id[]) {
  const state = wanted();
  const { users } = chatState();
  const missing = ids.filter((id): id is string => Boolean(id) && !users[id!] && !state.ids.has(id!));
  if (missing.length === 0) return;
  for (const id of missing) state.ids.add(id);
  if (state.isQueued) return;
  state.isQueued = true;
  queueMicrotask(() => {
    state.isQueued = false;
    if (state === wanted()) resolveWanted(state.ids);
  });
}

/** Those whom nobody could name before are asked for again. */
function resolveWanted(ids: Set<string>) {
  const missing = [...ids].filter((id) => !chatState().users[id]);
  for (let from = 0; from < missing.length; from += HVCHAT_LIMITS.accountsMax) {
    void resolvePart(ids, missing.slice(from, from + HVCHAT_LIMITS.accountsMax));
  }
}

async function resolvePart(ids: Set<string>, part: string[]) {
  const token = currentToken();
  const answer = await invokeActive('resolveUsers', part);
  if (!isStillCurrent(token)) return;
  if (answer.ok) addUsers(answer.value);
  else for (const id of part) ids.delete(id); // the next screen that needs them asks again
}
