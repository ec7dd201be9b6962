// What a member can do with a shared channel at this moment, and what stands in the way. The owner's computer does not
// ask what a member was given, so these decisions are the gate.
import type { TeamAccessLayer } from '../../shared/sharing/team-contract';
import type { Inventory, InventoryService } from '../hub/inventories';
import { decideOffered } from '../live-view/watchable';
import type { Rights, Share } from './shares';

/** Why a computer that may well be there offers nothing. */
export type HiddenReason =
  'account_suspended' | 'team_unavailable' | 'team_unsupported' | 'team_device_disabled' | 'web_control_disabled';
export type ComputerFacts = { isOwnerActive: boolean; isOnline: boolean; inventory: Inventory | null };
export type ChannelAccess = Pick<Rights, 'read' | 'send'> & {
  live_view: Rights['liveView'];
  blocked: Record<'read' | 'send' | 'live_view', TeamAccessLayer | null>;
};

export function decideHidden({ isOwnerActive, isOnline, inventory }: ComputerFacts): HiddenReason | null {
  if (!isOwnerActive) return 'account_suspended';
  if (!isOnline) return null;
  if (!inventory) return 'team_unavailable'; // it has only just connected
  if (!inventory.app.features?.includes('team')) return 'team_unsupported';
  if (!inventory.team?.enabled) return 'team_device_disabled';
  return inventory.web_control ? null : 'web_control_disabled';
}

export function decideChannelAccess(share: Share, inventory: Inventory, service: InventoryService): ChannelAccess {
  const layerOf = (right: 'read' | 'send') => (!share[right] ? 'member' : service.web?.[right] ? null : 'pc_local');
  const read = layerOf('read');
  const send = layerOf('send');
  const { mode, layer } = decideLiveView(share, inventory);
  return { read: !read, send: !send, live_view: mode, blocked: { read, send, live_view: layer } };
}

function decideLiveView({ account, liveView }: Share, inventory: Inventory) {
  if (liveView === 'off') return { mode: 'off', layer: 'member' } as const;
  const { obstacle, services } = decideOffered(inventory, { id: '', services: [{ account, mode: liveView }] });
  if (obstacle) return { mode: 'off', layer: 'pc_live_view' } as const;
  const mode = services[0]?.mode;
  return mode ? { mode, layer: null } : ({ mode: 'off', layer: 'pc_local' } as const);
}
