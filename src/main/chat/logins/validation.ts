// Asks the server now and then whether the further accounts' logins still hold, and makes up for what failed before.
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import { describeFailure } from '../../online/account/session/tokens';
import { errorCodeOf } from '../sessions/data/chat-folder';
import type { Loading } from './loading';
import type { LoginsContext } from './logins-context';
import type { Removing } from './removing';
import type { SlotTokens } from './slot-tokens';

/**
 * Runs one validation pass at a time over the further accounts. A pass loads the records, works
 * off owed revocations, lets an interrupted removal finish, then asks the server in turn about the
 * visible logins that are due. Beta access found on the way goes to `onBeta`. Failed or not, a
 * pass ends by flushing what is still unsaved.
 */
export type ValidationReason = 'start' | 'focus' | 'wake' | 'periodic' | 'account_changed' | 'config';
export type ValidationDeps = {
  loading: Loading;
  removing: Pick<Removing, 'cleanUp' | 'settled'>;
  tokens: Pick<SlotTokens, 'withSlotAuth'>;
  onBeta: (news: { slot: string; access: boolean }) => void;
};

export function createValidation(
  {
    api,
    book,
    revocations,
    visible,
    changed,
    isStopped,
    now,
    log,
  }: Pick<LoginsContext, 'api' | 'book' | 'revocations' | 'visible' | 'changed' | 'isStopped' | 'now' | 'log'>,
  { loading, removing, tokens, onBeta }: ValidationDeps,
) {
  let running: Promise<void> | null = null;
  let again: Promise<void> | null = null;

  async function check(slot: string) {
    // Noted before the request, so a failed check also counts towards the interval between focus
    // checks.
    book.checkedAt.set(slot, now());
    const result = await tokens.withSlotAuth(slot, api.getChatBeta);
    if (!result || isStopped()) return;
    const account = book.nameOf(slot);
    if (!result.ok) return log.info('pemeriksaan login akun tambahan gagal', { account, ...describeFailure(result) });
    // The account may have ended or begun to be removed during the request; its answer is then
    // dropped.
    const isInUse = visible().some((entry) => entry.slot === slot && !entry.ended) && !book.busySlots.has(slot);
    if (isInUse) onBeta({ slot, access: result.data.access });
  }

  async function validate(reason: ValidationReason) {
    const isReady = !isStopped() && loading.ensureLoaded();
    // Runs even if the records could not be loaded. Logins marked as issued are passed over until
    // `isComplete` answers true.
    await revocations.processPendingRevokes(loading.isComplete);
    if (isStopped() || !isReady) return;
    loading.reloadMissingCreds();
    removing.cleanUp();
    // `cleanUp` only starts a cascade. Without this wait, the list below could hold accounts that
    // are about to go.
    await removing.settled();

    const isDue = (slot: string) =>
      reason !== 'focus' || now() - (book.checkedAt.get(slot) ?? 0) >= HVCHAT_ACCOUNTS_LIMITS.focusCheckMinMs;
    const due = visible().filter(({ slot }) => book.login(slot) && !book.busySlots.has(slot) && isDue(slot));
    for (const { slot } of due) if (!isStopped()) await check(slot);
  }

  function run(reason: ValidationReason): Promise<void> {
    running = validate(reason)
      .catch((error) => log.warn('pemeriksaan login akun tambahan gagal', { reason, errorCode: errorCodeOf(error) }))
      .finally(() => {
        running = null;
        revocations.flush();
        book.flush();
        changed();
      });
    return running;
  }

  /** One at a time. Only a change of the configuration is worth another one behind it. */
  return (reason: ValidationReason): Promise<void> => {
    if (!running) return run(reason);
    if (reason !== 'config') return running;
    // Config changes during one pass share this follow-up. It clears `again` as it starts, so a
    // later change can queue another.
    again ??= running.then(() => {
      again = null;
      return run(reason);
    });
    return again;
  };
}
