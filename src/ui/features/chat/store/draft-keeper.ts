// Keeps a copy of the drafts in the core's memory, so that they outlive a reload of this page. Nothing goes to the disk.
import type { KeptDrafts } from '../../../../shared/bridge/requests/chat';
import { HVCHAT_HEX_ID_PATTERN } from '../../../../shared/chat/chat-forms';
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import { getBridge } from '../../../state/bridge/bridge';
import { chatState, type HvChatClientState, useHvChatClientStore } from './chat-store';
import { applyKeptDrafts, unsentDrafts } from './drafts';

/** What the core accepts. */
export const HVCHAT_DRAFT_KEEP_LIMITS = Object.freeze({ conversationsMax: 200, targetIdMax: 128 });
const KEEP_DEBOUNCE_MS = 800;
const TARGET_ID = new RegExp(`^[A-Za-z0-9_-]{1,${HVCHAT_DRAFT_KEEP_LIMITS.targetIdMax}}$`);

/** Null while nobody knows whose drafts these are. Without drafts it makes the core forget the account's. */
export function draftSnapshot(state: HvChatClientState): { slot: string; kept: KeptDrafts } | null {
  const { slot, status } = state;
  if (slot === null || status.accountId === null) return null;
  const drafts = unsentDrafts(state)
    .filter(([id, { text }]) => text.length <= HVCHAT_LIMITS.textMax && HVCHAT_HEX_ID_PATTERN.test(id))
    .slice(0, HVCHAT_DRAFT_KEEP_LIMITS.conversationsMax);
  const replies = drafts.flatMap(([id, { replyTo }]) =>
    replyTo !== null && TARGET_ID.test(replyTo) ? [[id, replyTo] as const] : [],
  );
  return {
    slot,
    kept: {
      accountId: status.accountId,
      drafts: Object.fromEntries(drafts.map(([id, { text }]) => [id, text])),
      replies: Object.fromEntries(replies),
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

let isStarted = false;

export const DraftKeeper = Object.freeze({
  /** Once, for the life of the page. */
  start() {
    if (isStarted) return;
    isStarted = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let toRestore: Array<[slot: string, kept: KeptDrafts]> = [];

    function restore() {
      const waiting = toRestore;
      toRestore = []; // what is restored changes the store, which calls this again
      const left = waiting.filter(([slot, kept]) => applyKeptDrafts(slot, kept) === 'wait');
      toRestore = [...left, ...toRestore];
    }

    getBridge()
      .invoke('hvchat:keptDrafts')
      .then((kept) => {
        toRestore = Object.entries(kept);
        restore();
      })
      .catch(() => {}); // then nothing comes back

    useHvChatClientStore.subscribe((state, previous) => {
      if (toRestore.length > 0) restore();
      if (state.slot !== previous.slot) {
        clearTimeout(timer);
        keep(previous);
        return;
      }
      const isSame =
        state.drafts === previous.drafts &&
        state.composer === previous.composer &&
        state.status.accountId === previous.status.accountId;
      if (isSame) return;
      clearTimeout(timer);
      const wasSent = Object.keys(previous.drafts).some((id) => previous.drafts[id] && !state.drafts[id]);
      if (wasSent) keep(state);
      else timer = setTimeout(() => keep(chatState()), KEEP_DEBOUNCE_MS);
    });
  },
});
