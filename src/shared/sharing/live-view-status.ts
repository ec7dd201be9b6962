// What the window's page learns of live view: its state, its sessions, and the answers to changes.
import type { LiveViewInputPolicy } from '../app/settings';
import type { ServiceLiveView } from '../services/service';
import type { CaptureTarget } from './live-view-encoder-messages';
import type { LiveViewSize } from './live-view-geometry';
import type { LiveViewPath, LiveViewRelayProto } from './live-view-values';
import type {
  LiveViewCodec,
  LiveViewEndReason,
  LiveViewMode,
  LiveViewNeutralReason,
  LiveViewPairKind,
} from './live-view-vocabulary';

/** As the hub describes the viewer's browser. */
export type LiveViewViewer = { uaFamily: string | null; os: string | null; country: string | null };

/**
 * A snapshot of one session in which null stands for a value that is not there: `sas` may lack its
 * digits, just as `computeSas` gives null unless both fingerprints are well formed, so a page has
 * to draw the row without them.
 */
export type LiveViewSessionInfo = {
  sid: string;
  /** The service's id. */
  account: string;
  serviceType: string;
  serviceName: string;
  mode: LiveViewMode;
  state: 'ready' | 'connected' | 'authorized';
  viewer: LiveViewViewer & { newBrowser: boolean };
  startedAt: string;
  expiresAt: string;
  video: 'live' | 'neutral' | 'paused' | null;
  input: 'on' | 'paused' | 'off';
  /**
   * Separate from `video`, so the type alone does not tie a reason to the 'neutral' state; a
   * reader has to accept null here.
   */
  neutralReason: LiveViewNeutralReason | null;
  path: LiveViewPath;
  /** The session code. */
  sas: string | null;
  capture: CaptureTarget | null;
  codec: LiveViewCodec | null;
  hw: boolean | null;
  /**
   * Finer than `path`, which knows only 'p2p' and 'relay': `liveViewPairKind` splits the unrelayed
   * case into 'lan' (host to host) and 'direct', and gives null while either end is unknown.
   */
  pair: LiveViewPairKind | null;
  remotePaused: boolean;
  member?: { id: string; name: string | null };
};

export type LiveViewStatus = {
  available: boolean;
  enabled: boolean;
  pinSet: boolean;
  pinLockedUntil: string | null;
  disabledReason: 'pin_abuse' | null;
  webControl: boolean;
  hubSupported: boolean;
  allowWhileLocked: boolean;
  relayOnly: boolean;
  sessions: readonly LiveViewSessionInfo[];
  inputPolicy: LiveViewInputPolicy;
  lanDirect: boolean;
  compat: boolean;
  newServicePermission: ServiceLiveView;
};

export type LiveViewRefusalReason =
  | 'not_signed_in'
  | 'web_control_disabled'
  | 'unavailable'
  | 'pin_required'
  | 'pin_weak'
  | 'pin_wrong'
  | 'pin_locked'
  | 'lock_secret_required'
  | 'lock_secret_wrong'
  | 'throttled';
/**
 * `reason` and `retryAt` can be read only after `ok` has been checked. `retryAt` may be absent as
 * well as null, so test for both.
 */
export type LiveViewResult = { ok: true } | { ok: false; reason: LiveViewRefusalReason; retryAt?: string | null };

export type LiveViewHistoryEntry = {
  sid: string;
  account: string;
  serviceType: string;
  mode: LiveViewMode;
  viewer: LiveViewViewer;
  startedAt: string;
  endedAt: string;
  reason: LiveViewEndReason;
  path: LiveViewPath;
  relayProto: LiveViewRelayProto;
  codec: LiveViewCodec | null;
  /**
   * From here on the fields may be missing as well as null, and a reader has to treat both as "not
   * known" rather than as zero.
   */
  maxCapture?: LiveViewSize | null;
  avgFps?: number | null;
  avgKbps?: number | null;
  codecHw?: boolean | null;
  pair?: LiveViewPairKind | null;
  captureMismatch?: number | null;
  member?: { id: string } | null;
};
