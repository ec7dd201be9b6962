// Keeps automation from taking a page out of the hands of the person who is using it.
import type { AbortSignalLike } from '../../../../host/api';
import type { Timers } from '../../../base/timing/timers';

/** So long a pause is wanted at first; the longer the command has waited, the shorter one will do. */
const PAUSE_MS = 3_000;
/** Between two words nobody is interrupted. */
const SHORTEST_PAUSE_MS = 600;
const PAUSE_SHRINKS_OVER_MS = 15_000;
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
  const longestWaitMs = deadline - RESERVE_FOR_COMMAND_MS - startedAt;
  const waitedShare = (now - startedAt) / Math.min(PAUSE_SHRINKS_OVER_MS, longestWaitMs);
  const pauseMs = Math.max(SHORTEST_PAUSE_MS, PAUSE_MS - waitedShare * (PAUSE_MS - SHORTEST_PAUSE_MS));
  const isLocalBusy = facts.isShown && facts.isWindowFocused && lastGestureAt !== null && now - lastGestureAt < pauseMs;
  const remotePauseMs = lastRemoteInputAt === null ? Number.POSITIVE_INFINITY : now - lastRemoteInputAt;
  const isRemoteBusy = remotePauseMs >= 0 && remotePauseMs < pauseMs;
  if (!(isLocalBusy || isRemoteBusy) || now - startedAt >= longestWaitMs) return { action: 'take' };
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
