// Keeps events that come while the application starts, and plays them to the listeners that are added only later.
import type { ListenInOrder } from '../../../../host/api';
import { createEndings } from '../../../../shared/base/endings';

export function createEarlyEvents(onListenerError: (error: unknown) => void) {
  const held: Array<() => void> = [];
  const ends = createEndings();
  const stop = ends.endAll;

  return Object.freeze({
    hold<T>(source: ListenInOrder<T>) {
      const early = new Set(source.listeners()); // these hear the event when it happens
      const playToNewcomers = (event: T) => {
        for (const listener of source.listeners()) {
          if (early.has(listener)) continue;
          try {
            listener(event);
          } catch (error) {
            onListenerError(error);
          }
        }
      };
      ends.add(source((event) => held.push(() => playToNewcomers(event))));
    },
    /** What comes from now on is not kept. */
    stop,
    /** Plays what was kept, in its order; only the first call has something to play. */
    release() {
      stop();
      for (const play of held.splice(0)) play();
    },
  });
}
