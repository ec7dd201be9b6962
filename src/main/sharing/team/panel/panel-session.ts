// Whose sign-in the panel's storage holds. Another account never meets it: the storage is emptied first.
import { createHash } from 'node:crypto';
import { attempt } from '../../../../shared/base/attempt';
import type { Logger } from '../../../base/logging/log';
import type { TeamOwnerStore } from '../owner/owner-store';

export type PanelSessionDeps = {
  store: Pick<TeamOwnerStore, 'panelOwner' | 'setPanelOwner' | 'panelSession' | 'setPanelSession'>;
  clearData: () => Promise<unknown>;
  log: Logger;
};
export type PanelSession = ReturnType<typeof createPanelSession>;

export const teamPanelOwnerDigest = (accountId: string) =>
  createHash('sha256').update(`hv-team-panel\0${accountId}`).digest('hex');

export function createPanelSession({ store, clearData, log }: PanelSessionDeps) {
  /** Emptying the storage takes a while. */
  let clearing: Promise<void> = Promise.resolve();
  /** As it will be once the storage is empty. */
  let owner = store.panelOwner();
  const safely = (write: () => void) => attempt(write, (err) => log.warn('penanda panel tim gagal disimpan', { err }));

  function clear() {
    safely(() => store.setPanelSession(null));
    clearing = clearing.then(async () => void (await clearData()));
    return clearing;
  }

  return Object.freeze({
    clear,
    /** Null: nobody is signed in any more. */
    handOver(accountId: string | null) {
      const next = accountId && teamPanelOwnerDigest(accountId);
      if (next === owner) return;
      if (owner !== null) void clear();
      owner = next;
      // Only then: after a kill in between, the next start finds the former owner and empties the storage again.
      clearing = clearing.then(() => void safely(() => store.setPanelOwner(next)));
    },
    /** No page may open before this. */
    whenClear: () => clearing,
    isOpenFor: (accountId: string) => store.panelSession() === teamPanelOwnerDigest(accountId),
    note(accountId: string | null) {
      safely(() => store.setPanelSession(accountId && teamPanelOwnerDigest(accountId)));
    },
  });
}
