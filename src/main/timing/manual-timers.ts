// Timers for tests: time passes only when the test says so.
import type { Timers } from './timers';

type Task = { at: number; order: number; run: () => void; periodMs: number | null };

export type ManualTimers = Timers & {
  /** Lets time pass and runs all that falls due, in order. */
  advance(ms: number): void;
  /** Like `advance`, and lets pending promises settle after each task. */
  advanceAsync(ms: number): Promise<void>;
  pending(): number;
};

export function createManualTimers(startMs = 0): ManualTimers {
  const tasks = new Set<Task>();
  let nowMs = startMs;
  let order = 0;

  function add(delayMs: number, run: () => void, periodMs: number | null) {
    const task: Task = { at: nowMs + Math.max(0, delayMs), order: ++order, run, periodMs };
    tasks.add(task);
    return () => {
      tasks.delete(task);
    };
  }

  function runNext(endMs: number): boolean {
    const next = [...tasks].filter((task) => task.at <= endMs).sort((a, b) => a.at - b.at || a.order - b.order)[0];
    if (!next) return false;
    nowMs = Math.max(nowMs, next.at);
    if (next.periodMs === null) tasks.delete(next);
    else next.at += Math.max(1, next.periodMs);
    next.run();
    return true;
  }

  return {
    now: () => nowMs,
    after: (delayMs, run) => add(delayMs, run, null),
    every: (periodMs, run) => add(periodMs, run, periodMs),
    advance(ms) {
      const endMs = nowMs + ms;
      while (runNext(endMs));
      nowMs = endMs;
    },
    async advanceAsync(ms) {
      const endMs = nowMs + ms;
      const settle = () => new Promise<void>((resolve) => setImmediate(resolve));
      await settle();
      while (runNext(endMs)) await settle();
      nowMs = endMs;
    },
    pending: () => tasks.size,
  };
}
