// Keeps the copy of the account's data current: on a schedule, on hints, and again after failures. One fetch at a time.
import { jitter, stepAt } from '../../../base/timing/retry-steps';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { AccountContext } from '../account-context';
import { DEFAULT_ACCOUNT_TIMING as TIMING } from '../account-timing';
import type { SessionKeeper } from '../session/session-keeper';
import { type AccountSession, applyMe, isSameLogin } from '../session/session-record';
import { describeFailure, type Tokens } from '../session/tokens';

export type AccountDataDeps = {
  sessions: SessionKeeper;
  tokens: Pick<Tokens, 'withAuth'>;
  /** The profile was replaced by the server's. */
  onApplied: () => void;
  /** With the configuration's version markers, unchecked. */
  onFetched: (configVersions: unknown) => void;
};

/**
 * Ten minutes, the longest time over which softMe spreads its fetches.
 */
const MAX_SPREAD_MS = 600_000;
/** These know of something that an answer under way may not show yet. */
const ASK_AGAIN = ['account_changed', 'manual'];

export function createAccountData(
  context: AccountContext,
  { sessions, tokens, onApplied, onFetched }: AccountDataDeps,
) {
  const { api, timers, now, random, log, publish, isStopped } = context;
  const slots = { retry: createTimerSlot(timers), changed: createTimerSlot(timers), soft: createTimerSlot(timers) };
  let endSchedule = () => {};
  // The fetch under way. Its identity matters: after a reset, a late run recognises by it that it
  // is no longer the current one.
  let running: { done: Promise<void>; isWantedAgain: boolean } | null = null;
  // Minus infinity lets the first check of a gap pass. Neither of these two times is cleared by a
  // reset.
  let lastFetchAt = Number.NEGATIVE_INFINITY;
  let lastManualAt = Number.NEGATIVE_INFINITY;
  let failures = 0;
  let isFetchedThisRun = false;

  // A call during a fetch waits for that fetch instead of starting a second. Only the reasons in
  // ASK_AGAIN cause one more afterwards, and the caller does not wait for that one.
  async function fetchMe(reason: string): Promise<void> {
    const session = sessions.get();
    if (!session || isStopped()) return;
    if (running) {
      running.isWantedAgain ||= ASK_AGAIN.includes(reason);
      return running.done;
    }
    // Noted at the start, so a failed fetch counts towards the gaps as well.
    lastFetchAt = now();
    // The catch keeps `done` from rejecting; otherwise `running` would stay set and block later
    // fetches.
    const done = fetchOnce(session, reason).catch((err) => log.error('data akun gagal diterapkan', { err }));
    const run = { done, isWantedAgain: false };
    running = run;
    await done;
    // A reset came in between, perhaps with a newer run since, which must not be cleared here.
    if (running !== run) return;
    running = null;
    if (run.isWantedAgain) void fetchMe('again');
  }

  async function fetchOnce(login: AccountSession, reason: string) {
    const result = await tokens.withAuth(api.me);
    // Read again after the wait, because the session may have changed meanwhile. An answer for a
    // login that is gone is dropped without a retry.
    const session = sessions.get();
    if (!session || !sessions.isStill(login) || isStopped()) return;
    if (!result.ok) {
      log.info('data akun belum terbaca', { reason, ...describeFailure(result) });
      // Only a 429 may lengthen the wait by its Retry-After.
      scheduleRetry(result.kind === 'http' && result.status === 429 ? result.retryAfterMs : null);
      return publish();
    }
    const me = result.data;
    failures = 0;
    slots.retry.cancel();
    isFetchedThisRun = true;
    if (isSameLogin(session, { accountId: me.account.id, desktopClientId: me.desktop_client.id })) {
      sessions.setProfile(applyMe(session.profile, me, now()));
      onApplied();
    } else log.error('data akun milik login lain; diabaikan');
    publish();
    onFetched(me.config_versions);
  }

  // Counts a failure with each call, also one from outside. Before jitter the waits are 30 s, then
  // 1, 2 and 5 minutes, and 15 minutes from the fifth on; a longer wait asked for by the server
  // wins.
  function scheduleRetry(retryAfterMs: number | null = null) {
    const stepMs = jitter(stepAt(TIMING.meRetryMs, failures++), random);
    slots.retry.set(Math.max(stepMs, retryAfterMs ?? 0), () => fetchMe('retry'));
  }

  /** Forgets the login: an answer that is still under way keeps the next one from nothing. */
  function reset() {
    for (const slot of Object.values(slots)) slot.cancel();
    endSchedule();
    // Lets the next login fetch at once instead of joining the old run.
    running = null;
    failures = 0;
    isFetchedThisRun = false;
  }

  return Object.freeze({
    fetchMe,
    scheduleRetry,
    reset,
    isFetchedThisRun: () => isFetchedThisRun,
    hasFailed: () => failures > 0,
    // Ends the previous schedule first, so repeated calls leave one. The first fetch comes after a
    // full interval, not now.
    startSchedule() {
      endSchedule();
      endSchedule = timers.every(TIMING.meIntervalMs, () => void fetchMe('interval'));
    },
    /** Many hints of the hub become one fetch. */
    noteAccountChanged() {
      // The first hint sets a time 2 to 5 s ahead; later ones until then are dropped, not
      // postponing it.
      if (!sessions.get() || slots.changed.isSet()) return;
      const delayMs = TIMING.accountChangedDelayMs + Math.round(random() * TIMING.accountChangedJitterMs);
      slots.changed.set(delayMs, () => fetchMe('account_changed'));
    },
    /** For occasions that many computers have at once. */
    softMe(reason: string, maxDelayMs: number, minGapMs = 0) {
      // The earliest request stands, even if a later one allows less delay.
      if (!sessions.get() || slots.soft.isSet()) return;
      // A negative or non-finite delay counts as zero.
      const spreadMs = Number.isFinite(maxDelayMs) ? Math.min(Math.max(maxDelayMs, 0), MAX_SPREAD_MS) : 0;
      // With a gap of 60 s and a fetch 20 s ago, 40 s are left. The outer minimum keeps the wait
      // within the gap if the clock was set back.
      const gapLeftMs = Math.min(minGapMs, lastFetchAt + minGapMs - now());
      slots.soft.set(Math.max(Math.round(random() * spreadMs), gapLeftMs), () => fetchMe(reason));
    },
    // The gap is 15 s while suspended, one minute for a member of a team, otherwise five.
    noteFocus(isSuspended: boolean) {
      const usualMs = sessions.get()?.profile.teams?.length ? TIMING.teamFocusMinIntervalMs : TIMING.focusMinIntervalMs;
      if (now() - lastFetchAt >= (isSuspended ? TIMING.suspendedFocusMinMs : usualMs)) void fetchMe('focus');
    },
    /** False: it was asked for a moment ago. */
    async fetchManually() {
      // Uses the monotonic clock, so setting the computer's time cannot block the request.
      if (timers.monotonicMs() - lastManualAt < TIMING.manualMinIntervalMs) return false;
      lastManualAt = timers.monotonicMs();
      await fetchMe('manual');
      return true;
    },
  });
}
