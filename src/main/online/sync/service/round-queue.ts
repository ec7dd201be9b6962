// Runs all that touches the group one job at a time. At most one round waits, for the weightiest of its reasons.
const RANKS = {
  manual: 3,
  'hub-account': 2,
  hub: 1,
  start: 0,
  interval: 0,
  change: 0,
  wake: 0,
  'hub-changed': 0,
  retry: 0,
};
export type RoundReason = keyof typeof RANKS;

/**
 * On equal rank the first stays: `start` then `change` remains `start`, while `hub` would replace
 * it.
 */
export const weightier = (first: RoundReason | null, second: RoundReason) =>
  first === null || RANKS[second] > RANKS[first] ? second : first;

export function createRoundQueue(runRound: (reason: RoundReason) => Promise<void>) {
  let tail: Promise<unknown> = Promise.resolve();
  let waiting: { reason: RoundReason; done: Promise<void> } | null = null;

  function exclusive<Result>(job: () => Promise<Result>): Promise<Result> {
    const result = tail.then(job);
    // The caller still gets the rejection through `result`; the tail swallows it, so the next job
    // runs.
    tail = result.catch(() => {});
    return result;
  }

  return Object.freeze({
    exclusive,
    round(reason: RoundReason): Promise<void> {
      // The job starts only after this call has returned, so `waiting` is set by then.
      waiting ??= {
        reason,
        done: exclusive(() => {
          const chosen = waiting!.reason;
          // Cleared before the round starts, so a request during the round queues a new one.
          waiting = null;
          return runRound(chosen);
        }),
      };
      waiting.reason = weightier(waiting.reason, reason);
      return waiting.done;
    },
    whenIdle: () => tail,
  });
}
