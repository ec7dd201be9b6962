// The vocabulary of the link to the hub: how a connection ends, what each side says it can do, when to try again.
import { HUB_COMMAND_TYPES } from '../assistant/command-types';

export const HUB_SUBPROTOCOL = 'hv.v1';

/** Close codes of the hub, each with what it asks of us. */
export const CLOSE = {
  /** The hub restarts: connect again soon. */
  GOING_AWAY: 1_001,
  /** We broke the protocol: try again only after a long wait. */
  POLICY: 1_008,
  /** This device connected from elsewhere: stay away. */
  REPLACED: 4_001,
  /** Delete the token and ask the user to pair again. */
  REVOKED: 4_003,
  /** Ask the account service, and connect again once the account is active. */
  ACCOUNT_INACTIVE: 4_010,
} as const;
/** No close frame came. */
export const CLOSE_ABNORMAL = 1_006;

/** So many refusals in a row without a clear reason count as "revoked". */
export const UNCLEAR_AUTH_LIMIT = 3;
/** Messages that the web dashboard may read at once. */
export const WEB_CONVERSATION_READ_MAX = 30;

// What the hub says it can do; an ability is used only while it is announced.
export const HUB_FEATURE_INVENTORY = 'inventory';
export const HUB_FEATURE_EVENTS = 'events';
export const HUB_FEATURE_WEB_CONTROL = 'web_control';
export const HUB_FEATURE_LIVE_VIEW = 'live_view';
export const HUB_FEATURE_AUTOMATION_POLICY = 'automation_policy';
export const HUB_FEATURE_INBOX = 'inbox';
export const HUB_FEATURE_CALLS = 'calls';
/** The vendor has switched screen sharing off. */
export const HUB_FEATURE_SCREEN_SHARE_OFF = 'screen_share_off';
export const HUB_FEATURE_TEAM = 'team';
export const HUB_FEATURE_CONFIG_CHANGED = 'config_changed';

// What we say we can do.
export const APP_FEATURE_ACCOUNT_CHANGED = 'account_changed';
export const APP_FEATURE_UPDATE_AVAILABLE = 'update_available';
export const APP_FEATURE_LIVE_VIEW = 'live_view';
export const APP_FEATURE_AUTOMATION_POLICY = 'automation_policy';
export const APP_FEATURE_INBOX = 'inbox';
export const APP_FEATURE_SYNC_CHANGED = 'sync_changed';
export const APP_FEATURE_LIVE_VIEW_V2 = 'live_view.v2';
export const APP_FEATURE_CALLS = 'calls';
export const APP_FEATURE_TEAM = 'team';
export const APP_FEATURE_LIVE_VIEW_TEAM = 'live_view.team';
export const APP_FEATURE_CONFIG_CHANGED = 'config_changed';

/** Their order is fixed. */
export const DESKTOP_APP_FEATURES = [
  ...HUB_COMMAND_TYPES,
  APP_FEATURE_ACCOUNT_CHANGED,
  APP_FEATURE_UPDATE_AVAILABLE,
  APP_FEATURE_LIVE_VIEW,
  APP_FEATURE_AUTOMATION_POLICY,
  APP_FEATURE_INBOX,
  APP_FEATURE_SYNC_CHANGED,
  APP_FEATURE_LIVE_VIEW_V2,
  APP_FEATURE_CALLS,
  APP_FEATURE_TEAM,
  APP_FEATURE_LIVE_VIEW_TEAM,
  APP_FEATURE_CONFIG_CHANGED,
] as const;
export type DesktopAppFeature = (typeof DESKTOP_APP_FEATURES)[number];

/** The code in a close frame's reason, if it is one. */
export function closeReasonCode(reason: string): string | null {
  const code = reason.trim();
  return /^[a-z][a-z0-9_]{1,47}$/.test(code) ? code : null;
}

/** The link broke instead of being closed. "watchdog": our own check for a sign of life gave up. */
export const isAbrupt = (end: { readonly kind: string; readonly code?: number | null }) =>
  end.kind === 'watchdog' || (end.kind === 'close' && end.code === CLOSE_ABNORMAL);

/** How long to wait before a further attempt. Chance spreads out the many devices that a restarting hub has lost. */
export function fullJitter(attempt: number, baseMs: number, maxMs: number, random: () => number): number {
  const ceilingMs = Math.min(maxMs, baseMs * 2 ** Math.min(attempt, 30));
  const floorMs = ceilingMs / 4;
  return Math.round(floorMs + random() * (ceilingMs - floorMs));
}

/** A number from 0 to 1, whatever was given. */
export const clampToUnit = (value: number, instead: number) =>
  Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : instead;

/** Anywhere between `ms` less and `ms` plus its share `ratio`. */
export function withJitter(ms: number, ratio: number, random: () => number): number {
  if (!Number.isFinite(ms) || ms <= 0) return 0;
  const share = clampToUnit(ratio, 0);
  return Math.round(ms * (1 - share + 2 * share * clampToUnit(random(), 0.5)));
}

/** A Retry-After header holds seconds or a date. */
export function parseRetryAfter(header: string | null | undefined, nowMs: number): number | null {
  const text = header?.trim();
  if (!text) return null;
  if (/^[0-9]+$/.test(text)) return Number(text) * 1_000;
  // The parser would also take "1.5" and "-5" for dates.
  const atMs = /[A-Za-z]{3}.*\d{2}:\d{2}|^\d{4}-\d{2}-\d{2}T/.test(text) ? Date.parse(text) : Number.NaN;
  return Number.isNaN(atMs) ? null : Math.max(0, atMs - nowMs);
}

/** A pairing code has no characters that look like others. */
export const CODE_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
export const CODE_LEN = 10;
