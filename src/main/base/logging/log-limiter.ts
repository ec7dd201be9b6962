// Lets an entry through once a minute for each key, so that a page that keeps asking cannot fill the log:
// `if (mayLog('fullscreen:' + id)) log.warn(…)`.
import type { Timers } from '../timing/timers';

const PERIOD_MS = 60_000;
const MAX_KEYS = 500; // keys may come from pages

export type LogLimiter = (key: string) => boolean;

export function createLogLimiter({ monotonicMs }: Pick<Timers, 'monotonicMs'>): LogLimiter {
  const lastMs = new Map<string, number>();

  return (key) => {
    const last = lastMs.get(key);
    if (last !== undefined && monotonicMs() - last < PERIOD_MS) return false;
    if (lastMs.size >= MAX_KEYS) lastMs.clear();
    lastMs.set(key, monotonicMs());
    return true;
  };
}
