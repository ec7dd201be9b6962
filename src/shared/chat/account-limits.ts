// How many chat accounts a computer may hold, and how a place for one of them is named.
export const HVCHAT_SLOT_BYTES = 6;
export const HVCHAT_SLOT_PATTERN = /^[0-9a-f]{12}$/;
export const isHvChatSlot = (value: unknown): value is string =>
  typeof value === 'string' && HVCHAT_SLOT_PATTERN.test(value);

export const HVCHAT_ACCOUNTS_LIMITS = Object.freeze({
  /** With the primary account, and whatever the server says. */
  hardMax: 5,
  /** As long as the server was never heard: nothing can be added, and what was added rests. */
  fallbackMax: 1,
  monogramMax: 2,
  hueCount: 6,
  focusCheckMinMs: 300_000,
  periodicCheckMs: 21_600_000,
  accountChangedDelayMs: 2_000,
  accountChangedJitterMs: 3_000,
  startStaggerMaxMs: 3_000,
  startConcurrency: 1,
  restartConcurrency: 2,
  wakeJitterMinMs: 500,
  wakeJitterMaxMs: 2_500,
  pendingRevokesMax: 8,
});
