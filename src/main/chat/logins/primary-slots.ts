// The slot of the application's own account. It stays the same, so that its chats, drafts and notifications are found.
import type { Logger } from '../../base/logging/log';
import { ownerDigest } from '../../online/owner/owner-file';
import type { LoginBook } from './login-book';
import { type LoginIndex, MAX_PRIMARY_ENTRIES, type PrimaryEntry } from './login-records';

export type PrimarySlots = ReturnType<typeof createPrimarySlots>;

export function createPrimarySlots({ book, now, log }: { book: LoginBook; now: () => number; log: Logger }) {
  /** By the account's digest: what was handed out in this run. */
  const issued = new Map<string, string>();
  const isIssued = (slot: string) => [...issued.values()].includes(slot);
  const primaries = () => book.index.slots.filter((entry) => entry.role === 'primary');

  function remember(entry: PrimaryEntry) {
    const { index } = book;
    const known = primaries().find(({ digest }) => digest === entry.digest);
    const holder = index.slots.find(({ slot }) => slot === entry.slot);
    if (holder && holder !== known)
      return log.error('slot akun utama bertabrakan dengan slot tersimpan; tidak disimpan');
    if (known) known.slot = entry.slot;
    else index.slots.push(entry);

    const surplus = primaries()
      .filter(({ slot }) => !isIssued(slot))
      .sort((a, b) => a.addedAt - b.addedAt)
      .slice(0, Math.max(0, primaries().length - MAX_PRIMARY_ENTRIES));
    index.slots = index.slots.filter((other) => !surplus.some(({ slot }) => slot === other.slot));
  }

  return Object.freeze({
    of(accountId: string): string {
      const digest = ownerDigest(accountId);
      const known = primaries().find((entry) => entry.digest === digest);
      const slot = issued.get(digest) ?? known?.slot ?? book.newSlot(isIssued);
      issued.set(digest, slot);
      if (known?.slot !== slot) {
        remember({ role: 'primary', slot, digest, label: null, notify: true, addedAt: now() });
        book.persistIndex();
      }
      return slot;
    },
    isIssued,
    /** Of what was noted before the index could be read, the slots in use win. */
    merge({ slots, primaryBeta }: LoginIndex) {
      for (const entry of slots) if (entry.role === 'primary') remember(entry);
      book.index.primaryBeta = primaryBeta ?? book.index.primaryBeta;
    },
  });
}
