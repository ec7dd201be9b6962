// Knows which calls are under way, so that a client can take one back: it does so with a request of its own.
import { type Clock, SECOND_MS } from '../frame/clock';

/** The two requests travel apart, and the one that takes back may be here first. */
const REMEMBERED_MS = 10 * SECOND_MS;

export type RunningCalls = ReturnType<typeof createRunningCalls>;

export function createRunningCalls(clock: Pick<Clock, 'after'>) {
  const running = new Map<string, AbortController[]>();
  const takenBack = new Set<string>();

  return Object.freeze({
    /** The signal aborts when the client leaves, or takes the call back. `key` names the client and its request. */
    async run<T>(key: string, gone: AbortSignal, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
      const controller = new AbortController();
      if (takenBack.delete(key)) controller.abort();
      running.set(key, [...(running.get(key) ?? []), controller]);
      try {
        return await work(AbortSignal.any([gone, controller.signal]));
      } finally {
        const others = running.get(key)!.filter((one) => one !== controller);
        if (others.length > 0) running.set(key, others);
        else running.delete(key);
      }
    },
    /** Two clients that name no session may use the same number: then nobody knows which is meant. */
    takeBack(key: string) {
      const [call, ...others] = running.get(key) ?? [];
      if (others.length === 0) call?.abort();
      if (call) return;
      takenBack.add(key);
      clock.after(REMEMBERED_MS, () => takenBack.delete(key));
    },
  });
}
