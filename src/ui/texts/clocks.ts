// Three clocks that everything on screen with a relative time shares. A clock ticks only while somebody looks at it.
import { useSyncExternalStore } from 'react';

export type ClockPeriod = 1_000 | 15_000 | 60_000;

function createClock(periodMs: ClockPeriod) {
  const listeners = new Set<() => void>();
  let now = Date.now();
  let timer: ReturnType<typeof setInterval> | undefined;

  function tick() {
    now = Date.now();
    for (const listener of [...listeners]) listener();
  }

  return Object.freeze({
    now() {
      // Nobody has looked for a while: whoever comes now would begin with an old time.
      if (listeners.size === 0 && Date.now() - now >= periodMs) now = Date.now();
      return now;
    },
    subscribe(onTick: () => void) {
      const listener = () => onTick(); // one function may look at the clock from two places
      if (listeners.size === 0) {
        now = Date.now();
        timer = setInterval(tick, periodMs);
      }
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
        if (listeners.size === 0) clearInterval(timer);
      };
    },
  });
}

const clocks = { 1000: createClock(1_000), 15000: createClock(15_000), 60000: createClock(60_000) };
const ignore = () => () => {};

/** The time of the clock with that period; without `isEnabled` it does not tick. */
export function useNowWhen(isEnabled: boolean, period: ClockPeriod = 15_000): number {
  const clock = clocks[period];
  return useSyncExternalStore(isEnabled ? clock.subscribe : ignore, clock.now);
}

export const useNow = (period?: ClockPeriod) => useNowWhen(true, period);
