// Edits, deletions and reactions. Each is shown at once, and taken back with a word when it fails.
import { type ChatMessage, chatState } from './chat-store';
import { beginEdit } from './drafts';
import { toastChatError } from './error-text';
import { currentToken, isStillCurrent } from './generation';
import { findMessage, replaceMessage, upsertMessage, withoutMessage } from './message-order';
import { invokeActive } from './requests';
import { threadOf, updateThread } from './threads';

/**
 * The answer to an edit stands for those to all requests here, so their answers must fit this
 * type.
 */
type Result = Awaited<ReturnType<typeof invokeActive<'editMessage'>>>;

/** Answers what the message was. */
function change(conversationId: string, id: string, changes: Partial<ChatMessage>): ChatMessage | undefined {
  // Must be read before the update. That puts a new object in the list, so this one keeps the old
  // values for taking the change back. It is undefined when the message is not loaded, and then no
  // row changes.
  const before = findMessage(threadOf(conversationId)?.messages, id);
  updateThread(conversationId, ({ messages }) => ({
    messages: replaceMessage(messages, id, (message) => ({ ...message, ...changes })),
  }));
  return before;
}

/**
 * The request has been started by the caller, right before the token is taken. If the generation
 * changes before the answer, neither the toast nor the old state may reach the new one.
 */
async function takeBackOnFailure(request: Promise<Result>, takeBack: () => void) {
  const token = currentToken();
  const answer = await request;
  if (answer.ok || !isStillCurrent(token)) return;
  toastChatError(answer);
  takeBack();
}

export async function editChatMessage(conversationId: string, id: string, text: string) {
  const before = change(conversationId, id, { text, edited_at_ms: Date.now() });
  // Kept as they are at the moment of saving, to tell on failure whether the user has moved on.
  const { drafts, composer } = chatState();
  await takeBackOnFailure(invokeActive('editMessage', conversationId, id, text), () => {
    // Just the two edited fields go back, so reactions that came meanwhile stay.
    if (before) change(conversationId, id, { text: before.text, edited_at_ms: before.edited_at_ms });
    // The new text waits to be saved again, unless the user is writing something else by now.
    const now = chatState();
    // Compared by identity with the entries from before the request: one that was replaced since
    // means that beginEdit would overwrite something.
    const isIdle = now.drafts[conversationId] === drafts[conversationId];
    if (isIdle && now.composer[conversationId] === composer[conversationId]) {
      beginEdit(conversationId, { client_msg_id: id, text }, { focus: false });
    }
  });
}

/** While nobody knows whether a send has gone out, deleting it would say too much. */
export const canDeleteMessage = ({ localOnly, uncertain, status }: ChatMessage) =>
  !localOnly || !(uncertain || status === 'sending');

/**
 * A send that is still local is dropped, or discarded in the core's queue; a deletion for oneself
 * removes the row; one for everyone leaves the row in place, emptied.
 */
export async function deleteChatMessage(conversationId: string, id: string, forEveryone: boolean) {
  const before = findMessage(threadOf(conversationId)?.messages, id);
  if (before && !canDeleteMessage(before)) return;
  const remove = () => updateThread(conversationId, ({ messages }) => ({ messages: withoutMessage(messages, id) }));
  // The message may have come back by event in the meantime; that copy is left alone.
  const putBack = () =>
    before &&
    updateThread(conversationId, ({ messages }) =>
      findMessage(messages, id) ? {} : { messages: upsertMessage(messages, before) },
    );

  if (before?.localOnly) {
    remove();
    // Without mainOwned the core holds nothing to discard, so removing the row is all there is to
    // do.
    if (before.mainOwned) await takeBackOnFailure(invokeActive('discardPending', conversationId, id), putBack);
    return;
  }
  if (!forEveryone) {
    remove();
    await takeBackOnFailure(invokeActive('deleteMessageLocal', conversationId, id), putBack);
    return;
  }
  // The seq stays, so the emptied row keeps its place.
  change(conversationId, id, { kind: 'deleted', text: null, reactions: [], reply_to: null });
  await takeBackOnFailure(invokeActive('deleteMessage', conversationId, id), () => {
    if (before) change(conversationId, id, before);
  });
}

type Reactions = ChatMessage['reactions'];

/**
 * Works on copies, since the caller keeps the old list for taking back. If a and me have reacted,
 * toggling leaves a, with wasMine true; if me was alone, the whole reaction goes.
 */
export function toggledReactions(
  reactions: Reactions,
  emoji: string,
  me: string,
): { next: Reactions; wasMine: boolean } {
  const there = reactions.find((reaction) => reaction.emoji === emoji);
  const wasMine = there?.account_ids.includes(me) ?? false;
  if (!there) return { next: [...reactions, { emoji, account_ids: [me] }], wasMine };
  const accounts = wasMine ? there.account_ids.filter((id) => id !== me) : [...there.account_ids, me];
  // Mapping keeps the order of the reactions, so they do not jump when one is toggled.
  const next = reactions
    .map((reaction) => (reaction === there ? { emoji, account_ids: accounts } : reaction))
    .filter(({ account_ids }) => account_ids.length > 0);
  return { next, wasMine };
}

export async function toggleReaction(conversationId: string, { client_msg_id: id }: ChatMessage, emoji: string) {
  // Read from the store, as the message passed in may be an older copy than the one shown.
  const reactions = findMessage(threadOf(conversationId)?.messages, id)?.reactions ?? [];
  const { next, wasMine } = toggledReactions(reactions, emoji, chatState().status.accountId ?? '');
  change(conversationId, id, { reactions: next });
  await takeBackOnFailure(invokeActive('reactMessage', conversationId, id, emoji, wasMine), () => {
    change(conversationId, id, { reactions });
  });
}
