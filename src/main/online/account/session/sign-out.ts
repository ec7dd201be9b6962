// A login ends here: by the person, who may want the local data gone with it, or by the server.
import { attemptAsync } from '../../../../shared/base/attempt';
import { createEvent } from '../../../../shared/base/event';
import { ACCOUNT_DELETED_REASON } from '../../../../shared/online/account-contract';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { HubClient } from '../../hub/contract';
import type { AccountContext } from '../account-context';
import type { SignOutReason } from '../contract';
import type { PendingRevokes } from './pending-revoke';
import type { SessionKeeper } from './session-keeper';
import { describeFailure, type Tokens } from './tokens';

export type SignOutDeps = {
  sessions: Pick<SessionKeeper, 'get' | 'forget'>;
  tokens: Pick<Tokens, 'withAuth' | 'settled'>;
  pendingRevoke: Pick<PendingRevokes, 'keep'>;
  hub: () => Pick<HubClient, 'status' | 'unpair'>;
  settings: Pick<SettingsService, 'update'>;
  /** Of one that is still asked for. */
  cancelSignIn: () => void;
  wipeLocalData: () => Promise<void>;
  /** The hub has said that the account is deleted. */
  wasDeletionHinted: () => boolean;
  /** The session has just gone, and nobody was told yet. */
  onForgotten: () => void;
};

export function createSignOut({ api, error, log, setOffline, publish }: AccountContext, deps: SignOutDeps) {
  const { sessions, tokens, pendingRevoke, hub, settings, cancelSignIn, wipeLocalData, onForgotten } = deps;
  const signedOut = createEvent<SignOutReason>((err) => log.warn('pendengar akun gagal', { err }));
  let running: Promise<unknown> | null = null;

  async function endLocally(reason: SignOutReason) {
    const session = sessions.get();
    if (!session) return;
    sessions.forget();
    onForgotten();
    setOffline(false);
    const step = (work: () => unknown) => attemptAsync(work, (err) => log.warn('satu langkah keluar gagal', { err }));
    void step(() => settings.update({ webControl: { enabled: false } }));
    signedOut.emit(reason);
    publish();
    // A device that was paired by a typed code belongs to no account, and stays.
    await step(() => hub().status().device?.accountId === session.accountId && hub().unpair());
    log.info('keluar dari akun', { reason });
  }

  async function endByPerson({ clearLocalData }: { clearLocalData: boolean }) {
    cancelSignIn();
    if (sessions.get()) {
      const result = await tokens.withAuth((token) => api.logout(token));
      await tokens.settled(); // else the token to revoke might be used up already
      const session = sessions.get();
      if (session && !result.ok && !(result.kind === 'http' && [400, 401].includes(result.status))) {
        log.warn('login belum dicabut di server; dicoba lagi nanti', describeFailure(result));
        pendingRevoke.keep({ refreshToken: session.refreshToken, expiresAt: session.refreshExpiresAt });
      }
      await endLocally('logout');
    }
    if (clearLocalData) await wipeLocalData();
    error.clear(); // only now: the gate offers the wipe as long as it shows the error
  }

  return Object.freeze({
    onSignedOut: signedOut.on,
    isUnderWay: () => running !== null,
    settled: async () => void (await running),

    /** One after the other. */
    logout(options: { clearLocalData: boolean }) {
      const done = (running ?? Promise.resolve()).then(() => endByPerson(options));
      const settled = done.catch(() => {});
      running = settled;
      return done.finally(() => {
        if (running === settled) running = null;
        publish();
      });
    },
    async endedByServer(reason: unknown) {
      const isDeleted = reason === ACCOUNT_DELETED_REASON || deps.wasDeletionHinted();
      log.warn('server mengakhiri login ini; data lokal tetap ada', { isDeleted });
      error.record(isDeleted ? 'account_deleted' : 'invalid_grant');
      await endLocally('ended');
    },
  });
}
