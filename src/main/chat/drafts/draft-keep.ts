// Remembers what was typed but not sent while the window's page is rebuilt. In memory only, and only for the account
// that typed it.
import type { KeptDrafts } from '../../../shared/bridge/requests/chat';
import type { ChatDrafts } from './contract';

/** `slotAccount`: the chat id that a slot holds now. */
export function createDraftKeep(slotAccount: (slot: string) => string | null) {
  const kept = new Map<string, KeptDrafts>();
  const holds = (slot: string, accountId: string) => slotAccount(slot) === accountId;

  return Object.freeze({
    /** False for a slot that holds another account. */
    keepDrafts(slot: string, { accountId, drafts, replies }: KeptDrafts): boolean {
      if (!holds(slot, accountId)) return false;
      const ownReplies = Object.entries(replies).filter(([conversationId]) => drafts[conversationId]);
      if (Object.keys(drafts).length === 0) kept.delete(slot);
      else kept.set(slot, { accountId, drafts: { ...drafts }, replies: Object.fromEntries(ownReplies) });
      return true;
    },
    keptDrafts(): Record<string, KeptDrafts> {
      for (const [slot, { accountId }] of kept) if (!holds(slot, accountId)) kept.delete(slot);
      return structuredClone(Object.fromEntries(kept));
    },
    purge: () => kept.clear(),
    retain(slots: ReadonlySet<string>) {
      for (const slot of kept.keys()) if (!slots.has(slot)) kept.delete(slot);
    },
    noteAccount(slot: string, accountId: string | null) {
      if (kept.get(slot)?.accountId !== accountId) kept.delete(slot);
    },
  }) satisfies ChatDrafts;
}
