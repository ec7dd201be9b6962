// Signs further accounts out of this computer: one that the user removes, or all when the primary account goes.

import { errorCodeOf } from '../sessions/data/chat-folder';
import type { Loading } from './loading';
import type { Cascade, ExtraEntry, RevokeReason } from './login-records';
import { betaOf, isBoundTo } from './login-rules';
import type { LoginsContext } from './logins-context';
import type { SlotTokens } from './slot-tokens';

export type Removing = ReturnType<typeof createRemoving>;
export type RemovingDeps = {
  loading: Pick<Loading, 'ensureLoaded' | 'isLoaded' | 'loginOnDisk' | 'forget'>;
  tokens: Pick<SlotTokens, 'settled'>;
  /** What is being added belongs to the primary account too. */
  cancelAdding: () => void;
};

export function createRemoving(
  {
    book,
    revocations,
    primary,
    changed,
    isStopped,
    now,
    log,
  }: Pick<LoginsContext, 'book' | 'revocations' | 'primary' | 'changed' | 'isStopped' | 'now' | 'log'>,
  { loading, tokens, cancelAdding }: RemovingDeps,
) {
  const dropping = new Map<string, Promise<'done' | 'busy'>>();
  let cascades = Promise.resolve();
  let cascadesLeft = 0;

  async function dropOnce(entry: ExtraEntry, reason: RevokeReason, force: boolean): Promise<'done' | 'busy'> {
    const { slot } = entry;
    const account = book.nameOf(slot);
    book.busySlots.add(slot);
    changed();
    try {
      await tokens.settled(slot);
      const known = book.login(slot);
      const login = known
        ? { refreshToken: known.refreshToken, expiresAt: known.refreshExpiresAt }
        : entry.ended
          ? null
          : loading.loginOnDisk(slot, force);
      if (login === undefined) {
        log.warn('catatan akun tambahan sementara tidak terbaca; akun belum dikeluarkan', { account });
        return 'busy';
      }
      // On the disk before anything is deleted: the next start finishes what a crash interrupts.
      const pending = login && revocations.queueRevoke(login.refreshToken, login.expiresAt, reason);
      book.forget(slot);
      loading.forget(slot);
      book.removeRecord(slot);
      book.persistIndex();
      book.busySlots.delete(slot);
      changed();
      // Nobody waits for the server: what the account has left here is deleted next, and the person may quit.
      if (pending) {
        void revocations.attemptPending(pending, known?.accessToken).then((isRevoked) => {
          if (isRevoked) log.info('login akun tambahan dicabut di api', { account, reason });
          else log.warn('logout akun tambahan tertunda (dicoba lagi saat online)', { account, reason });
        });
      }
      return 'done';
    } finally {
      book.busySlots.delete(slot);
      changed();
    }
  }

  function dropExtra(slot: string, reason: RevokeReason, { force = false } = {}) {
    const running = dropping.get(slot);
    const entry = book.extra(slot);
    if (running || !entry) return running ?? Promise.resolve('done' as const);
    const work = dropOnce(entry, reason, force).finally(() => dropping.delete(slot));
    dropping.set(slot, work);
    return work;
  }

  const isOrphan = (entry: ExtraEntry) => {
    const identity = primary();
    return !identity || !isBoundTo(entry, identity);
  };

  /** The next one to sign in here has limits of their own. */
  function forgetStaleBeta() {
    if (!book.index.primaryBeta || betaOf(book.index, primary())) return;
    book.index.primaryBeta = null;
    book.persistIndex();
  }

  async function cascade(reason: Cascade['reason'], isAll: boolean) {
    if (isAll) cancelAdding();
    const all = isAll || (book.index.cascade?.all ?? false);
    const targets = () => book.extras().filter((entry) => all || isOrphan(entry));
    if (!loading.ensureLoaded() || (targets().length === 0 && !book.index.cascade)) {
      if (all) forgetStaleBeta();
      return changed();
    }
    // From here until the end no further account is shown, also after a crash.
    book.index.cascade = { reason, at: now(), all };
    book.persistIndex();
    changed();
    log.info('kaskade akun tambahan dimulai', { reason, accounts: targets().length });
    for (let before = Number.POSITIVE_INFINITY; targets().length > 0 && targets().length < before; ) {
      before = targets().length;
      await Promise.all(targets().map(({ slot }) => dropExtra(slot, 'chat_cascade')));
    }
    if (targets().length > 0) {
      return log.error('kaskade akun tambahan belum tuntas; dicoba lagi nanti', { accounts: targets().length });
    }
    if (all) forgetStaleBeta();
    book.index.cascade = null;
    book.persistIndex();
    changed();
    log.info('kaskade akun tambahan selesai', { reason, pending: revocations.count() });
  }

  /** One after the other. */
  function runCascade(reason: Cascade['reason'], isAll: boolean): Promise<void> {
    cascadesLeft++;
    cascades = cascades
      .then(() => cascade(reason, isAll))
      .catch((error) => log.error('kaskade akun tambahan gagal', { errorCode: errorCodeOf(error) }))
      .finally(() => {
        cascadesLeft--;
      });
    return cascades;
  }

  return Object.freeze({
    dropExtra,
    signOutAll: (reason: Cascade['reason']) => runCascade(reason, true),
    /** Finishes a cascade that was interrupted, and signs out what another sign-in has left. Answers whether it began one. */
    cleanUp(): boolean {
      if (!loading.isLoaded() || isStopped() || cascadesLeft > 0) return cascadesLeft > 0;
      const { cascade: left } = book.index;
      if (!left && (!primary() || !book.extras().some(isOrphan))) return false;
      void runCascade(left?.reason ?? 'orphan', left?.all ?? false);
      return true;
    },
    settled: () => cascades,
  });
}
