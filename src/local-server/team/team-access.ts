// What a member gets to see of a team's computers, and whether they may do what they ask for.
import { attempt } from '../../shared/base/attempt';
import type { ViewerMember } from '../../shared/sharing/live-view-member';
import { TEAM_LIMITS, type TeamMemberStatus } from '../../shared/sharing/team-contract';
import type { Accounts } from '../account/accounts';
import type { Configuration } from '../account/configuration';
import { accountSuspended, notFound, Refusal } from '../frame/refusal';
import type { Hub } from '../hub/hub';
import type { InventoryService } from '../hub/inventories';
import { type ChannelAccess, decideChannelAccess, decideHidden, type HiddenReason } from './channel-access';
import type { Share, Shares } from './shares';
import type { Team, Teams } from './teams';

/** Nothing of the service but what a member may know: the owner's calls and permissions stay with the owner. */
export type SharedChannel = Pick<InventoryService, 'service' | 'account' | 'name' | 'unread'> & {
  team_access: ChannelAccess | null;
};
export type SharedComputer = {
  id: string;
  name: string;
  online: boolean;
  services_hidden_reason: HiddenReason | null;
  services: SharedChannel[];
};
export type TeamAccessDeps = {
  accounts: Pick<Accounts, 'get'>;
  configuration: Pick<Configuration, 'read'>;
  hub: Pick<Hub, 'devices' | 'links' | 'inventories'>;
  teams: Teams;
  shares: Shares;
};
export type TeamAccess = ReturnType<typeof createTeamAccess>;

/**
 * The type demands an entry for every status except active, so a new status does not compile until
 * it has a code here.
 */
const STATUS_REFUSALS: Record<Exclude<TeamMemberStatus, 'active'>, string> = {
  seat_inactive: 'team_seat_inactive',
  mfa_required: 'team_mfa_required',
  suspended: 'account_suspended',
};

/**
 * Groups by computer in the order of first appearance: shares of d1/tg, d1/wa and d2/wa become
 * [d1, [tg, wa]] and [d2, [wa]].
 */
const byComputer = (shares: Share[]) =>
  [...new Set(shares.map(({ deviceId }) => deviceId))].map(
    (id) => [id, shares.filter(({ deviceId }) => deviceId === id)] as const,
  );

export function createTeamAccess({ accounts, configuration, hub, teams, shares }: TeamAccessDeps) {
  // Read at each call, so that a change of the switch counts from the next check on.
  const isTeamAccessOn = () => configuration.read().features.team;

  /** Throws when the person gets nothing from this team. */
  function admit(teamId: string, memberId: string): Team {
    // The order of the checks decides which reason is given. Someone outside the team hears only
    // that, even while team access is off, and the status within the team comes last.
    const [team, member] = [teams.get(teamId), teams.member(teamId, memberId)];
    if (!team || !member) throw new Refusal(403, 'team_not_member', 'You are not in this team.');
    if (accounts.get(memberId)?.status !== 'active') throw accountSuspended();
    if (!isTeamAccessOn()) throw new Refusal(403, 'team_disabled', 'Team access is switched off.');
    if (member.status !== 'active') {
      throw new Refusal(403, STATUS_REFUSALS[member.status], 'You cannot use this team for now.');
    }
    return team;
  }

  // Answers a list of one computer or none, which `computersFor` flattens.
  function describeComputer(team: Team, deviceId: string, given: Share[]): SharedComputer[] {
    const device = hub.devices.get(deviceId);
    // Covers a device that is gone as well as one that belongs to another account than the team's
    // owner.
    if (device?.accountId !== team.ownerId) return [];
    const inventory = hub.inventories.of(deviceId);
    const isOnline = hub.links.of(deviceId) !== null;
    const isOwnerActive = accounts.get(team.ownerId)?.status === 'active';
    const reason = decideHidden({ isOwnerActive, isOnline, inventory });

    const services = given.flatMap((share): SharedChannel[] => {
      const { service, account, name } = share;
      // One that has just come back is about to tell. Without its channels, a member's desktop would close their pages.
      if (reason && reason !== 'team_unavailable') return [];
      // Without an inventory the share's own record has to do: its last known name, nothing
      // unread, and null for access, since the computer has not said what it allows.
      if (!inventory) return [{ service, account, name, unread: 0, team_access: null }];
      const now = inventory.services.find((one) => one.account === account);
      // The share stays stored, so the channel shows up again once the computer lists the service.
      if (!now) return [];
      const access = decideChannelAccess(share, inventory, now);
      // The number of unread messages counts as reading: 7 unread are told as 0 to a member whose
      // reading is blocked.
      return [{ service, account, name: now.name, unread: access.read ? now.unread : 0, team_access: access }];
    });
    return [{ id: deviceId, name: device.name, online: isOnline, services_hidden_reason: reason, services }];
  }

  function computersFor(team: Team, memberId: string): SharedComputer[] {
    const given = shares.list(team.id, memberId);
    return byComputer(given).flatMap(([deviceId, here]) => describeComputer(team, deviceId, here));
  }

  return Object.freeze({
    isTeamAccessOn,
    admit,
    computersFor,

    /** Throws unless the member has that right to the channel now. */
    check(memberId: string, deviceId: string, account: string | undefined, right: 'read' | 'send') {
      // Finds the team by way of the computer's owner, so the caller need not name one.
      const ownerId = hub.devices.get(deviceId)?.accountId;
      const own = ownerId && teams.ownedBy(ownerId);
      // An unknown computer and one of a team that the person is not in get the same answer, so it
      // does not tell whether the computer exists.
      if (!own || !teams.member(own.id, memberId)) throw notFound();
      const computer = computersFor(admit(own.id, memberId), memberId).find(({ id }) => id === deviceId);
      const channel = computer?.services.find((one) => one.account === account);
      // Only for a channel that was shared. One that was not gets the refusal below whether the
      // computer is connected or not.
      if (!computer?.online && channel) throw new Refusal(409, 'device_offline', 'The computer is not connected.');
      // Also refuses while a connected computer has sent no inventory, as access is null then, and
      // when no account is named, as no channel matches.
      if (!channel?.team_access?.[right]) throw new Refusal(403, 'permission_denied', 'This was not shared with you.');
    },

    /** Whether the team still gives the member that right, whatever the computer says now. */
    isGiven(memberId: string, deviceId: string, account: string | undefined, right: 'read' | 'send'): boolean {
      const own = teams.ownedBy(hub.devices.get(deviceId)?.accountId ?? '');
      if (!own) return false;
      // A refusal by `admit` becomes false here. What the desktop itself blocks does not matter,
      // because only the stored share is read.
      return attempt(
        () =>
          shares
            .list(admit(own.id, memberId).id, memberId)
            .some((share) => share.deviceId === deviceId && share.account === account && share[right]),
        () => false,
      );
    },

    /** The computers of others that this person may watch, for live view. */
    watchableBy(memberId: string): Array<{ deviceId: string; member: ViewerMember }> {
      return teams.membershipsOf(memberId).flatMap(({ teamId, status }) => {
        // Skips a team where `admit` would refuse for the membership's status or the switch, so
        // that the person's other teams still count.
        if (status !== 'active' || !isTeamAccessOn()) return [];
        const watched = shares.list(teamId, memberId).filter(({ liveView }) => liveView !== 'off');
        return byComputer(watched).map(([deviceId, given]) => {
          // What the computer lists now sorts first: the difference below is 1 when only `other`
          // is present, which moves it ahead. Equal ones keep the order of `list`, and the cut
          // then falls on services that are gone. Without an inventory the set is empty and
          // nothing moves.
          const present = new Set(hub.inventories.of(deviceId)?.services.map(({ account }) => account));
          const services = given
            .flatMap(({ account, liveView }) => (liveView === 'off' ? [] : { account, mode: liveView }))
            // A desktop takes only so many, and shares outlive their services.
            .sort((one, other) => Number(present.has(other.account)) - Number(present.has(one.account)))
            .slice(0, TEAM_LIMITS.viewerServicesMax);
          return { deviceId, member: { id: memberId, services } };
        });
      });
    },
  });
}
