// The fixed words that this PC, the hub and the remote viewer use about live view.
import type { ServiceLiveView } from '../services/service';

export const LIVE_VIEW_MODES = ['view', 'control'] as const;
export type LiveViewMode = (typeof LIVE_VIEW_MODES)[number];

/** A viewer gets what it asks for, as far as the service's permission goes. */
export function effectiveLiveViewMode(requested: LiveViewMode, permission: ServiceLiveView): LiveViewMode | null {
  if (permission === 'off') return null;
  return permission === 'view' ? 'view' : requested;
}

export const LIVE_VIEW_END_REASONS = [
  'viewer_left',
  'ended_from_web',
  'user_stopped',
  'replaced',
  'session_revoked',
  'browser_revoked',
  'account_inactive',
  'live_view_disabled',
  'permission_revoked',
  'service_removed',
  'expired',
  'idle',
  'viewer_hidden',
  'lease_expired',
  'pin_locked',
  'pin_timeout',
  'connect_timeout',
  'desktop_restarted',
  'desktop_offline',
  'admin_disabled',
  'transfer_in_progress',
  'update_required',
  'update_installing',
  'app_quit',
  'signed_out',
  'input_flood',
  'server_restarted',
  'access_revoked',
  'error',
] as const;
export type LiveViewEndReason = (typeof LIVE_VIEW_END_REASONS)[number];

export const isLiveViewEndReason = (value: unknown): value is LiveViewEndReason =>
  LIVE_VIEW_END_REASONS.some((reason) => reason === value);
export const normalizeLiveViewEndReason = (value: unknown): LiveViewEndReason =>
  isLiveViewEndReason(value) ? value : 'error';

/** Why the viewer sees the neutral screen in place of the service. */
export const LIVE_VIEW_NEUTRAL_REASONS = [
  'app_locked',
  'privacy_screen',
  'service_locked',
  'waking',
  'loading',
  'service_error',
] as const;
export type LiveViewNeutralReason = (typeof LIVE_VIEW_NEUTRAL_REASONS)[number];

export const LIVE_VIEW_NOTICE_KINDS = [
  'download_blocked',
  'file_chooser_blocked',
  'dialog_dismissed',
  'context_menu_blocked',
  'local_user_active',
  'ai_busy',
  'screen_share_local_only',
] as const;
export type LiveViewNoticeKind = (typeof LIVE_VIEW_NOTICE_KINDS)[number];

/** Wherever codecs are listed, they stand in this order. */
export const LIVE_VIEW_CODECS = ['av1', 'vp9', 'vp8', 'h264'] as const;
export type LiveViewCodec = (typeof LIVE_VIEW_CODECS)[number];

export const LIVE_VIEW_MAX_CODECS = 8;

/** The qualities of the classic profile. */
export const LIVE_VIEW_QUALITY_MODES = ['auto', 'hemat', 'tajam'] as const;
export type LiveViewQualityMode = (typeof LIVE_VIEW_QUALITY_MODES)[number];

export const LIVE_VIEW_V2_VERSION = 2;
export const LIVE_VIEW_V2_QUALITIES = ['auto', 'tajam', 'lancar', 'hemat', 'klasik'] as const;
/** Fitted to the viewer's stage, or at full size. */
export const LIVE_VIEW_FITS = ['pas', 'native'] as const;
export type LiveViewFit = (typeof LIVE_VIEW_FITS)[number];

/** What this PC tells a viewer that it can do. */
export const LIVE_VIEW_V2_FEATURES = ['prefs', 'caps', 'stats2', 'ice_dc', 'input_shared', 'tabs'] as const;
export type LiveViewFeature = (typeof LIVE_VIEW_V2_FEATURES)[number];

/** With `compat` this PC keeps to the classic profile. */
export const liveViewSessionFeatures = ({ compat }: { compat: boolean }): LiveViewFeature[] =>
  compat ? ['caps', 'input_shared', 'tabs'] : [...LIVE_VIEW_V2_FEATURES];

export const LIVE_VIEW_CAND_TYPES = ['host', 'srflx', 'prflx', 'relay'] as const;
export type LiveViewCandType = (typeof LIVE_VIEW_CAND_TYPES)[number];
export const LIVE_VIEW_PAIR_KINDS = ['lan', 'direct', 'relay'] as const;
export type LiveViewPairKind = (typeof LIVE_VIEW_PAIR_KINDS)[number];

export function liveViewPairKind(
  pair: { local: LiveViewCandType | null; remote: LiveViewCandType | null } | null | undefined,
): LiveViewPairKind | null {
  if (!pair?.local || !pair.remote) return null;
  if (pair.local === 'relay' || pair.remote === 'relay') return 'relay';
  return pair.local === 'host' && pair.remote === 'host' ? 'lan' : 'direct';
}

/** Whether pictures are encoded by the graphics card. */
export const LIVE_VIEW_GPU_STATES = ['on', 'off', 'unknown'] as const;
export type LiveViewGpuState = (typeof LIVE_VIEW_GPU_STATES)[number];

/** `videoEncoding`: what the browser says of it, once it has started. */
export function liveViewGpuState(hardwareAcceleration: boolean, videoEncoding: string | null): LiveViewGpuState {
  if (!hardwareAcceleration) return 'off';
  if (!videoEncoding) return 'unknown';
  return videoEncoding.startsWith('enabled') ? 'on' : 'off';
}

/** What this PC tells the hub of a session. */
export const LIVE_VIEW_DESKTOP_STATES = [
  'ready',
  'connected',
  'authorized',
  'disconnected',
  'service_switched',
  'rejected',
  'ended',
] as const;
export const LIVE_VIEW_RESTART_REASONS = ['authorized', 'failed', 'network_change', 'policy'] as const;
export const LIVE_VIEW_HUB_OPS = ['start', 'offer', 'candidates', 'lease', 'end'] as const;
