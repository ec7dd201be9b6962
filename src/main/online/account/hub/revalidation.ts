// The hub has revoked this device. Only the account API can say whether the login has ended too; if not, we pair again.
import { ACCOUNT_DELETED_REASON } from '../../../../shared/online/account-contract';
import { jitter, stepAt } from '../../../base/timing/retry-steps';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { AccountContext } from '../account-context';
import { DEFAULT_ACCOUNT_TIMING as TIMING } from '../account-timing';
import type { SessionKeeper } from '../session/session-keeper';
import type { Tokens } from '../session/tokens';

/**
 * Each revocation leads to one strict refresh of the tokens, at once or after a gap. Its outcome
 * goes to onValid or onPostponed, and to neither if the login has changed meanwhile.
 */
export type RevalidationDeps = {
  sessions: SessionKeeper;
  tokens: Pick<Tokens, 'refreshStrictly'>;
  onValid: () => void;
  onPostponed: () => void;
};

const NEVER = Number.NEGATIVE_INFINITY;

export function createRevalidation({ timers, now, random, log }: AccountContext, deps: RevalidationDeps) {
  const { sessions, tokens, onValid, onPostponed } = deps;
  const timer = createTimerSlot(timers);
  let isRunning = false;
  /** A hub that revokes again and again must not make us rotate and pair in a loop. */
  let streak = 0;
  let lastValidAt = NEVER;
  let deletionHintAt = NEVER;

  async function validate() {
    const login = sessions.get();
    if (!login) return;
    isRunning = true;
    // A rejection is logged and becomes undefined, so it is treated like a missing token:
    // postponed, with streak and lastValidAt left as they were.
    const token = await tokens.refreshStrictly().catch((err) => void log.warn('validasi login gagal', { err }));
    // Cleared before the callbacks, so that they no longer find isBusy true because of this run.
    isRunning = false;
    if (!sessions.isStill(login)) return;
    if (!token) {
      log.info('validasi login ditunda');
      return onPostponed();
    }
    lastValidAt = now();
    deletionHintAt = NEVER;
    log.info('login masih berlaku', { streak: ++streak });
    onValid();
  }

  return Object.freeze({
    /** Also while it waits for its turn. */
    isBusy: () => isRunning || timer.isSet(),
    // Without a hint the difference is infinite, so the answer is false.
    wasDeletionHinted: () => now() - deletionHintAt <= TIMING.deletionHintMs,
    noteRevoked({ reason }: { reason: string | null }) {
      if (!sessions.get()) return;
      // Noted before the busy check, so a hint that arrives during a validation still counts,
      // until that validation succeeds and clears it.
      if (reason === ACCOUNT_DELETED_REASON) deletionHintAt = now();
      log.warn('hub mencabut perangkat ini', { reason });
      if (isRunning || timer.isSet()) return;
      const sinceMs = now() - lastValidAt;
      if (sinceMs >= TIMING.revalidateStableMs) streak = 0;
      // The first revocation after a stable time is checked at once. With a streak of 1 the first
      // gap applies, with 2 the second.
      const gapMs = streak === 0 ? 0 : jitter(stepAt(TIMING.revalidateGapMs, streak - 1), random);
      // Time already passed since the last success is taken off: a gap of 60000 ms after 20000 ms
      // leaves 40000. If the clock was set back and sinceMs is -5000, the wait stays at 60000
      // instead of growing to 65000.
      const waitMs = Math.min(gapMs, gapMs - sinceMs);
      if (waitMs > 0) timer.set(waitMs, validate);
      else void validate();
    },
    reset() {
      timer.cancel();
      streak = 0;
      lastValidAt = NEVER;
      deletionHintAt = NEVER;
    },
  });
}
