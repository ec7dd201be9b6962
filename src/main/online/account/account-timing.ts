// How long the account service waits. Of a list of steps the last one repeats.
const SECOND = 1_000;
const MINUTE = 60 * SECOND;

export const DEFAULT_ACCOUNT_TIMING = {
  startDelayMs: SECOND,
  storageRetryMs: [2 * SECOND, 5 * SECOND, 10 * SECOND, 30 * SECOND, MINUTE],
  /** An access token with less life left is rotated before use. */
  refreshSkewMs: MINUTE,

  meIntervalMs: 360 * MINUTE,
  meRetryMs: [30 * SECOND, MINUTE, 2 * MINUTE, 5 * MINUTE, 15 * MINUTE],
  focusMinIntervalMs: 5 * MINUTE,
  teamFocusMinIntervalMs: MINUTE,
  suspendedFocusMinMs: 15 * SECOND,
  accountChangedDelayMs: 2 * SECOND,
  accountChangedJitterMs: 3 * SECOND,
  reconnectJitterMs: 10 * SECOND,
  announceMeMinGapMs: MINUTE,
  manualMinIntervalMs: 5 * SECOND,

  suspendedPollMs: [2 * MINUTE, 5 * MINUTE, 15 * MINUTE],
  inactiveResumeMs: [SECOND, 30 * SECOND, MINUTE, 2 * MINUTE, 5 * MINUTE, 15 * MINUTE],
  /** The hub's closing sooner than this after a reconnection counts as repeated. */
  inactiveStableMs: 2 * MINUTE,
  resumeJitterMs: 500,

  pairRetryMs: [10 * SECOND, MINUTE, 5 * MINUTE, 15 * MINUTE, 60 * MINUTE],
  revalidateGapMs: [5 * SECOND, 30 * SECOND, 2 * MINUTE, 5 * MINUTE, 15 * MINUTE],
  revalidateStableMs: 10 * MINUTE,
  deletionHintMs: 2 * MINUTE,
} as const;
