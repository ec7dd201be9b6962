// The waits of page automation: each ends at its time limit, or when the command is cancelled.
import { systemTimers } from '../../base/timing/timers';
import type { AutomationTextKey } from './error-texts';
import { AutomationError, abortReason, hasCode, isAbortLike, isAutomationError, throwIfAborted } from './errors';

export const DEFAULT_EVAL_TIMEOUT_MS = 10_000;

/** The work itself goes on; only its waiter leaves. */
export function withTimeout<T>(work: Promise<T>, ms: number, signal: AbortSignal | undefined, onTimeout: () => Error) {
  return race(work, ms, signal, () => {
    throw onTimeout();
  });
}

export const sleep = (ms: number, signal?: AbortSignal) => race<void>(new Promise(() => {}), ms, signal, () => {});

async function race<T>(work: Promise<T>, ms: number, signal: AbortSignal | undefined, late: () => T): Promise<T> {
  work.catch(() => {}); // it may fail when nobody waits any more
  throwIfAborted(signal);
  let cancelTimer = () => {};
  let onAbort = () => {};
  const ended = new Promise<void>((resolve, reject) => {
    cancelTimer = systemTimers.after(ms, resolve);
    onAbort = () => signal && reject(abortReason(signal));
    signal?.addEventListener('abort', onAbort);
  });
  try {
    return await Promise.race([work, ended.then(late)]);
  } finally {
    cancelTimer();
    signal?.removeEventListener('abort', onAbort);
  }
}

export type PollOptions<T> = {
  timeoutMs: number;
  intervalMs?: number;
  signal?: AbortSignal;
  until?: (value: T) => boolean;
  timeoutText?: AutomationTextKey;
};

/** A probe that fails means "not yet": the page may just be loading. An `AutomationError` ends the wait. */
export async function pollUntil<T>(probe: () => T | Promise<T>, options: PollOptions<T>): Promise<T> {
  const { timeoutMs, intervalMs, signal, until = Boolean, timeoutText } = options;
  const endMs = performance.now() + Math.max(0, timeoutMs);
  for (;;) {
    throwIfAborted(signal);
    try {
      const value = await probe();
      if (until(value)) return value;
    } catch (error) {
      if (isAbortLike(error) || isAutomationError(error)) throw error;
    }
    throwIfAborted(signal);
    const leftMs = endMs - performance.now();
    if (leftMs <= 0) throw new AutomationError('timeout', timeoutText ?? 'pageSilent');
    await sleep(Math.min(Math.max(10, intervalMs || 250), leftMs), signal);
  }
}

/** Null when the wait ran out. A command whose own time is up still fails, though its code is "timeout" too. */
export async function unlessTimedOut<T>(wait: Promise<T>, signal?: AbortSignal): Promise<T | null> {
  try {
    return await wait;
  } catch (error) {
    throwIfAborted(signal);
    if (hasCode(error, 'timeout')) return null;
    throw error;
  }
}

/** The limit of each evaluation inside a longer wait. */
export const perEvalTimeout = (totalMs: number, baseMs = DEFAULT_EVAL_TIMEOUT_MS) =>
  Math.max(1_000, Math.min(baseMs, totalMs));

type Timed = { deadline: number; now: () => number };

export const remaining = ({ deadline, now }: Timed) => deadline - now();

/** The time for one step: its own maximum, or what the command has left. */
export function stepTimeout(context: Timed, maxMs: number): number {
  const leftMs = remaining(context);
  if (leftMs <= 0) throw new AutomationError('timeout', 'commandTimeUp');
  return Math.max(1, Math.min(maxMs, leftMs));
}
