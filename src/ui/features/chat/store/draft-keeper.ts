// Has the core keep a copy of the drafts, so that they outlive this page, a lock and a restart.
import type { KeptDrafts } from '../../../../shared/bridge/requests/chat';
import { HVCHAT_HEX_ID_PATTERN } from '../../../../shared/chat/chat-forms';
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import { getBridge } from '../../../state/bridge/bridge';
import { chatState, type HvChatClientState, useHvChatClientStore } from './chat-store';
import { applyKeptDrafts, openEdits, picksOf, unsentDrafts } from './drafts';
import { currentToken, isStillCurrent } from './generation';

/** What the core accepts. */
export const HVCHAT_DRAFT_KEEP_LIMITS = Object.freeze({ conversationsMax: 200, targetIdMax: 128 });
/** So short that nothing is missing when the application ends right after the last letter. */
const KEEP_DELAY_MS = 50;
const TARGET_ID = new RegExp(`^[A-Za-z0-9_-]{1,${HVCHAT_DRAFT_KEEP_LIMITS.targetIdMax}}$`);

/** Null while nobody knows whose drafts these are. Without drafts it makes the core forget the account's. */
export function draftSnapshot(state: HvChatClientState): { slot: string; kept: KeptDrafts } | null {
  const { slot, status } = state;
  if (slot === null || status.accountId === null) return null;
  const canBeKept = ([id, { text }]: [string, { text: string }]) =>
    text.length <= HVCHAT_LIMITS.textMax && HVCHAT_HEX_ID_PATTERN.test(id);
  const drafts = unsentDrafts(state).filter(canBeKept).slice(0, HVCHAT_DRAFT_KEEP_LIMITS.conversationsMax);
  const edits = openEdits(state).filter(canBeKept).slice(0, HVCHAT_DRAFT_KEEP_LIMITS.conversationsMax);
  const replies = drafts.flatMap(([id, { replyTo }]) =>
    replyTo !== null && TARGET_ID.test(replyTo) ? [[id, replyTo] as const] : [],
  );
  return {
    slot,
    kept: {
      accountId: status.accountId,
      drafts: Object.fromEntries(drafts.map(([id, { text }]) => [id, text])),
      replies: Object.fromEntries(replies),
      edits: Object.fromEntries(edits.filter(([, { targetId }]) => TARGET_ID.test(targetId))),
      picked: picksOf(state, drafts),
    },
  };
}

function keep(state: HvChatClientState) {
  const snapshot = draftSnapshot(state);
  if (!snapshot) return;
  getBridge()
    .invoke('hvchat:keepDrafts', snapshot.slot, snapshot.kept)
    .catch(() => {}); // then an older copy stays
}

/** Whoever they belong to is known, and may see them. The core raises the epoch after a lock, too. */
const readerOf = ({ slot, status }: HvChatClientState) =>
  slot === null || status.accountId === null ? null : `${slot} ${status.accountId} ${status.epoch}`;

let isStarted = false;

export const DraftKeeper = Object.freeze({
  /** Once, for the life of the page. */
  start() {
    if (isStarted) return;
    isStarted = true;
    /** There is one while something typed is not kept yet. */
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isRestoring = false;
    let reader: string | null = null;
    let token = currentToken();

    function keepNow(state: HvChatClientState) {
      clearTimeout(timer);
      timer = undefined;
      keep(state);
    }

    function restore(state: HvChatClientState) {
      if (readerOf(state) === reader) return;
      reader = readerOf(state);
      if (reader === null) return;
      const asked = reader;
      getBridge()
        .invoke('hvchat:keptDrafts')
        .then((kept) => {
          if (asked !== reader) return;
          isRestoring = true; // nobody is writing these now
          for (const [slot, drafts] of Object.entries(kept)) applyKeptDrafts(slot, drafts);
          isRestoring = false;
        })
        .catch(() => {}); // then nothing comes back
    }

    getBridge().on('hvchat:handDraftsOver', async () => {
      await scheduler.postTask(() => {}, { priority: 'background' }); // after all letters that a busy page has yet to read
      if (timer !== undefined) keepNow(chatState());
      getBridge()
        .invoke('hvchat:handedDraftsOver')
        .catch(() => {}); // the core waits no longer
    });
    restore(chatState());
    useHvChatClientStore.subscribe((state, previous) => {
      const isReset = !isStillCurrent(token);
      token = currentToken();
      restore(state);
      if (isReset || state.status.accountId !== previous.status.accountId) {
        if (timer !== undefined) keepNow(previous); // nobody has deleted what is gone now
        return;
      }
      if (isRestoring || (state.drafts === previous.drafts && state.composer === previous.composer)) return;
      const wasSent = Object.keys(previous.drafts).some((id) => previous.drafts[id] && !state.drafts[id]);
      if (wasSent) keepNow(state);
      else timer ??= setTimeout(() => keepNow(chatState()), KEEP_DELAY_MS);
    });
  },
});
