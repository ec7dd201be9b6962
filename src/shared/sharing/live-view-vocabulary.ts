// The fixed words that this PC, the hub and the remote viewer use about live view.

export const LIVE_VIEW_MODES = ['view', 'control'] as const;
export type LiveViewMode = (typeof LIVE_VIEW_MODES)[number];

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

/** What this PC tells a viewer that it can do. */
export const LIVE_VIEW_V2_FEATURES = ['prefs', 'caps', 'stats2', 'ice_dc', 'input_shared', 'tabs'] as const;
export type LiveViewFeature = (typeof LIVE_VIEW_V2_FEATURES)[number];

export const LIVE_VIEW_CAND_TYPES = ['host', 'srflx', 'prflx', 'relay'] as const;

/** Whether pictures are encoded by the graphics card. */
export const LIVE_VIEW_GPU_STATES = ['on', 'off', 'unknown'] as const;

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
