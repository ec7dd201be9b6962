// Knows which calls are under way, so that a client can take one back: it does so with a request of its own.
export type RunningCalls = ReturnType<typeof createRunningCalls>;

export function createRunningCalls() {
  const running = new Map<string, AbortController[]>();

  return Object.freeze({
    /** The signal aborts when the client leaves, or takes the call back. `key` names the client and its request. */
    async run<T>(key: string, gone: AbortSignal, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
      const controller = new AbortController();
      running.set(key, [...(running.get(key) ?? []), controller]);
      try {
        return await work(AbortSignal.any([gone, controller.signal]));
      } finally {
        const others = running.get(key)!.filter((one) => one !== controller);
        if (others.length > 0) running.set(key, others);
        else running.delete(key);
      }
    },
    /** Two clients with one token may use the same number: then nobody knows which is meant. */
    takeBack(key: string) {
      const [call, ...others] = running.get(key) ?? [];
      if (others.length === 0) call?.abort();
    },
  });
}
