// Every wait of the link to the hub.

export const DEFAULT_TIMING = Object.freeze({
  pairTimeoutMs: 15_000,
  handshakeTimeoutMs: 15_000,
  helloTimeoutMs: 15_000,
  /** The silence that is allowed when the hub names no interval for its pings. */
  defaultWatchdogMs: 75_000,
  probeTimeoutMs: 10_000,

  backoffBaseMs: 1_000,
  backoffMaxMs: 60_000,
  /** After a link that lasted so long, the backoff begins anew. */
  stableResetMs: 2_000,
  goingAwayMinMs: 1_000,
  goingAwayMaxMs: 8_000,
  policyBackoffMs: 300_000,
  retryAfterMaxMs: 900_000,
  /** A link that lasted so long and then broke is tried again almost at once. */
  quickRetryStableMs: 30_000,
  quickRetryMinMs: 250,
  quickRetryMaxMs: 1_000,

  inventoryDebounceMs: 2_000,
  maintenanceIntervalMs: 60_000,
  eventMaxAgeMs: 600_000,

  closeWaitMs: 1_000,
  shutdownDrainMs: 1_500,
  /** The system announced sleep and did not sleep. */
  suspendSafetyMs: 60_000,
});

export type HubTiming = Readonly<Record<keyof typeof DEFAULT_TIMING, number>>;
