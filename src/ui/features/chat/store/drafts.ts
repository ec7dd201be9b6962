// What is being written in each conversation: a new message, an answer, or the new text of a sent one.
import type { KeptDrafts } from '../../../../shared/bridge/requests/chat';
import {
  type ChatData,
  type ChatMessage,
  type ComposerMode,
  chatState,
  type Draft,
  type HvChatClientState,
  setChatState,
} from './chat-store';

export const setDraft = (conversationId: string, text: string) =>
  setChatState(({ drafts }) => ({ drafts: { ...drafts, [conversationId]: text } }));

/** The composer also takes the focus, unless the user may be busy elsewhere. */
export function setComposerMode(conversationId: string, mode: ComposerMode | null, { focus = true } = {}) {
  setChatState(({ composer: { [conversationId]: _, ...composer }, composerFocus }) => ({
    composer: mode ? { ...composer, [conversationId]: mode } : composer,
    composerFocus: focus ? composerFocus + 1 : composerFocus,
  }));
}

/** To be mentioned, if the name still stands in the text when it is sent. */
export const pickMember = (conversationId: string, accountId: string, username: string) =>
  setChatState(({ picked }) => ({
    picked: { ...picked, [conversationId]: { ...picked[conversationId], [accountId]: username } },
  }));

export const forgetPicked = (conversationId: string) =>
  setChatState(({ picked: { [conversationId]: _, ...picked } }) => ({ picked }));

const draftOf = ({ drafts, composer }: HvChatClientState, id: string): Draft => ({
  text: drafts[id] ?? '',
  replyTo: composer[id]?.mode === 'reply' ? composer[id].targetId : null,
});

/** What was being written makes room, and comes back when the edit ends. */
export function beginEdit(
  conversationId: string,
  { client_msg_id, text }: Pick<ChatMessage, 'client_msg_id' | 'text'>,
  options?: { focus: boolean },
) {
  const state = chatState();
  if (state.composer[conversationId]?.mode !== 'edit') {
    const displaced = draftOf(state, conversationId);
    setChatState({ displacedDrafts: { ...state.displacedDrafts, [conversationId]: displaced } });
  }
  setDraft(conversationId, text ?? '');
  setComposerMode(conversationId, { mode: 'edit', targetId: client_msg_id }, options);
}

/** An answer keeps its text; an edit gives way to the draft from before it. */
export function endComposerMode(conversationId: string) {
  const { composer, displacedDrafts } = chatState();
  if (composer[conversationId]?.mode !== 'edit') {
    setComposerMode(conversationId, null);
    return;
  }
  const { [conversationId]: before, ...others } = displacedDrafts;
  setChatState({ displacedDrafts: others });
  setDraft(conversationId, before?.text ?? '');
  setComposerMode(conversationId, before?.replyTo ? { mode: 'reply', targetId: before.replyTo } : null);
}

/** All that is in the composers now. It stays when the chat stops and can be tried again. */
export function writings(): Partial<ChatData> {
  const { drafts, composer, picked, displacedDrafts } = chatState();
  return { drafts, composer, picked, displacedDrafts };
}

/** All that was written and not sent, by conversation. An edit of a sent message does not count, but what it displaced. */
export const unsentDrafts = (state: HvChatClientState): Array<[conversationId: string, draft: Draft]> =>
  Object.keys(state.drafts)
    .map((id): [string, Draft] => {
      const isEdit = state.composer[id]?.mode === 'edit';
      return [id, isEdit ? (state.displacedDrafts[id] ?? { text: '', replyTo: null }) : draftOf(state, id)];
    })
    .filter(([, { text }]) => text !== '');

/** What waits in the other conversations. The open one shows its own. */
export const waitingDrafts = (state: HvChatClientState): Readonly<Record<string, string>> =>
  Object.fromEntries(
    unsentDrafts(state).flatMap(([id, { text }]) => (id === state.selectedId || !text.trim() ? [] : [[id, text]])),
  );

type Edit = NonNullable<KeptDrafts['edits']>[string];

/** The new texts of sent messages that are being written. */
export const openEdits = ({ composer, drafts }: HvChatClientState): Array<[conversationId: string, edit: Edit]> =>
  Object.entries(composer).flatMap(([id, { mode, targetId }]) => {
    const text = drafts[id];
    return mode === 'edit' && text ? [[id, { targetId, text }]] : [];
  });

/** Whom these drafts mention. */
export const picksOf = ({ picked }: HvChatClientState, drafts: ReadonlyArray<[conversationId: string, draft: Draft]>) =>
  Object.fromEntries(drafts.flatMap(([id]) => (picked[id] ? [[id, picked[id]]] : [])));

/** Drafts of accounts that are not shown now. */
const stash = new Map<string, KeptDrafts>();

export function stashDrafts() {
  const state = chatState();
  const { accountId } = state.status;
  const drafts = unsentDrafts(state);
  const edits = openEdits(state);
  if (state.slot === null || accountId === null || drafts.length + edits.length === 0) return;
  stash.set(state.slot, {
    accountId,
    drafts: Object.fromEntries(drafts.map(([id, { text }]) => [id, text])),
    replies: Object.fromEntries(drafts.flatMap(([id, { replyTo }]) => (replyTo === null ? [] : [[id, replyTo]]))),
    edits: Object.fromEntries(edits),
    picked: picksOf(state, drafts),
  });
}

/** The composers as they were left. */
function composersOf({
  drafts,
  replies,
  edits = {},
  picked = {},
}: KeptDrafts): Pick<ChatData, 'drafts' | 'composer' | 'picked' | 'displacedDrafts'> {
  const composers = {
    drafts: { ...drafts },
    composer: Object.fromEntries(
      Object.entries(replies).map(([id, targetId]): [string, ComposerMode] => [id, { mode: 'reply', targetId }]),
    ),
    picked,
    displacedDrafts: {} as Record<string, Draft>,
  };
  for (const [id, { targetId, text }] of Object.entries(edits)) {
    composers.displacedDrafts[id] = { text: drafts[id] ?? '', replyTo: replies[id] ?? null };
    composers.drafts[id] = text;
    composers.composer[id] = { mode: 'edit', targetId };
  }
  return composers;
}

/** Only the account that wrote them gets them back. */
export function takeStashedDrafts(slot: string, accountId: string | null): Partial<ChatData> {
  const kept = stash.get(slot);
  stash.delete(slot);
  return kept && kept.accountId === accountId ? composersOf(kept) : {};
}

export function forgetStashedDrafts(isGone: (slot: string) => boolean = () => true) {
  for (const slot of stash.keys()) if (isGone(slot)) stash.delete(slot);
}

/** For drafts that the core kept over a reload of the page. Never replaces what the user has typed since. */
export function applyKeptDrafts(slot: string, kept: KeptDrafts): void {
  const { slot: shown, status, drafts, composer, picked, displacedDrafts } = chatState();
  if (slot !== shown) {
    if (!stash.has(slot)) stash.set(slot, kept);
    return;
  }
  if (status.accountId !== kept.accountId) return;
  const old = composersOf(kept);
  // An edit comes back whole or not at all: its text must never become a new message.
  const missing = Object.keys(old.drafts).filter(
    (id) => !drafts[id] && !(composer[id] && old.composer[id]?.mode === 'edit'),
  );
  if (missing.length === 0) return;
  const pick = <Value>(from: Readonly<Record<string, Value>>) =>
    Object.fromEntries(missing.flatMap((id) => (from[id] === undefined ? [] : [[id, from[id]]])));
  setChatState({
    drafts: { ...drafts, ...pick(old.drafts) },
    composer: { ...pick(old.composer), ...composer },
    picked: { ...pick(old.picked), ...picked },
    displacedDrafts: { ...pick(old.displacedDrafts), ...displacedDrafts },
  });
}
