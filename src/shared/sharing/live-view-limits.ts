// Limits of live view that the core, the encoder page and the viewer in the dashboard all keep to.
export const LIVE_VIEW_LIMITS = {
  dataChannelMessageMaxBytes: 65_536,
  /** Of a frame to or from the hub. */
  frameMaxBytes: 65_536,
  /** Of a screen or a viewer. */
  dprMin: 0.5,
  dprMax: 5,
  /** A viewer hidden for so long ends the session, when local and remote input exclude each other... */
  viewerHiddenEndMs: 10 * 60_000,
} as const;

export const LIVE_VIEW_V2 = {
  maxFps: 60,
  relayCapKbps: 6_000,
  relayCapMinKbps: 500,
  /** ...and when they may mix. */
  viewerHiddenEndSharedMs: 30 * 60_000,
} as const;

/** The names are those that the viewer chooses from. */
export const LIVE_VIEW_V2_MODES = {
  auto: { maxFps: 60 },
  tajam: { maxFps: 30 },
  lancar: { maxFps: 60 },
  hemat: { maxFps: 15 },
  klasik: { maxFps: 30 },
} as const;
export type LiveViewQuality = keyof typeof LIVE_VIEW_V2_MODES;
