// How long sync waits.
import { INBOX_LIMITS } from '../../../../shared/online/hub-frames';

/**
 * Gathers the waits of sync in milliseconds, for debounces, retries, probes and shutdown. The
 * tests trace these values to the second, so changing one shifts their expectations.
 */
const MINUTE_MS = 60_000;

/**
 * retryDelaysMs is a ladder by count of failures: 30 s, then 1, 2, 5 and 10 minutes. Later
 * failures stay on the last step.
 */
export const DEFAULT_SYNC_TIMING = {
  startDelayMs: 3_000,
  detectDebounceMs: 1_000,
  pushDebounceMs: 5_000,
  /** From the first change of a burst. */
  pushMaxDelayMs: MINUTE_MS,
  intervalMs: 10 * MINUTE_MS,
  retryDelaysMs: [30_000, MINUTE_MS, 2 * MINUTE_MS, 5 * MINUTE_MS, 10 * MINUTE_MS],
} as const;

/**
 * Cuts the ladder for network failures: the fifth waits 5 minutes instead of 10.
 */
export const MAX_NETWORK_RETRY_MS = 5 * MINUTE_MS;
export const WAKE_DEBOUNCE_MS = 2_000;
export const DEVICE_AUTH_RETRY_MS = 5 * MINUTE_MS;
/**
 * Longer than the 10-minute interval, so ticks in between must not reach the server during a
 * pause.
 */
export const SERVER_PAUSE_PROBE_MS = 30 * MINUTE_MS;
export const CREDENTIAL_CHECK_MIN_MS = 30 * MINUTE_MS;
/**
 * Taken from the limits shared with the hub frames, so it changes there and not here.
 */
export const HUB_CHANGED_DEBOUNCE_MS = INBOX_LIMITS.syncChangedDebounceMs;
export const ROLLBACK_WARNING_MS = 24 * 60 * MINUTE_MS;
/**
 * Upper limit for running work at shutdown. When it passes, the stores are not saved by sync and
 * not noted as saved.
 */
export const STOP_WAIT_MS = 5_000;
