// Decides when the update feed is asked: about hourly, sooner when the person comes back or the hub announces a release,
// and never twice at once.
import { attempt } from '../../../../shared/base/attempt';
import { withJitter } from '../../../../shared/online/hub-contract';
import { UPDATE_ANNOUNCE_LIMITS } from '../../../../shared/online/hub-frames';
import { isWithin } from '../../../base/limits/rate-gate';
import { stepAt } from '../../../base/timing/retry-steps';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';

const AUTOMATIC_REASONS = ['start', 'interval', 'retry', 'focus', 'wake'] as const;
export type CheckReason = (typeof AUTOMATIC_REASONS)[number] | 'announce' | 'manual' | 'app.update';
export type CheckOutcome = 'ok' | 'failed' | 'skipped';
export type SkipCause = 'auto_off' | 'in_flight' | 'min_gap' | 'already_pending' | 'before_first' | 'daily_budget';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;
const firstDelayMs = 30_000;
const intervalMs = 60 * MINUTE_MS;
const jitterRatio = 0.15;
const retryMs = [5, 15, 30, 60].map((minutes) => minutes * MINUTE_MS);
const retryJitterRatio = 0.2;
/** Since the last check began. */
const MIN_GAP_MS = { focus: 30 * MINUTE_MS, wake: 10 * MINUTE_MS, announce: UPDATE_ANNOUNCE_LIMITS.minGapMs };
const opportunisticDailyMax = 14;

export type CheckSchedulerDeps = {
  /** The time of day: a computer that slept has not asked for long, which timers do not see. */
  now: () => number;
  timers: Timers;
  random: () => number;
  check: (reason: CheckReason) => Promise<CheckOutcome>;
  isAutomatic: () => boolean;
  /** The most that an announced check may wait; shorter in tests. */
  announceMaxJitterMs?: number | undefined;
  onSkipped: (reason: CheckReason, cause: SkipCause) => void;
};

export function createCheckScheduler(deps: CheckSchedulerDeps) {
  const { now, timers, random, check, isAutomatic, onSkipped } = deps;
  const { announceMaxJitterMs = UPDATE_ANNOUNCE_LIMITS.jitterMaxS * 1_000 } = deps;
  const next = createTimerSlot(timers);
  const announced = createTimerSlot(timers);
  let isStarted = false;
  let lastAttemptMs: number | null = null;
  let failures = 0;
  let running: Promise<CheckOutcome> | null = null;
  let returns: readonly number[] = []; // when a check began because the person came back

  function sinceLast(): number {
    const passedMs = now() - (lastAttemptMs ?? Number.NEGATIVE_INFINITY);
    return passedMs < 0 ? Number.POSITIVE_INFINITY : passedMs; // the clock was set back
  }
  function skip(reason: CheckReason, cause: SkipCause): false {
    attempt(
      () => onSkipped(reason, cause),
      () => {},
    );
    return false;
  }
  const plan = (reason: CheckReason, delayMs: number) => next.set(delayMs, () => fire(reason));

  function planInterval() {
    if (!isAutomatic()) return next.cancel();
    const passedMs = lastAttemptMs === null ? 0 : sinceLast();
    plan('interval', Math.max(0, withJitter(intervalMs, jitterRatio, random) - passedMs));
  }

  function planAfter(outcome: CheckOutcome, wasAutomatic: boolean) {
    if (!isStarted) return;
    if (outcome === 'ok') failures = 0;
    if (outcome !== 'failed' || !wasAutomatic || !isAutomatic()) return planInterval();
    plan('retry', withJitter(stepAt(retryMs, failures++), retryJitterRatio, random));
  }

  async function fire(reason: CheckReason): Promise<CheckOutcome> {
    const wasAutomatic = AUTOMATIC_REASONS.some((one) => one === reason);
    if (wasAutomatic && !isStarted) return 'skipped';
    if (wasAutomatic && !isAutomatic()) {
      next.cancel();
      skip(reason, 'auto_off');
      return 'skipped';
    }
    if (running) {
      skip(reason, 'in_flight');
      return running;
    }
    lastAttemptMs = now();
    if (reason === 'focus' || reason === 'wake') returns = [...returns, lastAttemptMs];
    next.cancel();
    running = check(reason).catch(() => 'failed' as const);
    const outcome = await running;
    running = null;
    planAfter(outcome, wasAutomatic);
    return outcome;
  }

  return Object.freeze({
    start() {
      if (isStarted) return;
      isStarted = true;
      if (isAutomatic()) plan('start', firstDelayMs);
    },
    stop() {
      isStarted = false;
      next.cancel();
      announced.cancel();
    },
    /** Joins a check that is under way. */
    runNow: fire,
    /** The person came back. Answers whether a check has begun. */
    noteReturn(reason: 'focus' | 'wake'): boolean {
      if (!isStarted) return false;
      if (running) return skip(reason, 'in_flight');
      if (!isAutomatic()) return skip(reason, 'auto_off');
      if (lastAttemptMs === null) return skip(reason, 'before_first');
      if (sinceLast() < MIN_GAP_MS[reason]) return skip(reason, 'min_gap');
      returns = returns.filter((at) => isWithin(at, DAY_MS, now()));
      if (returns.length >= opportunisticDailyMax) return skip(reason, 'daily_budget');
      void fire(reason);
      return true;
    },
    /** All computers hear of a release at once, so each waits a random part of that time. */
    noteAnnouncement(spreadMs: number): boolean {
      const isTooSoon = () => sinceLast() < MIN_GAP_MS.announce;
      if (!isStarted) return false;
      if (running) return skip('announce', 'in_flight');
      if (isTooSoon()) return skip('announce', 'min_gap');
      if (announced.isSet()) return skip('announce', 'already_pending');
      announced.set(Math.round(random() * Math.min(spreadMs, announceMaxJitterMs)), () =>
        isTooSoon() ? skip('announce', 'min_gap') : void fire('announce'),
      );
      return true;
    },
    /** Automatic checks were switched on or off. */
    reschedule() {
      if (!isStarted) return;
      if (!isAutomatic()) next.cancel();
      else if (!next.isSet() && !running) {
        if (lastAttemptMs === null) plan('start', firstDelayMs);
        else planInterval();
      }
    },
  });
}
