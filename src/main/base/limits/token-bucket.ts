// Allows short bursts, but no more than a steady rate over time.
export type TokenBucket = ReturnType<typeof createTokenBucket>;

/** Starts full. */
export function createTokenBucket(perSecond: number, capacity = 2 * perSecond) {
  let tokens = capacity;
  let filledAt: number | null = null;
  return Object.freeze({
    take(now: number): boolean {
      const elapsedMs = Math.max(0, now - (filledAt ?? now)); // the clock may have been set back
      tokens = Math.min(capacity, tokens + (elapsedMs * perSecond) / 1_000);
      filledAt = now;
      if (tokens < 1) return false;
      tokens--;
      return true;
    },
  });
}
