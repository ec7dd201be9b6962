// How long the network profiles wait for things.
export const DEFAULT_TIMING = Object.freeze({
  probeTimeoutMs: 8_000,
  /** A proxy that has just answered is not asked again. */
  probeCacheMs: 15_000,
  /** For each request of a connection test. */
  testTimeoutMs: 15_000,
  sidecarReadyMs: 20_000,
  sidecarIdleMs: 60_000,
  /** The last one repeats. */
  recoveryDelaysMs: [5_000, 10_000, 20_000, 30_000, 60_000] as readonly number[],
  /** WireGuard renews its handshake every two minutes. */
  handshakeWaitMs: 180_000,
});
