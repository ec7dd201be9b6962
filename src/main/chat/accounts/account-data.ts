// Deletes what this computer keeps of one chat account. Whoever has an app lock must know its secret for that.
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import type { HvChatFailure, HvChatResult } from '../../../shared/chat/chat-result';
import type { HvChatState } from '../../../shared/chat/hvchat-state';
import type { Logger } from '../../base/logging/log';
import type { LockService } from '../../privacy/lock/contract';
import type { ChatLogins } from '../logins/chat-logins';
import { chatFolderOf, errorCodeOf, HVCHAT_DIR } from '../sessions/data/chat-folder';
import { INTERNAL, UNAVAILABLE } from '../sessions/refusals';
import { removeUnsentCount } from '../sessions/sending/unsent-counts';
import type { AccountSlot, AccountSlots } from './account-slots';

export type AccountDataDeps = {
  userData: string;
  slots: AccountSlots;
  logins: Pick<ChatLogins, 'remove' | 'signOutAll' | 'needsFile' | 'forgetOwner'>;
  lock: Pick<LockService, 'status' | 'unlock'>;
  now: () => number;
  log: Logger;
};

const REMOVAL = { recursive: true, force: true, maxRetries: 5, retryDelay: 200 };

export function createAccountData({ userData, slots, logins, lock, now, log }: AccountDataDeps) {
  /** Under removal: no request reaches them any more. */
  const leaving = new Set<string>();
  const find = (slot: string) => (leaving.has(slot) ? undefined : slots.find(slot));

  /** Null: go on. */
  async function checkPin(pin: string | null): Promise<HvChatFailure | null> {
    const isLockSet = attempt(
      () => lock.status().configured,
      () => true,
    );
    if (!isLockSet) return null;
    if (!pin) return { ok: false, error: 'forbidden', detail: 'pin_required' };
    const answer = await attemptAsync(
      () => lock.unlock(pin),
      (error) => void log.error('PIN kunci aplikasi tidak bisa diperiksa', { errorCode: errorCodeOf(error) }),
    );
    if (answer?.ok || answer?.reason === 'not_configured') return null;
    const waitMs = Math.ceil(Date.parse(answer?.retryAt ?? '') - now());
    return { ok: false, error: 'forbidden', detail: 'pin_wrong', ...(waitMs > 0 && { retryAfterMs: waitMs }) };
  }

  async function remove(record: AccountSlot, deletesData: boolean): Promise<HvChatResult> {
    const folder = chatFolderOf(userData, record.accountId);
    await slots.retire(record, { keepQueue: true });
    const removed = await logins.remove(record.slot);
    if (!removed.ok) return removed;
    if (!deletesData) {
      removeUnsentCount(folder, log); // nobody is left to be told
      return removed;
    }
    try {
      await rm(folder, REMOVAL);
      log.info('data HV Chat akun tambahan dihapus atas permintaan pengguna');
      return removed;
    } catch (error) {
      log.error('data HV Chat akun tambahan gagal dihapus', { errorCode: errorCodeOf(error) });
      return INTERNAL;
    }
  }

  return Object.freeze({
    find,
    async removeAccount(
      slot: string,
      { deleteLocalData, pin }: { deleteLocalData: boolean; pin: string | null },
    ): Promise<HvChatResult> {
      const record = find(slot);
      if (!record) return UNAVAILABLE;
      if (record.role === 'primary') return { ok: false, error: 'forbidden', detail: 'primary_account' };
      const refusal = deleteLocalData ? await checkPin(pin) : null;
      if (refusal) return refusal;
      if (find(slot) !== record) return UNAVAILABLE;
      leaving.add(slot);
      try {
        // Until its login is gone it still looks like an account that wants a chat.
        return await slots.whileBusy(record.accountId, () => remove(record, deleteLocalData));
      } finally {
        leaving.delete(slot);
        slots.syncSoon();
      }
    },
    async resetLocalData(slot: string, { pin }: { pin: string | null }): Promise<HvChatResult<HvChatState>> {
      const record = find(slot);
      const refusal = record && (await checkPin(pin));
      if (refusal) return refusal;
      if (!record || find(slot) !== record) return UNAVAILABLE;
      const answer = await record.session.requests['hvchat:resetLocalData']();
      return find(slot) === record ? answer : UNAVAILABLE;
    },
    /** All accounts' chats and logins. Fails when something was left behind. */
    clearLocalData: () =>
      slots.whileWiping(async () => {
        try {
          await logins.signOutAll('wipe');
          await rm(join(userData, HVCHAT_DIR), REMOVAL);
          const folder = join(userData, 'account', 'chat');
          const names = await readdir(folder).catch((error) =>
            errorCodeOf(error) === 'ENOENT' ? [] : Promise.reject(error),
          );
          for (const name of names) if (!logins.needsFile(name)) await rm(join(folder, name), REMOVAL);
          logins.forgetOwner();
          log.info('data lokal HV Chat dihapus');
        } catch (error) {
          log.error('data lokal HV Chat gagal dihapus', { errorCode: errorCodeOf(error) });
          throw new Error(`hapus data HV Chat gagal: ${errorCodeOf(error)}`);
        }
      }),
  });
}
