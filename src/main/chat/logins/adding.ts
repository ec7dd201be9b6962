// Decides whether an account may be added, and keeps the login that the server has issued for it. Whatever is not kept
// is ended.
import * as v from 'valibot';
import { isHvChatSlot } from '../../../shared/chat/account-limits';
import type { HvChatResult } from '../../../shared/chat/chat-result';
import type { HvChatAddFailure, HvChatAddLogin } from '../../../shared/chat/hvchat-state';
import { ChatTokenResponseSchema } from '../../online/account/api/wire-formats';
import { ownerDigest } from '../../online/owner/owner-file';
import { errorCodeOf } from '../sessions/data/chat-folder';
import { type AddFlowDeps, type AddOutcome, type AddRun, createAddFlow } from './add-flow';
import { emailHintOf } from './email-hint';
import type { Loading } from './loading';
import type { ExtraEntry } from './login-records';
import { betaOf, hasRoomFor, isSameIdentity, maxAccountsOf } from './login-rules';
import type { LoginsContext } from './logins-context';
import type { PrimarySlots } from './primary-slots';
import type { Removing } from './removing';
import { type ChatTokens, hasStatus } from './revocations';
import { loginOf } from './slot-tokens';

export type AddingDeps = Omit<AddFlowDeps, 'complete'> & {
  loading: Pick<Loading, 'ensureLoaded' | 'forget'>;
  removing: Pick<Removing, 'cleanUp'>;
  primarySlots: Pick<PrimarySlots, 'isIssued'>;
  isOwnerConfirmed: () => boolean;
};

/**
 * start() checks what can be known before the browser opens. complete() runs once the server has
 * issued tokens, and keep() then checks again, because the user may have allowed a different
 * account and the state may have changed.
 */
export function createAdding(context: LoginsContext, deps: AddingDeps) {
  const { api, book, store, revocations, installId, primary, visible, changed, isStopped, now, log } = context;
  const { loading, removing, primarySlots, isOwnerConfirmed } = deps;
  // The work of keep() that has not ended yet; settled() waits for it.
  const completions = new Set<Promise<unknown>>();
  const flow = createAddFlow(context, { ...deps, complete });

  const beta = () => betaOf(book.index, primary());
  const hasRoom = () => hasRoomFor(visible(), maxAccountsOf(beta()));

  /** The entry that gets the login, or null for a new one. */
  function decide(accountId: string, { relogin, owner }: AddRun): ExtraEntry | HvChatAddFailure | null {
    if (accountId === owner.accountId) return 'is_primary';
    // An account that is already here takes the login into its own slot, even if the user meant to
    // sign in to another slot again. keep() reports that mismatch afterwards. Being known also
    // means that the limit is not asked.
    const known = visible().find(({ account }) => account.id === accountId);
    if (known) return book.busySlots.has(known.slot) ? 'busy' : known;
    if (relogin !== null) return 'relogin_mismatch';
    return hasRoom() ? null : 'limit';
  }

  /** Throws the failure's code. `tokens` are in the queue of revocations until their record is written. */
  async function keep(tokens: ChatTokens, run: AddRun, isLive: () => boolean): Promise<AddOutcome> {
    // `current` and `pending` move together when the tokens are refreshed, so whatever ends the
    // login uses the newest pair.
    let current = tokens;
    // Queued for revocation before anything else, so a failure further down cannot leave an issued
    // login forgotten. The lifetime comes in seconds: 3600 becomes 3,600,000 ms after now().
    let pending = revocations.queueRevoke(
      tokens.refresh_token,
      now() + tokens.refresh_expires_in * 1_000,
      'logout',
      'issued',
    );
    const releases = [revocations.hold(pending.refreshToken)];
    const release = () => {
      // splice(0) empties the list, so the release in `finally` does nothing after reject() or
      // cancelled() has already released.
      for (const end of releases.splice(0)) end();
    };
    // Does not wait for the server, unlike reject(), which gives its outcome after the attempt to
    // revoke.
    const cancelled = () => {
      release();
      void revocations.attemptPending(pending, current.access_token);
      return { ok: false, cancelled: true } as const;
    };
    async function reject(error: HvChatAddFailure): Promise<AddOutcome> {
      release();
      await revocations.attemptPending(pending, current.access_token);
      return { ok: false, error };
    }

    try {
      if (!isLive()) return cancelled();
      if (tokens.scope !== 'chat') {
        log.warn('token tambah akun tanpa cakupan chat (api lama?); login dikeluarkan', { scope: tokens.scope });
        return await reject('server_outdated');
      }
      // Asked before any request, so an account that cannot be kept is turned away early. A string
      // is a refusal; an entry or null lets it go on.
      const early = v.is(ChatTokenResponseSchema, tokens) ? decide(tokens.account.id, run) : 'server';
      if (typeof early === 'string') return await reject(early);

      let access = await api.getChatBeta(current.access_token);
      // The token may already have lapsed. It is refreshed once, and the queued revocation moves
      // on to the new refresh token. If the refresh fails, its failure takes the place of the
      // answer and is judged below.
      if (hasStatus(access, 401)) {
        const rotated = await api.refreshChat(current.refresh_token, installId());
        if (rotated.ok) {
          current = rotated.data;
          pending = revocations.rotate(pending, current);
          releases.push(revocations.hold(pending.refreshToken));
        }
        access = rotated.ok ? await api.getChatBeta(current.access_token) : rotated;
      }
      // The requests above took time, in which the user may have cancelled or the primary account
      // changed. From here on nothing is awaited unless the login is rejected, so the checks still
      // hold when the record is written.
      if (!isLive()) return cancelled();
      if (!access.ok) return await reject(access.kind === 'network' ? 'offline' : 'server');
      if (!access.data.access) return await reject('no_access');
      // A refresh must give the same account and client as the first tokens; otherwise the login
      // would be filed under the wrong account.
      const isSameLogin =
        v.is(ChatTokenResponseSchema, current) &&
        current.account.id === tokens.account.id &&
        current.desktop_client_id === tokens.desktop_client_id;
      if (!isSameLogin) return await reject('server');
      if (!store.isOpen() || !loading.ensureLoaded()) return await reject('no_keyring');
      const known = decide(tokens.account.id, run); // again: much may have happened meanwhile
      if (typeof known === 'string') return await reject(known);

      const entry = entryFor(current, run, known);
      const login = loginOf(current, now());
      try {
        // The record is written before the revocation is dropped. If writing throws, the login is
        // still queued and reject() can end it.
        book.writeRecord(entry, login);
      } catch (error) {
        log.error('catatan akun tambahan gagal disimpan; login dikeluarkan', { errorCode: errorCodeOf(error) });
        return await reject(store.isOpen() ? 'server' : 'no_keyring');
      }
      revocations.drop(pending.refreshToken);
      loading.forget(entry.slot);
      // Takes out entries with the same slot and those with the same account digest, so an account
      // has one entry.
      const others = book.index.slots.filter(({ slot, digest }) => slot !== entry.slot && digest !== entry.digest);
      book.index.slots = [...others, entry];
      book.setLogin(entry.slot, login);
      book.checkedAt.set(entry.slot, now());
      book.persistIndex();
      changed();
      log.info(known ? 'akun tambahan masuk lagi; login slotnya diganti' : 'akun tambahan ditambahkan');
      // The other account's slot holds the new login all the same.
      if (run.relogin !== null && run.relogin !== entry.slot) return { ok: false, error: 'relogin_mismatch' };
      return { ok: true, slot: entry.slot };
    } catch (error) {
      log.error('token tambah akun gagal diterapkan', { errorCode: errorCodeOf(error) });
      return await reject('server');
    } finally {
      release();
    }
  }

  function entryFor({ account }: ChatTokens, { owner }: AddRun, known: ExtraEntry | null): ExtraEntry {
    // A known account keeps its slot, label, notify setting and date. `??` lets a stored `notify:
    // false` stand, where `||` would turn it back to true.
    return {
      slot: known?.slot ?? book.newSlot(primarySlots.isIssued),
      label: known?.label ?? null,
      notify: known?.notify ?? true,
      addedAt: known?.addedAt ?? now(),
      role: 'extra',
      digest: ownerDigest(account.id),
      account: { id: account.id, emailHint: emailHintOf(account.email) },
      parent: { digest: owner.digest, clientId: owner.clientId },
      ended: false,
    };
  }

  function complete(tokens: ChatTokens, run: AddRun, isCurrent: () => boolean): Promise<AddOutcome> {
    // Besides the user's cancel, a stop, a cascade or another primary account ends the attempt.
    const isLive = () => isCurrent() && !isStopped() && !book.index.cascade && isSameIdentity(primary(), run.owner);
    // The callback runs later than this statement, so `work` is set by the time it is deleted.
    const work = keep(tokens, run, isLive).finally(() => completions.delete(work));
    completions.add(work);
    return work;
  }

  return Object.freeze({
    state: flow.state,
    cancel: flow.cancel,
    isFor: flow.isFor,
    /** What another sign-in has begun is not for this one. */
    followPrimary() {
      // Called when the primary account may have changed. A run begun by the same identity goes
      // on.
      if (!flow.isOwnedBy(primary())) flow.cancel('primary');
    },
    // Waits for the completions known at the time of the call, not for ones that begin later.
    settled: async () => void (await Promise.all(completions)),

    async start(target: { relogin: string } | null): Promise<HvChatResult<HvChatAddLogin>> {
      const refuse = (error: string, detail?: string) => ({ ok: false, error, ...(detail && { detail }) }) as const;
      const relogin = target?.relogin ?? null;
      if (target && !isHvChatSlot(relogin)) return refuse('invalid_argument');
      if (isStopped()) return refuse('unavailable');
      // Clears a failure that is still shown, even if this attempt is then refused.
      if (flow.state()?.state === 'failed') flow.cancel('user');
      const owner = primary();
      // The refusals from here on leave no failed state behind; the caller learns of them from the
      // result alone.
      if (!owner || !isOwnerConfirmed()) return refuse('forbidden', 'not_signed_in');
      if (!store.isOpen() || !loading.ensureLoaded()) return refuse('forbidden', 'no_keyring');
      if (!beta()?.access) return refuse('forbidden', 'no_primary');
      if (removing.cleanUp() || book.index.cascade) return refuse('busy');
      if (relogin !== null) {
        const entry = visible().find(({ slot }) => slot === relogin);
        if (!entry) return refuse('unavailable');
        // Only an ended login can be renewed; one that is active or paused is refused.
        if (!entry.ended) return refuse('invalid_argument');
      }
      // Before the check for a running flow, because a flow that can be resumed is itself running.
      const resumed = flow.resume(relogin);
      if (resumed) return resumed;
      if (flow.isRunning()) return refuse('busy');
      // Checked here to spare the user a useless trip to the browser. decide() checks again with
      // the account that was really allowed.
      if (relogin === null && !hasRoom()) return refuse('forbidden', 'limit');
      return flow.start({ relogin, owner });
    },
  });
}
