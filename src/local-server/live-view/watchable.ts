// What a person may watch on one computer, or why they may not. The computer itself decides once more.
import { memberSwitchMode, type ViewerMember } from '../../shared/sharing/live-view-member';
import type { LiveViewMode } from '../../shared/sharing/live-view-vocabulary';
import type { Inventory } from '../hub/inventories';

export type Obstacle = 'desktop_offline' | 'web_control_off' | 'live_view_off' | 'no_pin' | 'pin_locked';
/** `mode` is the most that is allowed. */
export type WatchableService = { account: string; service: string; name: string; mode: LiveViewMode };
export type Watchable = { obstacle: Obstacle | null; lockedUntil: string | null; services: WatchableService[] };

export function decideWatchable(inventory: Inventory | null, member: ViewerMember | null, nowMs: number): Watchable {
  const barred = (obstacle: Obstacle, lockedUntil: string | null = null) => ({ obstacle, lockedUntil, services: [] });
  if (!inventory) return barred('desktop_offline');
  if (!inventory.web_control) return barred('web_control_off');
  const block = inventory.live_view;
  // A desktop that knows no members would take one for its owner.
  const isUnderstood = inventory.app.features?.includes(member ? 'live_view.team' : 'live_view');
  if (!block?.enabled || !isUnderstood) return barred('live_view_off');
  // A member has a PIN of their own.
  if (!member && !block.pin_set) return barred('no_pin');
  if (!member && Date.parse(block.pin_locked_until ?? '') > nowMs) return barred('pin_locked', block.pin_locked_until);

  const services = inventory.services.flatMap(({ account, service, name, live_view: allowed = 'off' }) => {
    const mode = member ? memberSwitchMode(member.services, { [account]: allowed }, account) : allowed;
    return mode && mode !== 'off' ? { account, service, name, mode } : [];
  });
  return { obstacle: null, lockedUntil: null, services };
}
