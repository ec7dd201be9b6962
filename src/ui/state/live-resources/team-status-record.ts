// Checks the status of team access. Parts of it come from other computers, so what breaks a rule is left out piece by
// piece, and lists have an end.
import { isRecord } from '../../../shared/base/identifiers';
import {
  TEAM_LIMITS,
  TEAM_MEMBER_ROLES,
  TEAM_MEMBER_STATUSES,
  TEAM_PANEL_VIEWS,
  type TeamItemStatus,
  type TeamMemberRole,
  type TeamMemberStatus,
  type TeamPanelView,
  teamStatusOff,
} from '../../../shared/sharing/team-contract';

export type TeamMember = {
  id: string;
  name: string;
  role: TeamMemberRole;
  pin: (typeof PIN_STATES)[number];
  pinLockedUntil: string | null;
};
/** A service that somebody shares, or the whole computer while its services cannot be reached. */
export type TeamItem = {
  status: Exclude<TeamItemStatus, 'no_access'>;
  deviceId: string;
  /** The service's id on that computer; empty for a computer. */
  account: string;
  key: string;
  deviceName: string;
  service: string;
  name: string;
  badge: number;
  openInbox: boolean;
  liveView: boolean;
  kind?: 'pc';
};
export type TeamMembership = {
  teamId: string;
  name: string;
  ownerName: string | null;
  role: TeamMemberRole;
  memberStatus: TeamMemberStatus;
  stream: (typeof STREAM_STATES)[number];
  blocked: (typeof TEAM_BLOCK_REASONS)[number] | null;
  items: readonly TeamItem[];
  unreadTotal: number;
};
export type TeamPanel = {
  teamId: string;
  view: TeamPanelView;
  state: (typeof PANEL_STATES)[number];
  deviceId: string | null;
  account: string | null;
};
export type TeamStatus = {
  available: boolean;
  signedIn: boolean;
  pc: {
    enabled: boolean;
    hubSupported: boolean | null;
    serverEnabled: boolean;
    members: readonly TeamMember[];
    rosterVersion: number | null;
  };
  memberOf: readonly TeamMembership[];
  panel: TeamPanel | null;
};

const PIN_STATES = ['set', 'not_set', 'locked'] as const;
const STREAM_STATES = ['connecting', 'live', 'reconnecting', 'blocked'] as const;
export const TEAM_BLOCK_REASONS = [
  'team_disabled',
  'seat_inactive',
  'mfa_required',
  'suspended',
  'update_required',
  'error',
] as const;
const PANEL_STATES = ['loading', 'ready', 'error'] as const;
export const TEAM_ITEM_STATUSES = [
  'available',
  'pc_offline',
  'pc_update',
  'pc_team_off',
  'pc_web_off',
  'pc_local_off',
  'team_suspended',
  'unavailable',
] as const;

const ID_MAX = 64;
const NAME_MAX = 200;
const KEY_MAX = 160;
const TIME_MAX = 40;

const textOf = (value: unknown, max: number) => (typeof value === 'string' && value.length <= max ? value : null);
const idOf = (value: unknown, max = ID_MAX) => textOf(value, max) || null; // an empty one names nothing
const oneOf = <Value>(values: readonly Value[], value: unknown) => values.find((known) => known === value) ?? null;

const listOf = <Entry>(value: unknown, parse: (raw: unknown) => Entry | null): Entry[] =>
  Array.isArray(value) ? value.flatMap((raw) => parse(raw) ?? []) : [];

function sanitizeTeamMember(raw: unknown): TeamMember | null {
  if (!isRecord(raw)) return null;
  const id = idOf(raw['id']);
  const role = oneOf(TEAM_MEMBER_ROLES, raw['role']);
  const pin = oneOf(PIN_STATES, raw['pin']);
  if (!id || !role || !pin) return null;
  return {
    id,
    role,
    pin,
    name: textOf(raw['name'], NAME_MAX) ?? '',
    pinLockedUntil: textOf(raw['pinLockedUntil'], TIME_MAX),
  };
}

function sanitizeTeamItem(raw: unknown): TeamItem | null {
  if (!isRecord(raw)) return null;
  const isComputer = raw['kind'] === 'pc';
  const status = oneOf(TEAM_ITEM_STATUSES, raw['status']);
  const deviceId = idOf(raw['deviceId']);
  const key = idOf(raw['key'], KEY_MAX);
  const account = isComputer ? '' : idOf(raw['account']);
  if (!status || !deviceId || !key || account === null) return null;
  if (isComputer && status === 'available') return null; // then its services are listed instead

  const isOpen = status === 'available';
  const deviceName = textOf(raw['deviceName'], NAME_MAX) ?? '';
  const badge = raw['badge'];
  return {
    status,
    deviceId,
    account,
    key,
    deviceName,
    service: isComputer ? '' : (textOf(raw['service'], ID_MAX) ?? 'custom'),
    name: textOf(raw['name'], NAME_MAX) ?? (isComputer ? deviceName : account),
    badge: isOpen && typeof badge === 'number' && Number.isFinite(badge) && badge > 0 ? Math.floor(badge) : 0,
    openInbox: isOpen && raw['openInbox'] === true,
    liveView: isOpen && raw['liveView'] === true,
    ...(isComputer && { kind: 'pc' }),
  };
}

function sanitizeTeamMembership(raw: unknown): TeamMembership | null {
  if (!isRecord(raw)) return null;
  const teamId = idOf(raw['teamId']);
  const role = oneOf(TEAM_MEMBER_ROLES, raw['role']);
  const blocked = oneOf(TEAM_BLOCK_REASONS, raw['blocked']);
  if (!teamId || !role || (blocked === null && (raw['blocked'] ?? null) !== null)) return null;
  const items = blocked ? [] : listOf(raw['items'], sanitizeTeamItem);
  return {
    teamId,
    role,
    blocked,
    items,
    name: textOf(raw['name'], NAME_MAX) ?? '',
    ownerName: textOf(raw['ownerName'], NAME_MAX),
    memberStatus: oneOf(TEAM_MEMBER_STATUSES, raw['memberStatus']) ?? 'active',
    stream: oneOf(STREAM_STATES, raw['stream']) ?? 'connecting',
    unreadTotal: items.reduce((total, { badge }) => total + badge, 0),
  };
}

function sanitizeTeamPanel(raw: unknown): TeamPanel | null {
  if (!isRecord(raw)) return null;
  const teamId = idOf(raw['teamId']);
  const view = oneOf(TEAM_PANEL_VIEWS, raw['view']);
  const state = oneOf(PANEL_STATES, raw['state']);
  if (!teamId || !view || !state) return null;
  return { teamId, view, state, deviceId: textOf(raw['deviceId'], ID_MAX), account: textOf(raw['account'], ID_MAX) };
}

export function sanitizeTeamStatus(raw: unknown): TeamStatus {
  if (!isRecord(raw) || raw['available'] !== true) return teamStatusOff();
  const pc = isRecord(raw['pc']) ? raw['pc'] : {};
  return {
    available: true,
    signedIn: raw['signedIn'] === true,
    pc: {
      enabled: pc['enabled'] === true,
      hubSupported: oneOf([true, false], pc['hubSupported']),
      serverEnabled: pc['serverEnabled'] === true,
      members: listOf(pc['members'], sanitizeTeamMember).slice(0, TEAM_LIMITS.rosterMax),
      rosterVersion: typeof pc['rosterVersion'] === 'number' ? pc['rosterVersion'] : null,
    },
    memberOf: listOf(raw['memberOf'], sanitizeTeamMembership).slice(0, TEAM_LIMITS.maxTeams),
    panel: sanitizeTeamPanel(raw['panel']),
  };
}
