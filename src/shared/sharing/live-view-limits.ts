// Limits of live view that the core, the encoder page, the hub and the viewer in the dashboard all keep to.
import { deepFreeze } from '../base/deep-freeze';

/** Bytes are those of UTF-8. "Chars" are UTF-16 units, but code points for text that is typed, copied or pasted. */
export const LIVE_VIEW_LIMITS = Object.freeze({
  // Signalling.
  frameMaxBytes: 65_536,
  dataChannelMessageMaxBytes: 65_536,
  hubFramesPerMinute: 60,
  sdpMinBytes: 10,
  sdpMaxBytes: 32_768,
  seqMax: 100_000,
  candidatesPerFrame: 32,
  candidateBatchMs: 30,
  candidateMaxChars: 512,
  iceServersMax: 8,

  // The times of a session.
  hubPendingTimeoutMs: 20_000,
  readyTimeoutMs: 60_000,
  pinTimeoutMs: 120_000,
  leaseDefaultS: 60,
  leaseMaxS: 120,
  leaseRenewS: 20,
  durationDefaultMin: 120,
  idleDefaultS: 900,
  idleMinS: 300,
  idleMaxS: 3_600,
  idleAskS: 60,
  viewerHiddenPauseMs: 15_000,
  /** When local and remote input exclude each other. */
  viewerHiddenEndMs: 10 * 60_000,
  hubDesktopOfflineMs: 90_000,
  inputFloodMs: 3_000,
  localPriorityMs: 1_500,

  // The PIN and the history.
  pinLockAfterFailures: 5,
  pinLockMs: 15 * 60_000,
  pinAbuseFailures: 10,
  pinAbuseWindowMs: 24 * 60 * 60_000,
  historyMax: 100,

  // The picture.
  encoderIdleCloseMs: 60_000,
  captureTicketTtlMs: 5_000,
  captureMaxWidth: 1_920,
  captureMaxHeight: 1_200,
  captureMaxFps: 30,
  neutralDefaultWidth: 1_280,
  neutralDefaultHeight: 800,
  neutralFps: 2,
  trackWatchdogMs: 10_000,
  statsIntervalMs: 2_000,
  cpuLimitationMs: 6_000,
  cpuRecoverMs: 30_000,

  // Remote input, and what the page answers.
  textMaxChars: 4_096,
  copyMaxChars: 20_000,
  pasteMaxChars: 20_000,
  openUrlMaxChars: 2_048,
  noticeDetailMaxChars: 200,
  keyMaxChars: 32,
  wheelMaxDelta: 5_000,
  /** How far a fraction of the view may lie outside 0 to 1. */
  coordSlack: 0.002,
  viewportMax: 10_000,
  /** Of a screen or a viewer. */
  dprMin: 0.5,
  dprMax: 5,
} as const);

/** Messages a second. Each one counts for its own category and for the total. */
export const LIVE_VIEW_INPUT_RATES = Object.freeze({
  move: 120,
  mouseButton: 20,
  wheel: 60,
  key: 40,
  text: 20,
  cmd: 10,
  control: 10,
  total: 300,
} as const);
export type LiveViewRateCategory = Exclude<keyof typeof LIVE_VIEW_INPUT_RATES, 'total'>;

export const LIVE_VIEW_V2 = Object.freeze({
  // The picture.
  maxCaptureLong: 3_840,
  maxCaptureShort: 2_160,
  minCaptureLong: 640,
  maxFps: 60,
  zoomMin: 1,
  zoomMax: 4,
  captureMismatchPx: 4,
  relayCapKbps: 6_000,
  relayCapMinKbps: 500,
  relayCapMaxKbps: 20_000,
  relaySkipRatio: 1.5,
  fastStartKbps: 4_000,
  av1SoftwareMaxPixelRate: 1_920 * 1_200 * 30,
  hwDecodeMinPixels: 1_280 * 720,

  // Steps on the quality ladder.
  statsFastMs: 1_000,
  statsMs: 2_000,
  cpuWindowMs: 6_000,
  cpuLimitedMs: 4_000,
  encodeBudgetRatio: 0.85,
  encodeBudgetMs: 4_000,
  bwLimitedMs: 4_000,
  bwFpsRatio: 0.7,
  bwAvailRatio: 0.6,
  bwAvailMs: 6_000,
  upCleanMs: 15_000,
  upHeadroom: 1.3,
  upRelapseMs: 10_000,
  upBackoffMinMs: 30_000,
  upBackoffMaxMs: 300_000,
  sourceIdleFps: 2,
  codecSwitchMinMs: 30_000,

  // How often, and how many.
  applyConstraintsMinMs: 500,
  serviceSwitchedMinMs: 3_000,
  capsMinIntervalMs: 1_000,
  prefsMinIntervalMs: 250,
  encodersMax: 8,
  decodeMax: 4,
  iceCandidatesMax: 8,
  iceBufferMax: 32,
  /** When local and remote input may mix. */
  viewerHiddenEndSharedMs: 30 * 60_000,

  // The viewer's page.
  restartQuotaWaitMs: 10_000,
  toastMergeMs: 15_000,
  toastShowMs: 5_000,
  switchLoadingMs: 300,
} as const);

export const LIVE_VIEW_V2_CAPS_MAX = Object.freeze({ w: 3_840, h: 2_160, fps: 60 } as const);

const sharp = { contentHint: 'text', degradation: 'maintain-resolution' } as const;

/** The names are those that the viewer chooses from. */
export const LIVE_VIEW_V2_MODES = deepFreeze({
  auto: { maxFps: 60, ...sharp, maxLong: null, maxKbps: null },
  tajam: { maxFps: 30, ...sharp, maxLong: null, maxKbps: null },
  lancar: { maxFps: 60, contentHint: 'motion', degradation: 'maintain-framerate', maxLong: 2_560, maxKbps: null },
  hemat: { maxFps: 15, ...sharp, maxLong: 1_280, maxKbps: 1_000 },
  klasik: { maxFps: 30, ...sharp, maxLong: 1_920, maxKbps: 2_500 },
} as const);
export type LiveViewQuality = keyof typeof LIVE_VIEW_V2_MODES;
