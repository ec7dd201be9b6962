// What the sidebar shows of a team: a tile for each channel, or one for a computer that shows none of its own.
import { HIDDEN_STATUS, LAYER_STATUS, type TeamItemStatus } from '../../../../shared/sharing/team-contract';
import type { TeamChannel, TeamComputer, TeamStreamState } from './stream-events';

export type TeamChannelItem = {
  key: string;
  deviceId: string;
  deviceName: string;
  service: string;
  /** The service's id on that computer; empty for a computer. */
  account: string;
  name: string;
  status: TeamItemStatus;
  badge: number;
  openInbox: boolean;
  liveView: boolean;
  /**
   * Set only on the tile of a computer, and absent, not false, on a channel.
   */
  kind?: 'pc';
};

export const TEAM_SIDEBAR_ITEMS_MAX = 300;
const UNREAD_MAX = 1_000_000;
/**
 * Ignores case and accents and compares digits as numbers, so `Desk 2` comes before `desk 10`.
 */
const byName = new Intl.Collator('id', { sensitivity: 'base', numeric: true });

type ComputerFacts = Pick<TeamComputer, 'online' | 'services_hidden_reason'>;
type ChannelFacts = Pick<TeamChannel, 'unread' | 'team_access'>;

/**
 * The order decides which reason wins: hidden, then offline, then access. A channel without access
 * on an offline computer is therefore `pc_offline` and keeps its tile, while online it would be
 * `no_access` and get none.
 */
function decideStatus({ online, services_hidden_reason: reason }: ComputerFacts, access: ChannelFacts['team_access']) {
  if (reason !== null) return HIDDEN_STATUS.get(reason) ?? 'unavailable';
  if (!online) return 'pc_offline';
  if (!access) return 'no_access';
  return access.read ? 'available' : (LAYER_STATUS.get(access.blocked.read ?? '') ?? 'no_access');
}

export function teamSidebarItemState(computer: ComputerFacts, { unread, team_access: access }: ChannelFacts) {
  const status = decideStatus(computer, access);
  const isOpen = status === 'available';
  return {
    status,
    badge: isOpen ? unread : 0,
    open_inbox: isOpen,
    live_view: isOpen && access !== null && access.live_view !== 'off',
  };
}

function itemOf(computer: TeamComputer, channel: TeamChannel | null): TeamChannelItem {
  // A computer's own tile has no channel facts, and the placeholder does no harm: such a tile
  // exists only with a hidden reason, which is decided first.
  const state = teamSidebarItemState(computer, channel ?? { unread: 0, team_access: null });
  return {
    key: `${computer.id}/${channel?.account ?? ''}`,
    deviceId: computer.id,
    deviceName: computer.name,
    service: channel?.service ?? '',
    account: channel?.account ?? '',
    name: channel ? channel.name : computer.name,
    status: state.status,
    badge: state.badge,
    openInbox: state.open_inbox,
    liveView: state.live_view,
    ...(!channel && { kind: 'pc' }),
  };
}

export function teamSidebarSnapshot({ devices }: Pick<TeamStreamState, 'devices'>) {
  // Sorts a copy, so the received state keeps its order. The id settles equal names, which keeps
  // tiles from changing places between states.
  const computers = [...devices].sort(
    (one, other) => byName.compare(one.name, other.name) || (one.id < other.id ? -1 : 1),
  );
  const items = new Map<string, TeamChannelItem>();
  for (const computer of computers) {
    const isNote = computer.services_hidden_reason !== null && computer.services.length === 0;
    for (const channel of isNote ? [null] : computer.services) {
      const item = itemOf(computer, channel);
      // Leaves only the inner loop; later computers then stop at their first item, so the map
      // never exceeds the maximum.
      if (items.size >= TEAM_SIDEBAR_ITEMS_MAX) break;
      // The first of two equal keys wins, and a dropped item takes no place.
      if (item.status !== 'no_access' && !items.has(item.key)) items.set(item.key, item);
    }
  }
  const unread = [...items.values()].reduce((total, { badge }) => total + badge, 0);
  return { items: [...items.values()], unreadTotal: Math.min(UNREAD_MAX, unread) };
}
