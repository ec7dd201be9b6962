// Team access: an account's owner lets team members use the services of a computer through the web dashboard, and
// members see in their sidebar what was shared with them.
import { codePointLength, isPrintableText, LOWER_UUID_PATTERN } from '../base/identifiers';

export const TEAM_MEMBER_ROLES = ['admin', 'agent'] as const;
export type TeamMemberRole = (typeof TEAM_MEMBER_ROLES)[number];
export const TEAM_MEMBER_STATUSES = ['active', 'seat_inactive', 'mfa_required', 'suspended'] as const;
export type TeamMemberStatus = (typeof TEAM_MEMBER_STATUSES)[number];

/** What can stand between a member and a service, from the member's rights to a rule of the owner's computer. */
export const TEAM_ACCESS_LAYERS = ['member', 'pc_update', 'pc_team', 'pc_web', 'pc_live_view', 'pc_local'] as const;
export type TeamAccessLayer = (typeof TEAM_ACCESS_LAYERS)[number];

export const TEAM_NOTICE_EVENTS = [
  'access_changed',
  'status_changed',
  'members_changed',
  'removed',
  'team_disabled',
] as const;

/** Ids of teams, members and devices. */
export const TEAM_UUID_PATTERN = LOWER_UUID_PATTERN;

export const TEAM_PANEL_PARTITION = 'persist:hv-team-panel';
/** Tells the dashboard that it is shown inside the application. */
export const TEAM_PANEL_UA_TOKEN = 'HVTeamPanel';
export const TEAM_PANEL_VIEWS = ['home', 'inbox', 'live_view'] as const;
export type TeamPanelView = (typeof TEAM_PANEL_VIEWS)[number];
/** The portal's names for them. */
export const TEAM_PANEL_TARGET = {
  home: 'team',
  inbox: 'team_inbox',
  live_view: 'team_live_view',
} as const satisfies Record<TeamPanelView, string>;

// What the sidebar says of a shared service, by the reason that others give. These reasons come from outside, so they
// are looked up in maps: a record would also answer to "constructor".
export type TeamItemStatus =
  | 'available'
  | 'unavailable'
  | 'no_access'
  | 'pc_offline'
  | 'pc_update'
  | 'pc_team_off'
  | 'pc_web_off'
  | 'pc_local_off'
  | 'team_suspended';

/** By the reason why the owner's computer hides its services. */
export const HIDDEN_STATUS: ReadonlyMap<string, TeamItemStatus> = new Map([
  ['team_unavailable', 'unavailable'],
  ['team_unsupported', 'pc_update'],
  ['team_device_disabled', 'pc_team_off'],
  ['web_control_disabled', 'pc_web_off'],
  ['account_suspended', 'team_suspended'],
]);
/** By the layer that keeps the member from reading; any other one reads as "no_access". */
export const LAYER_STATUS: ReadonlyMap<string, TeamItemStatus> = new Map([
  ['member', 'no_access'],
  ['pc_update', 'pc_update'],
  ['pc_team', 'pc_team_off'],
  ['pc_web', 'pc_web_off'],
  ['pc_local', 'pc_local_off'],
]);
export type TeamStreamBlock = 'team_disabled' | 'seat_inactive' | 'mfa_required' | 'suspended';
/** By the error that ended a team's live stream. */
export const STREAM_BLOCK: ReadonlyMap<string, TeamStreamBlock> = new Map([
  ['team_disabled', 'team_disabled'],
  ['team_seat_inactive', 'seat_inactive'],
  ['team_mfa_required', 'mfa_required'],
  ['account_suspended', 'suspended'],
]);

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

export const TEAM_LIMITS = {
  maxTeams: 20,
  rosterMax: 200,
  memberPinsMax: 1_000,
  /** Only the longest locks are reported: the hub is a first gate, this computer refuses a locked PIN itself. */
  memberPinLocksMax: 200,
  viewerServicesMax: 100,
  /** One more closes the oldest. */
  streamsPerTeam: 2,
  streamsPerLogin: 20,
  /** The journal of who sent what. */
  sentJournalMax: 5_000,
  sentJournalMaxAgeMs: 30 * DAY_MS,
  changedEventMinGapMs: 250,
  refreshMinGapMs: 5_000,
  blockedRecheckMs: 15 * MINUTE_MS,
  /** While the live stream connects again, its last items stay for this long. */
  staleItemsMs: MINUTE_MS,
} as const;

/** The name to show, or an empty text for one that could mislead. */
export function teamDisplayName(value: unknown, maxChars: number): string {
  const name = typeof value === 'string' ? value.trim() : '';
  return isPrintableText(name) && codePointLength(name) <= maxChars ? name : '';
}

/** The status while there is no team access at all. */
export const teamStatusOff = () => ({
  available: false,
  signedIn: false,
  pc: { enabled: false, hubSupported: null, serverEnabled: false, members: [] as never[], rosterVersion: null },
  memberOf: [] as never[],
  panel: null,
});

/** How long to wait before the live stream connects again. `random` spreads the members out, from 0 to 1. */
export function teamStreamBackoff(attempt: number, random: number): number {
  const baseMs = Math.min(30_000, 1_000 * 2 ** Math.max(0, attempt));
  const chance = Number.isFinite(random) ? Math.min(1, Math.max(0, random)) : 0;
  return Math.round(baseMs / 2 + (chance * baseMs) / 2);
}

export type TeamPinResult = { ok: true } | { ok: false; reason: string; retryAt?: string | null };
