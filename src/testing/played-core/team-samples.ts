// Team access in every state that it can be in: for tests of its screens, and for looking at them.
import {
  TEAM_BLOCK_REASONS,
  TEAM_ITEM_STATUSES,
  type TeamItem,
  type TeamMember,
  type TeamMembership,
  type TeamStatus,
} from '../../ui/state/live-resources/team-status-record';

export const sampleChannel = (account: string, more: Partial<TeamItem> = {}): TeamItem => ({
  key: `desk/${account}`,
  deviceId: 'desk',
  deviceName: 'Meja Toko',
  service: 'whatsapp',
  account,
  name: account,
  status: 'available',
  badge: 0,
  openInbox: more.status === undefined,
  liveView: more.status === undefined,
  ...more,
});

export const sampleTeam = (teamId: string, more: Partial<TeamMembership> = {}): TeamMembership => ({
  teamId,
  name: teamId,
  ownerName: 'Sari',
  role: 'agent',
  memberStatus: 'active',
  stream: 'live',
  blocked: null,
  items: [],
  unreadTotal: 0,
  ...more,
});

export const sampleMember = (name: string, more: Partial<TeamMember> = {}): TeamMember => ({
  id: name,
  name,
  role: 'agent',
  pin: 'not_set',
  pinLockedUntil: null,
  ...more,
});

export const sampleTeamStatus = (more: Partial<TeamStatus> = {}, pc: Partial<TeamStatus['pc']> = {}): TeamStatus => ({
  available: true,
  signedIn: true,
  pc: { enabled: true, hubSupported: true, serverEnabled: true, members: [], rosterVersion: 1, ...pc },
  memberOf: [],
  panel: null,
  ...more,
});

/** Each status of a tile, each block of a team, and each state of its stream. */
export const EVERY_TEAM_STATE = sampleTeamStatus(
  {
    memberOf: [
      sampleTeam('Toko Sari', {
        role: 'admin',
        items: [
          sampleChannel('Pesanan', { badge: 120 }),
          sampleChannel('Telegram', {
            service: 'telegram',
            key: 'laptop/Telegram',
            deviceId: 'laptop',
            deviceName: 'Laptop',
          }),
          ...TEAM_ITEM_STATUSES.slice(1).map((status) => sampleChannel(status, { status })),
          sampleChannel('', {
            kind: 'pc',
            key: 'old/',
            deviceId: 'old',
            name: 'PC Lama',
            service: '',
            status: 'pc_team_off',
          }),
        ],
        unreadTotal: 120,
      }),
      ...(['connecting', 'reconnecting', 'live'] as const).map((stream) => sampleTeam(stream, { stream })),
      ...TEAM_BLOCK_REASONS.map((blocked) => sampleTeam(blocked, { blocked, stream: 'blocked' })),
    ],
  },
  {
    members: [
      sampleMember('Budi'),
      sampleMember('Dewi', { role: 'admin', pin: 'set' }),
      sampleMember('', { id: 'unnamed', pin: 'locked', pinLockedUntil: '2099-01-01T10:00:00.000Z' }),
    ],
  },
);
