// Lets few engines come up at a time.
import type { Timers } from '../../base/timing/timers';

type Entry = { admit: () => void; leave: () => void };
export type GateWish = { signal: AbortSignal; isFirst?: boolean; maxWaitMs?: number };

export function createBringUpGate(timers: Pick<Timers, 'after'>, firstLimit: number) {
  const queue: Entry[] = [];
  let limit = firstLimit;
  let active = 0;

  function admitNext() {
    while (active < limit && queue[0]) queue[0].admit();
  }

  /** Answers what lets the next one go; after an abort that does nothing. */
  const acquire = ({ signal, isFirst = false, maxWaitMs }: GateWish) =>
    new Promise<() => void>((resolve) => {
      if (signal.aborted) return resolve(() => {});
      const entry: Entry = {
        admit() {
          entry.leave();
          active++;
          let isReleased = false;
          resolve(() => {
            if (isReleased) return;
            isReleased = true;
            active--;
            admitNext();
          });
        },
        leave() {
          queue.splice(queue.indexOf(entry), 1);
          signal.removeEventListener('abort', giveUp);
          cancelTimer();
        },
      };
      function giveUp() {
        entry.leave();
        resolve(() => {});
      }
      const cancelTimer = maxWaitMs === undefined ? () => {} : timers.after(maxWaitMs, entry.admit);
      signal.addEventListener('abort', giveUp);
      if (isFirst) queue.unshift(entry);
      else queue.push(entry);
      admitNext();
    });

  return Object.freeze({
    acquire,
    setLimit(next: number) {
      limit = next;
      admitNext();
    },
  });
}
