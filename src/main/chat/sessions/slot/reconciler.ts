// Keeps the chat that runs in step with the account that is signed in, and with what it may do.
import { rm } from 'node:fs/promises';
import { errName } from '../../../../shared/base/error-name';
import type { Logger } from '../../../base/logging/log';
import type { StepChain } from '../../../base/timing/step-chain';
import type { AccountChat } from '../account/account-chat';
import { errorCodeOf } from '../data/chat-folder';
import { removeUnsentCount, takeLostCount } from '../sending/unsent-counts';
import type { BetaAccess } from './beta-access';
import type { OpenRequests } from './open-requests';
import type { SlotAccount } from './slot-account';
import type { SlotLife } from './slot-life';
import type { SlotState } from './slot-state';
import type { TokenStore } from './token-store';

export type ReconcilerDeps = {
  life: Pick<SlotLife, 'isStarted' | 'beginWipe' | 'endWipe'>;
  account: Pick<SlotAccount, 'signedIn' | 'candidate' | 'isSuspended'>;
  state: Pick<SlotState, 'read' | 'patch' | 'patchOff'>;
  beta: Pick<BetaAccess, 'betaAllows' | 'follow' | 'syncPoll'>;
  steps: StepChain;
  openRequests: Pick<OpenRequests, 'take'>;
  tokenStore: Pick<TokenStore, 'forget'>;
  folderOf: (accountId: string) => string;
  /** Answers what creates the chat of an account. */
  loadChat: () => Promise<(accountId: string) => AccountChat>;
  closeNotifications: () => void;
  log: Logger;
};

export function createReconciler(deps: ReconcilerDeps) {
  const { life, account, state, beta, steps, openRequests, tokenStore, folderOf, closeNotifications, log } = deps;
  let current: AccountChat | null = null;
  /** The folder of a chat that rests; its count of unconfirmed sends is still to be told. */
  let resting: string | null = null;
  let isQueued = false;

  function wantedAccount(): string | null {
    const accountId = account.candidate();
    return accountId !== null && beta.betaAllows(accountId) ? accountId : null;
  }

  function forgetResting() {
    if (resting === null) return;
    closeNotifications();
    removeUnsentCount(resting, log);
    resting = null;
  }

  async function end({ forget }: { forget: boolean }) {
    const chat = current;
    if (!chat) return;
    const ending = chat.end({ forget });
    if (forget) closeNotifications();
    await ending;
    if (current === chat) current = null;
  }

  async function suspend(chat: AccountChat) {
    const { folder } = chat.core;
    await chat.finishSending('HV Chat dijeda dengan kiriman yang belum pasti');
    await end({ forget: false });
    closeNotifications();
    resting = folder;
  }

  function begin(accountId: string, createChat: (accountId: string) => AccountChat) {
    if (resting !== folderOf(accountId)) forgetResting();
    resting = null;
    current = createChat(accountId);
    const lostSends = takeLostCount(current.core.folder, log);
    if (lostSends !== state.read().lostSends) state.patch({ lostSends });
    current.run.start();
  }

  const loadChat = () =>
    deps.loadChat().catch((error) => {
      state.patch({ phase: 'disabled', reason: 'engine_failed' }); // the page offers to try again
      throw error;
    });

  async function reconcile(): Promise<void> {
    if (!life.isStarted()) return; // whoever stopped it decides what is kept of it
    const signed = state.read().available ? account.signedIn() : null;
    const rests = signed === null && account.isSuspended();
    if (!rests && beta.follow(signed)) tokenStore.forget();

    if (current && current.core.accountId !== wantedAccount()) {
      if (rests) await suspend(current);
      else {
        current.tokens.forgetAll();
        await end({ forget: true });
      }
      openRequests.take();
    }
    const createChat = !current && wantedAccount() !== null ? await loadChat() : null;
    if (!life.isStarted()) return;
    const wanted = wantedAccount(); // much may have changed during the end of the old one, and while the code loaded
    if (wanted !== null) {
      if (!current && createChat) begin(wanted, createChat);
    } else {
      if (!account.isSuspended()) forgetResting();
      state.patchOff(account.candidate() !== null ? 'no_access' : 'off');
    }
    beta.syncPoll();
  }

  /** On the step chain. */
  async function deleteData(accountId: string, done: string | null, failure: string): Promise<boolean> {
    life.beginWipe(); // nothing may bring the account back meanwhile
    try {
      await end({ forget: true });
      await rm(folderOf(accountId), { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
      if (done !== null) log.info(done);
      return true;
    } catch (error) {
      log.warn(failure, { err: errorCodeOf(error) });
      return false;
    } finally {
      life.endWipe();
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
    /** The account's next session is told of what was not confirmed. */
    async rest() {
      if (current) await suspend(current);
      else closeNotifications();
    },
    forgetResting,
    deleteData,
    startOver,
  });
}
