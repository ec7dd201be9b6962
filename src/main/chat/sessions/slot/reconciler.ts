// Keeps the chat that runs in step with the account that is signed in, and with what it may do.
import { rm } from 'node:fs/promises';
import { errName } from '../../../../shared/base/error-name';
import type { AccountChat, createAccountChat } from '../account/account-chat';
import { errorCodeOf } from '../data/chat-folder';
import { removeUnsentCount, takeLostCount } from '../sending/unsent-counts';
import type { SlotParts } from './slot-parts';

export type ReconcilerDeps = {
  slot: SlotParts;
  readOwnProfile: () => ReturnType<SlotParts['api']['readProfile']>;
  refreshAvailability: () => void;
};

export function createReconciler({ slot, readOwnProfile, refreshAvailability }: ReconcilerDeps) {
  const { facts, state, beta, steps, signedIn, ownerBlocked, isSuspended, folderOf } = slot;
  const { log } = slot.deps;
  let current: AccountChat | null = null;
  /** The folder of a chat that rests; its count of unconfirmed sends is still to be told. */
  let resting: string | null = null;
  let isQueued = false;

  const mayRun = () => facts.isStarted && !facts.isDisposed && state.read().available && facts.wipes === 0;

  function wantedAccount(): string | null {
    const accountId = mayRun() ? signedIn() : null;
    return accountId !== null && !ownerBlocked() && beta.allows(accountId) ? accountId : null;
  }

  function forgetResting() {
    if (resting === null) return;
    slot.closeNotifications();
    removeUnsentCount(resting, log);
    resting = null;
  }

  async function end(options: { forget: boolean }) {
    const chat = current;
    await chat?.end(options);
    if (current === chat) current = null;
  }

  async function suspend() {
    const folder = current!.core.folder;
    await current!.finishSending('HV Chat dijeda dengan kiriman yang belum pasti');
    await end({ forget: false });
    slot.closeNotifications();
    resting = folder;
  }

  function begin(accountId: string, create: typeof createAccountChat) {
    if (resting !== folderOf(accountId)) forgetResting();
    resting = null;
    current = create({ accountId, slot, readOwnProfile, startOver, refreshAvailability });
    const lostSends = takeLostCount(current.core.folder, log);
    if (lostSends !== state.read().lostSends) state.patch({ lostSends });
    current.run.start();
  }

  const loadAccountChat = () =>
    import('../account/account-chat').catch((error) => {
      state.patch({ phase: 'disabled', reason: 'engine_failed' }); // the page offers to try again
      throw error;
    });

  async function reconcile(): Promise<void> {
    if (!facts.isStarted) return; // whoever stopped it decides what is kept of it
    const signed = state.read().available ? signedIn() : null;
    const rests = signed === null && isSuspended();
    if (!rests && beta.follow(signed)) slot.tokens.forget();

    if (current && current.core.accountId !== wantedAccount()) {
      if (rests) await suspend();
      else {
        current.tokens.forgetAll();
        await end({ forget: true });
      }
      slot.openRequests.take();
    }
    const loaded = !current && wantedAccount() !== null ? await loadAccountChat() : null;
    if (!facts.isStarted) return;
    const wanted = wantedAccount(); // much may have changed during the end of the old one, and while the code loaded
    if (wanted !== null) {
      if (!current && loaded) begin(wanted, loaded.createAccountChat);
    } else {
      if (!isSuspended()) forgetResting();
      const isRefused = signedIn() !== null && mayRun() && !ownerBlocked();
      state.patchOff(isRefused ? 'no_access' : 'off');
    }
    beta.syncPoll();
  }

  /** On the step chain. */
  async function deleteData(accountId: string, done: string | null, failure: string): Promise<boolean> {
    facts.wipes++; // nothing may bring the account back meanwhile
    try {
      await end({ forget: true });
      await rm(folderOf(accountId), { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
      if (done !== null) log.info(done);
      return true;
    } catch (error) {
      log.warn(failure, { err: errorCodeOf(error) });
      return false;
    } finally {
      facts.wipes--;
    }
  }

  async function startOver() {
    if (!current) return;
    await deleteData(current.core.accountId, null, 'data HV Chat basi gagal dihapus');
    await reconcile();
  }

  return Object.freeze({
    current: () => current,
    wantedAccount,
    reconcile,
    /** However often it is asked, one waits at most. */
    reconcileSoon() {
      if (isQueued) return;
      isQueued = true;
      steps
        .run(() => {
          isQueued = false;
          return reconcile();
        })
        .catch((error) => log.warn('penyelarasan HV Chat gagal', { err: errName(error) }));
    },
    end,
    suspend,
    forgetResting,
    deleteData,
  });
}
