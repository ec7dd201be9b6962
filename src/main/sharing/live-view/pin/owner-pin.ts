// Every use of the owner's PIN. They take turns, so that guesses sent side by side are all counted against the lock.
import { liveViewPinProblem } from '../../../../shared/sharing/live-view-pin-rule';
import type { LiveViewRefusalReason, LiveViewResult } from '../../../../shared/sharing/live-view-status';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { OwnerPinProof } from '../member-port';
import {
  type PinFailureOutcome,
  pinAttemptsLeft,
  pinLockedUntil,
  recordPinFailure,
  recordPinSuccess,
} from './pin-failures';
import type { LiveViewPinStore } from './pin-store';

/**
 * Lets the timer fire just past the end of the lock, when lockedUntil already answers null.
 */
const AFTER_LOCK_MS = 50;

/** "unchecked": a lock was already running. */
export type PinVerdict = { kind: 'right' } | { kind: 'unchecked'; until: number; delayMs: 0 } | PinFailureOutcome;

export type OwnerPinDeps = {
  store: LiveViewPinStore;
  requireLockSecret: (secret: string | undefined) => Promise<LiveViewResult>;
  /** Too many wrong PINs were typed at this computer. */
  onAbuse: () => void;
  onChange: () => void;
  now: () => number;
  timers: Timers;
  log: Logger;
};
export type OwnerPin = ReturnType<typeof createOwnerPin>;

export const refusal = (reason: LiveViewRefusalReason): LiveViewResult => ({ ok: false, reason });
const retryAt = (until: number) => ({ retryAt: new Date(until).toISOString() });

/**
 * The public methods that count or change a PIN queue in withPinLock; the inner functions expect
 * to be in that queue already.
 */
export function createOwnerPin({ store, requireLockSecret, onAbuse, onChange, now, timers, log }: OwnerPinDeps) {
  const lockTimer = createTimerSlot(timers);
  let chain: Promise<unknown> = Promise.resolve();
  const lockedUntil = () => pinLockedUntil(store.counters(), now());
  const isAbused = () => store.counters().disabledReason !== null;
  const isReadable = () => store.problem() !== 'unreadable';

  // Work inside must not call withPinLock and wait for it: it would wait for its own end. That is
  // why check and replace are plain functions.
  function withPinLock<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = chain.then(work);
    // The caller still gets the error through result, but the chain swallows it. Otherwise one
    // failure would reject all later uses.
    chain = result.catch(() => {});
    return result;
  }

  /** Tells of the counters now, and again when the lock is over. */
  function announce() {
    // If the lock still runs when the timer fires, this sets it once more.
    const until = lockedUntil();
    if (until === null) lockTimer.cancel();
    else lockTimer.set(until - now() + AFTER_LOCK_MS, announce);
    onChange();
  }

  async function check(pin: string): Promise<PinVerdict> {
    const until = lockedUntil();
    // While locked, even the right PIN is not compared, and a wrong one adds no failure.
    if (until !== null) return { kind: 'unchecked', until, delayMs: 0 };
    if (await store.verify(pin)) {
      store.saveCounters(recordPinSuccess(store.counters()));
      return { kind: 'right' };
    }
    // The first wrong PIN costs a delay of 1 second, the third in a row 4, and from the fourth on
    // it stays at 8. The counters are saved before announcing, because announce reads them from
    // the store.
    const { next, outcome } = recordPinFailure(store.counters(), now());
    store.saveCounters(next);
    announce();
    return outcome;
  }

  // For PINs typed at this computer. The check offered to others leaves the handling of abuse to
  // its caller.
  async function checkLocally(pin: string) {
    const verdict = await check(pin);
    if (verdict.kind === 'disabled') onAbuse();
    return verdict;
  }

  async function replace(pin: string, what: string): Promise<LiveViewResult> {
    await store.setPin(pin);
    log.info(what);
    announce();
    return { ok: true };
  }

  async function replaceWithoutOld(pin: string, lockSecret: string | undefined): Promise<LiveViewResult> {
    // Looked at before the lock's secret, so a weak PIN does not use up an unlock attempt.
    if (liveViewPinProblem(pin)) return refusal('pin_weak');
    // The very first PIN needs no secret. After abuse one is asked for, even if no PIN is set.
    if (!store.pinSet() && !isAbused()) return replace(pin, 'PIN Tampilan Langsung dibuat');
    const proof = await requireLockSecret(lockSecret);
    return proof.ok ? replace(pin, 'PIN Tampilan Langsung diatur ulang di PC') : proof;
  }

  return Object.freeze({
    isSet: store.pinSet,
    isAbused,
    isReadable,
    lockedUntil,
    attemptsLeft: () => pinAttemptsLeft(store.counters(), now()),
    /** A wrong PIN is on disk when this answers; the caller waits its delay. */
    check: (pin: string) => withPinLock(() => check(pin)),
    matches: store.verify,

    /** Before live view goes on: the first time, and after abuse, it takes a new PIN. */
    ensure: ({ pin, lockSecret }: { pin?: string; lockSecret?: string }) =>
      withPinLock(async (): Promise<LiveViewResult> => {
        // A usable PIN is enough here: one passed along is neither compared nor stored.
        if (store.pinSet() && !isAbused()) return { ok: true };
        return pin === undefined ? refusal('pin_required') : replaceWithoutOld(pin, lockSecret);
      }),

    reset: (next: string, lockSecret?: string) =>
      withPinLock(async () => (store.pinSet() ? replaceWithoutOld(next, lockSecret) : refusal('pin_required'))),

    change: (current: string, next: string) =>
      withPinLock(async (): Promise<LiveViewResult> => {
        if (!store.pinSet()) return refusal('pin_required');
        // A weak new PIN is refused before the current one is checked, so it costs no attempt.
        // During a lock this is skipped, and the answer is 'pin_locked'.
        if (lockedUntil() === null && liveViewPinProblem(next)) return refusal('pin_weak');
        const verdict = await checkLocally(current);
        if (verdict.kind === 'right') return replace(next, 'PIN Tampilan Langsung diganti');
        // The other verdicts, 'locked', 'disabled' and 'unchecked', all carry the time at which
        // the lock ends.
        return verdict.kind === 'retry'
          ? refusal('pin_wrong')
          : { ok: false, reason: 'pin_locked', ...retryAt(verdict.until) };
      }),

    prove: (pin: string) =>
      withPinLock(async (): Promise<OwnerPinProof> => {
        if (!isReadable()) return { ok: false, reason: 'unavailable' };
        if (!store.pinSet()) return { ok: false, reason: 'owner_pin_required' };
        const verdict = await checkLocally(pin);
        if (verdict.kind === 'right') return { ok: true };
        // The wait happens inside the queue, so guesses sent together are slowed one after
        // another. An unchecked PIN has no delay and is answered at once.
        if (verdict.delayMs > 0) await new Promise<void>((resolve) => timers.after(verdict.delayMs, resolve));
        return verdict.kind === 'retry'
          ? { ok: false, reason: 'owner_pin_wrong' }
          : { ok: false, reason: 'owner_pin_locked', ...retryAt(verdict.until) };
      }),

    start: announce,
    stop() {
      lockTimer.cancel();
      store.flush();
    },
  });
}
