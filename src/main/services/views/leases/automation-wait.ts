// Keeps automation from taking a page out of the hands of the person who is using it.
import type { AbortSignalLike } from '../../../../host/api';
import type { Timers } from '../../../base/timing/timers';

const IDLE_BEFORE_LOCK_MS = 3_000;
const MAX_WAIT_FOR_IDLE_MS = 15_000;
/** Left for the command itself. */
const RESERVE_FOR_COMMAND_MS = 10_000;
const IDLE_POLL_MS = 250;

export type AutomationWaitFacts = {
  now: number;
  startedAt: number;
  /** When the command must be done. */
  deadline: number;
  isShown: boolean;
  isWindowFocused: boolean;
  lastGestureAt: number | null;
  /** Null while nobody controls the service from elsewhere. */
  lastRemoteInputAt: number | null;
};
export type AutomationWait = { action: 'take' } | { action: 'wait'; pollMs: number };

export function decideAutomationWait(facts: AutomationWaitFacts): AutomationWait {
  const { now, startedAt, deadline, lastGestureAt, lastRemoteInputAt } = facts;
  const isLocalBusy =
    facts.isShown && facts.isWindowFocused && lastGestureAt !== null && now - lastGestureAt < IDLE_BEFORE_LOCK_MS;
  const remotePauseMs = lastRemoteInputAt === null ? Number.POSITIVE_INFINITY : now - lastRemoteInputAt;
  const isRemoteBusy = remotePauseMs >= 0 && remotePauseMs < IDLE_BEFORE_LOCK_MS;
  const maxWaitMs = Math.min(MAX_WAIT_FOR_IDLE_MS, deadline - RESERVE_FOR_COMMAND_MS - startedAt);
  if (!(isLocalBusy || isRemoteBusy) || now - startedAt >= maxWaitMs) return { action: 'take' };
  return { action: 'wait', pollMs: IDLE_POLL_MS };
}

/** Over when the time has passed or the signal aborts; never fails. */
export function pollPause(timers: Pick<Timers, 'after'>, ms: number, signal?: AbortSignalLike): Promise<void> {
  if (signal?.aborted) return Promise.resolve();
  return new Promise((resolve) => {
    const end = () => {
      cancel();
      signal?.removeEventListener('abort', end);
      resolve();
    };
    const cancel = timers.after(ms, end);
    signal?.addEventListener('abort', end);
  });
}
