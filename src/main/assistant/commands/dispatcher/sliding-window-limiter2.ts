// The dispatcher's own limit on sent messages. It counts only while there is no real send guard.
import { SEND_GUARD_WINDOWS_MS } from '../../../../shared/assistant/automation-policy';

export type LimitHit = { window: 'minute' | 'hour'; limit: number };

export function createSlidingWindowLimiter2(now: () => number) {
  let permits: number[] = [];

  return Object.freeze({
    /** Null grants the permit. */
    tryAcquire(perMinute: number, perHour: number): LimitHit | null {
      const nowMs = now();
      // After the clock was set back, permits must not lie in the future.
      permits = permits.map((at) => Math.min(at, nowMs)).filter((at) => at > nowMs - SEND_GUARD_WINDOWS_MS.hour);
      const inMinute = permits.filter((at) => at > nowMs - SEND_GUARD_WINDOWS_MS.minute).length;
      if (inMinute >= perMinute) return { window: 'minute', limit: perMinute };
      if (permits.length >= perHour) return { window: 'hour', limit: perHour };
      permits.push(nowMs);
      return null;
    },
  });
}
