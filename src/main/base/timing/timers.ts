// Timers that never keep the application alive. Each start answers the function that ends it.
export const MAX_TIMER_MS = 2_147_000_000; // Node fires at once when a delay is larger than 2^31

export type CancelTimer = () => void;
export type Timers = {
  /** A clock that never goes back, for spans of time. The time of day is called `now` everywhere. */
  monotonicMs(): number;
  after(delayMs: number, run: () => void): CancelTimer;
  every(periodMs: number, run: () => void): CancelTimer;
};

const clampDelay = (delayMs: number) => Math.min(Math.max(0, delayMs), MAX_TIMER_MS);

export const systemTimers: Timers = Object.freeze({
  monotonicMs: () => performance.now(),
  after(delayMs: number, run: () => void) {
    const timer = setTimeout(run, clampDelay(delayMs)).unref();
    return () => clearTimeout(timer);
  },
  every(periodMs: number, run: () => void) {
    const timer = setInterval(run, clampDelay(periodMs)).unref();
    return () => clearInterval(timer);
  },
});
