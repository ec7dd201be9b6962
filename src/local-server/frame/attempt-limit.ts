// Slows down guessing: so many attempts in a span of time, for each key.
import { type Clock, SECOND_MS } from './clock';
import { Refusal } from './refusal';

export function createAttemptLimit(clock: Pick<Clock, 'now'>, { max, spanMs }: { max: number; spanMs: number }) {
  let attempts: Array<{ key: string; atMs: number }> = [];

  return Object.freeze({
    /**
     * Counts an attempt before it is judged, so that many at once gain nothing; throws when there were too many.
     * The answer takes the attempt back: call it when the guess was right.
     */
    count(key = '') {
      const nowMs = clock.now();
      attempts = attempts.filter(({ atMs }) => atMs > nowMs - spanMs && atMs <= nowMs);
      const earlier = attempts.filter((attempt) => attempt.key === key);
      if (earlier.length >= max) {
        const retryAfterS = Math.ceil((earlier[0]!.atMs + spanMs - nowMs) / SECOND_MS);
        throw new Refusal(429, 'rate_limited', 'Too many attempts.', { retryAfterS });
      }
      const attempt = { key, atMs: nowMs };
      attempts.push(attempt);
      return () => {
        attempts = attempts.filter((other) => other !== attempt);
      };
    },
  });
}
