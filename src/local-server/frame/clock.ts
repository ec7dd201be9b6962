// The server's time. It can be shifted, and its alarms follow.
import type { Unsubscribe } from '../../shared/base/event';

export const SECOND_MS = 1_000;
export const MINUTE_MS = 60 * SECOND_MS;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;
/** Timers stand still while the computer sleeps, so a far alarm looks at the time again this often. */
const MAX_TIMER_MS = 5 * MINUTE_MS;

export const isoTime = (atMs: number) => new Date(atMs).toISOString();

export type Clock = ReturnType<typeof createClock>;

export function createClock(onError: (error: unknown) => void) {
  type Alarm = { atMs: number; ring: () => void; timer?: NodeJS.Timeout };
  const alarms = new Set<Alarm>();
  let shiftMs = 0;
  let isStopped = false;
  const now = () => Date.now() + shiftMs;

  function arm(alarm: Alarm) {
    clearTimeout(alarm.timer);
    const waitMs = Math.min(Math.max(0, alarm.atMs - now()), MAX_TIMER_MS);
    alarm.timer = setTimeout(() => {
      if (now() < alarm.atMs) return arm(alarm);
      alarms.delete(alarm);
      try {
        alarm.ring();
      } catch (error) {
        onError(error);
      }
    }, waitMs).unref();
  }

  function at(atMs: number, ring: () => void): Unsubscribe {
    const alarm: Alarm = { atMs, ring };
    if (!isStopped) {
      alarms.add(alarm);
      arm(alarm);
    }
    return () => {
      clearTimeout(alarm.timer);
      alarms.delete(alarm);
    };
  }

  return Object.freeze({
    now,
    at,
    after: (waitMs: number, ring: () => void) => at(now() + waitMs, ring),
    /** Moves the time ahead, or back with a negative number. Alarms that are due by then ring. */
    shift(byMs: number) {
      shiftMs += byMs;
      for (const alarm of alarms) arm(alarm);
    },
    stop() {
      isStopped = true;
      for (const alarm of alarms) clearTimeout(alarm.timer);
      alarms.clear();
    },
  });
}
