// Whether the account may use the chat, which is open to members of the beta only. A computer remembers that it was,
// so a chat starts without waiting for the server; one that loses its access keeps its data.
import { attempt, attemptAsync } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { HvChatResult } from '../../../../shared/chat/chat-result';
import type { HvChatBeta } from '../../../../shared/chat/server-answers';
import { isWithin } from '../../../base/limits/rate-gate';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { ChatApi } from '../api/chat-api';
import type { HvChatSlotParts } from '../contract';
import { hasBetaMarker, setBetaMarker } from '../data/markers';
import { UNAVAILABLE } from '../refusals';
import type { SlotState } from './slot-state';

const BETA_CACHE_MS = 5 * 60_000;
const BETA_WAITLIST_POLL_MS = 60_000;
const PRIMARY_DENIED_WINDOW_MS = 60_000;
const BETA_NONE: HvChatBeta = Object.freeze({
  access: false,
  source: null,
  quota_open: false,
  waitlisted: false,
  position: null,
  revoked: false,
});

type Answer = Awaited<ReturnType<ChatApi['readBetaState']>>;
export type BetaAccess = ReturnType<typeof createBetaAccess>;
export type BetaAccessDeps = Pick<HvChatSlotParts, 'onBeta' | 'onPrimaryDenied'> & {
  api: Pick<ChatApi, 'readBetaState' | 'joinBetaState'>;
  state: Pick<SlotState, 'read' | 'patch'>;
  isStarted: () => boolean;
  /** Available, started, and an account signed in. */
  isApiAllowed: () => boolean;
  signedIn: () => string | null;
  /** Rises whenever the account's data was read anew. */
  dataVersion: () => number;
  isSuspended: () => boolean;
  folderOf: (accountId: string) => string;
  windowFocused: () => boolean;
  /** The access has changed, so the chat may have to begin or end. */
  onApplied: () => void;
  timers: Timers;
  now: () => number;
  log: Logger;
};

export function createBetaAccess(deps: BetaAccessDeps) {
  const { api, state, signedIn, isApiAllowed, folderOf, timers, now, log } = deps;
  const pollTimer = createTimerSlot(timers);
  /** Whose status the state holds. */
  let statusOf: string | null = null;
  let appliedAt = Number.NEGATIVE_INFINITY;
  /** Counts what was applied: an answer that was asked for before something newer is old. */
  let applied = 0;
  let blockedUntil = Number.NEGATIVE_INFINITY;
  let flight: { accountId: string; answer: Promise<HvChatResult<HvChatBeta>> } | null = null;
  let hadAccess = false;
  let mustReadAgain = false;
  let dataVersion = 0;
  let primaryDeniedUntil = Number.NEGATIVE_INFINITY;

  const hasMarker = (accountId: string) => hasBetaMarker(folderOf(accountId));
  const known = (accountId: string | null) => (accountId !== null && statusOf === accountId ? state.read().beta : null);

  function apply(accountId: string, status: HvChatBeta, accountsMax: number | null = null) {
    const wasRevoked = state.read().betaRevoked;
    const isRevoked = !status.access && (status.revoked || hadAccess || wasRevoked);
    statusOf = accountId;
    appliedAt = now();
    applied += 1;
    flight = null;
    if (status.access) hadAccess = true;
    setBetaMarker(folderOf(accountId), status.access, log);
    if (isRevoked && !wasRevoked) log.warn('akses beta HV Chat dicabut; engine dihentikan, data lokal tetap');
    state.patch({ beta: status, betaRevoked: isRevoked });
    syncPoll();
    deps.onApplied();
    attempt(
      () => deps.onBeta?.({ access: status.access, accountsMax }),
      (error) => log.warn('status beta HV Chat gagal diteruskan', { err: errName(error) }),
    );
  }

  async function take(accountId: string, asked: Promise<Answer>): Promise<HvChatResult<HvChatBeta>> {
    const appliedBefore = applied;
    const answer = await asked;
    if (signedIn() !== accountId) return UNAVAILABLE;
    const newer = applied === appliedBefore ? null : known(accountId);
    if (newer) return { ok: true, value: newer };
    if (!answer.ok) {
      if (answer.error === 'rate_limited') blockedUntil = now() + (answer.retryAfterMs ?? BETA_WAITLIST_POLL_MS);
      log.info('status beta HV Chat belum terbaca', { error: answer.error });
      return answer;
    }
    const { status, accountsMax } = answer.value;
    apply(accountId, status, accountsMax);
    return { ok: true, value: status };
  }

  /** `isForced`: also when the status is still young. */
  async function refresh(isForced: boolean): Promise<HvChatResult<HvChatBeta>> {
    const accountId = signedIn();
    if (accountId === null || !isApiAllowed()) return UNAVAILABLE;
    const status = known(accountId);
    if (!isForced && status && isWithin(appliedAt, BETA_CACHE_MS, now())) return { ok: true, value: status };
    if (flight?.accountId === accountId) return flight.answer;
    if (now() < blockedUntil) {
      const retryAfterMs = Math.ceil(blockedUntil - now());
      return status ? { ok: true, value: status } : { ok: false, error: 'rate_limited', retryAfterMs };
    }
    const own = { accountId, answer: take(accountId, api.readBetaState()) };
    flight = own;
    return own.answer.finally(() => {
      if (flight === own) flight = null;
    });
  }
  const read = () => void refresh(true).catch(() => {});

  /** Somebody who waits for a place gets in without doing anything. */
  function syncPoll() {
    const { phase, beta, betaRevoked } = state.read();
    const accountId = signedIn();
    const isWaiting = phase === 'no_access' && known(accountId) !== null && beta?.waitlisted === true && !betaRevoked;
    if (!deps.isStarted() || !isWaiting) {
      pollTimer.cancel();
      return;
    }
    if (pollTimer.isSet()) return;
    const isFocused = attempt(deps.windowFocused, () => false);
    pollTimer.set(Math.max(isFocused ? BETA_WAITLIST_POLL_MS : BETA_CACHE_MS, blockedUntil - now()), async () => {
      if (!deps.isStarted() || signedIn() !== accountId) return;
      await attemptAsync(
        () => refresh(true),
        () => {},
      );
      syncPoll();
    });
  }

  return Object.freeze({
    /** Before the first answer, the last known access counts. */
    betaAllows: (accountId: string) => known(accountId)?.access ?? hasMarker(accountId),
    isGranted: (accountId: string) => known(accountId)?.access === true,
    isKnown: (accountId: string) => known(accountId) !== null,
    refresh,
    syncPoll,
    stopPoll: pollTimer.cancel,

    async join(): Promise<HvChatResult<HvChatBeta>> {
      const accountId = signedIn();
      if (accountId === null || !isApiAllowed()) return UNAVAILABLE;
      const answer = await api.joinBetaState();
      if (signedIn() !== accountId) return UNAVAILABLE;
      if (answer.ok) {
        apply(accountId, answer.value.status, answer.value.accountsMax);
        return { ok: true, value: answer.value.status };
      }
      if (answer.error === 'beta_revoked') {
        apply(accountId, { ...(known(accountId) ?? BETA_NONE), access: false, source: null, revoked: true });
      }
      if (answer.error === 'beta_revoked' || answer.error === 'quota_closed') read();
      return answer;
    },

    /** The server has refused something else for want of access. An added account may suffer for the primary one. */
    betaDenied(accountId: string | null, isThroughPrimary: boolean) {
      if (accountId === null || accountId !== signedIn()) return;
      if (deps.onPrimaryDenied && (isThroughPrimary || now() < primaryDeniedUntil)) {
        if (isThroughPrimary) primaryDeniedUntil = now() + PRIMARY_DENIED_WINDOW_MS;
        log.info('token chat akun tambahan ditolak karena akun utama; slot dijeda');
        attempt(deps.onPrimaryDenied, (error) =>
          log.warn('penolakan akun utama gagal diteruskan', { err: errName(error) }),
        );
        return;
      }
      const status = known(accountId);
      if (status && !status.access) return;
      apply(accountId, { ...(status ?? BETA_NONE), access: false, source: null });
      read();
    },

    /** Answers true when another account has signed in, or none is any more. */
    follow(accountId: string | null): boolean {
      const before = dataVersion;
      dataVersion = deps.dataVersion();
      if (accountId === statusOf) {
        // An invitation, too, is a change of the account: nobody else tells of it.
        const isNews = before > 0 && dataVersion > before;
        if (accountId !== null && (mustReadAgain || isNews)) read();
        if (accountId !== null) mustReadAgain = false;
        return false;
      }
      statusOf = accountId;
      appliedAt = Number.NEGATIVE_INFINITY;
      blockedUntil = Number.NEGATIVE_INFINITY;
      hadAccess = accountId !== null && hasMarker(accountId);
      mustReadAgain = false;
      const { beta, betaRevoked } = state.read();
      if (beta !== null || betaRevoked) state.patch({ beta: null, betaRevoked: false });
      if (accountId !== null) read();
      return true;
    },

    noteQuotaOpen(isOpen: boolean) {
      const status = known(signedIn());
      if (status && status.quota_open !== isOpen) state.patch({ beta: { ...status, quota_open: isOpen } });
    },

    async noteAccess(hasAccess: boolean) {
      if (!deps.isStarted()) return;
      const accountId = signedIn();
      if (accountId === null) {
        const status = known(statusOf);
        if (status && status.access !== hasAccess && deps.isSuspended()) mustReadAgain = true;
        return;
      }
      await flight?.answer.catch(() => {});
      if (!deps.isStarted() || signedIn() !== accountId || statusOf !== accountId) return;
      if (known(accountId)?.access !== hasAccess) read();
    },
  });
}
