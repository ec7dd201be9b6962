// A keyring may open only after the start. Then the stored login comes back, and one that lived in memory is sealed.
import type { Secrets } from '../../../../host/api';
import { stepAt } from '../../../base/timing/retry-steps';
import type { AccountContext } from '../account-context';
import { DEFAULT_ACCOUNT_TIMING } from '../account-timing';
import type { AccountStore } from './account-store';
import type { SessionKeeper } from './session-keeper';

export type LateKeyringDeps = {
  secrets: Pick<Secrets, 'tryAgain'>;
  store: Pick<AccountStore, 'secureAvailable'>;
  sessions: Pick<SessionKeeper, 'storageWaiting' | 'isMemoryOnly' | 'persistIfUnsaved' | 'loadStored'>;
  /** The person is about to have another login. */
  isSigningIn: () => boolean;
  onRestored: () => void;
};

export function createLateKeyring({ timers, publish, isStopped }: AccountContext, deps: LateKeyringDeps) {
  const { secrets, store, sessions, isSigningIn, onRestored } = deps;

  async function look(mayAsk: boolean) {
    await secrets.tryAgain({ mayAsk });
    if (isStopped()) return;
    sessions.persistIfUnsaved();
    if (sessions.storageWaiting() && !isSigningIn() && store.secureAvailable() && sessions.loadStored()) onRestored();
    publish();
  }

  const isMissed = () => sessions.storageWaiting() || sessions.isMemoryOnly();
  let stopLooking = () => {};

  function lookAgain(attempt: number) {
    stopLooking();
    if (!isMissed()) return;
    stopLooking = timers.after(stepAt(DEFAULT_ACCOUNT_TIMING.storageRetryMs, attempt), async () => {
      await look(false);
      lookAgain(attempt + 1);
    });
  }

  return Object.freeze({
    /** As long as a login waits for it. */
    startLooking: () => lookAgain(0),
    /** The person is at the screen, so the keyring may ask for its password. */
    async askIfNeeded() {
      if (isMissed()) await look(true);
    },
  });
}
