// Lets transfers run one at a time, in the order in which they were started, and stops them.
export function createTurns(onEnded: () => void, onFailure: (error: unknown) => void) {
  const runs = new Map<string, { ending: AbortController; ended: Promise<void> }>();
  let last = Promise.resolve();

  async function abort(key: string) {
    const run = runs.get(key);
    run?.ending.abort();
    await run?.ended;
  }

  return Object.freeze({
    /** Nothing happens while that key is running or waiting. */
    start(key: string, work: (signal: AbortSignal) => Promise<void>): Promise<void> {
      const known = runs.get(key);
      if (known) return known.ended;
      const ending = new AbortController();
      last = last
        .then(() => work(ending.signal))
        .catch(onFailure)
        .finally(() => {
          runs.delete(key);
          onEnded();
        });
      runs.set(key, { ending, ended: last });
      return last;
    },
    has: (key: string) => runs.has(key),
    keys: () => [...runs.keys()],
    /** Settles when it has ended. */
    abort,
    abortAll: () => Promise.all([...runs.keys()].map(abort)),
  });
}
