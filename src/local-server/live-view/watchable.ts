// What a person may watch on one computer, or why they may not. The computer itself decides once more.
import { memberSwitchMode, type ViewerMember } from '../../shared/sharing/live-view-member';
import type { LiveViewMode } from '../../shared/sharing/live-view-vocabulary';
import type { Inventory } from '../hub/inventories';

export type Obstacle =
  'desktop_offline' | 'web_control_off' | 'live_view_off' | 'team_off' | 'no_pin' | 'no_member_pin' | 'pin_locked';
/** `mode` is the most that is allowed. */
export type WatchableService = { account: string; service: string; name: string; mode: LiveViewMode };
export type Watchable = { obstacle: Obstacle | null; lockedUntil: string | null; services: WatchableService[] };

const barred = (obstacle: Obstacle, lockedUntil: string | null = null) => ({ obstacle, lockedUntil, services: [] });

/** What somebody with a PIN may watch. */
export function decideOffered(inventory: Inventory | null, member: ViewerMember | null): Watchable {
  if (!inventory) return barred('desktop_offline');
  if (!inventory.web_control) return barred('web_control_off');
  // A desktop that knows no members would take one for its owner.
  const isUnderstood = inventory.app.features?.includes(member ? 'live_view.team' : 'live_view');
  if (!inventory.live_view?.enabled || !isUnderstood) return barred('live_view_off');
  if (member && !inventory.team?.enabled) return barred('team_off');

  const services = inventory.services.flatMap(({ account, service, name, live_view: allowed = 'off' }) => {
    const mode = member ? memberSwitchMode(member.services, { [account]: allowed }, account) : allowed;
    return mode && mode !== 'off' ? { account, service, name, mode } : [];
  });
  return { obstacle: null, lockedUntil: null, services };
}

export function decideWatchable(inventory: Inventory | null, member: ViewerMember | null, nowMs: number): Watchable {
  const offered = decideOffered(inventory, member);
  if (!inventory || offered.obstacle) return offered;
  const { isSet, lockedUntil = null } = member ? memberPin(inventory, member) : ownerPin(inventory);
  if (!isSet) return barred(member ? 'no_member_pin' : 'no_pin');
  return Date.parse(lockedUntil ?? '') > nowMs ? barred('pin_locked', lockedUntil) : offered;
}

const ownerPin = ({ live_view: block }: Inventory) => ({
  isSet: block?.pin_set === true,
  lockedUntil: block?.pin_locked_until,
});
const memberPin = ({ team }: Inventory, { id }: ViewerMember) => ({
  isSet: team?.member_pins.includes(id) === true,
  lockedUntil: team?.member_pin_locks.find((lock) => lock.id === id)?.until,
});
