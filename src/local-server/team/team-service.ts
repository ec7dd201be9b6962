// Puts team access together: who is in which team, what is shared with them, and what their desktops hear of it.
import type { AccountService } from '../account/account-service';
import { isoTime } from '../frame/clock';
import type { Frame } from '../frame/frame';
import type { Routes } from '../frame/front-door';
import type { Hub } from '../hub/hub';
import type { LiveViewService } from '../live-view/live-view-service';
import { serveTeamStream } from './live-stream';
import { createShares } from './shares';
import { createTeamAccess } from './team-access';
import { createTeams } from './teams';

export type TeamServiceDeps = {
  routes: Routes;
  account: Pick<AccountService, 'accounts' | 'logins' | 'configuration'>;
  hub: Hub;
  liveView: Pick<LiveViewService, 'admitMembers' | 'review'>;
};
export type TeamService = ReturnType<typeof startTeamService>;

/**
 * Builds the parts in the order of their needs: access reads teams and shares, and the stream
 * listens to all three. There should be one set per server, since each part keeps its own event.
 */
export function startTeamService(frame: Frame, { routes, account, hub, liveView }: TeamServiceDeps) {
  const { accounts, configuration } = account;
  const teams = createTeams(frame, { accounts });
  const shares = createShares(frame);
  const access = createTeamAccess({ accounts, configuration, hub, teams, shares });
  const live = serveTeamStream(routes, frame, { account, hub, teams, shares, access });

  hub.links.announce('team');
  // Stored names follow each inventory that arrives. Without one the list is empty and the names
  // stay as they were.
  hub.inventories.onChange(({ device }) => {
    shares.noteNames(device.id, hub.inventories.of(device.id)?.services ?? []);
  });
  // Live view asks `watchableBy` who may watch, and that answer depends on memberships, shares and
  // the team switch. Hence a review on a change of each of them; without it, a right taken away
  // would go unnoticed there.
  liveView.admitMembers(access.watchableBy);
  teams.onChange(liveView.review);
  shares.onChange(liveView.review);
  configuration.onChange(liveView.review);

  return Object.freeze({
    teams,
    shares,
    access,
    live,
    /** The account's own team, and those that it belongs to, as its desktops read them. */
    factsOf(accountId: string) {
      // Members are listed without email or status. `enabled` is the server's switch and not a
      // setting of the team.
      const own = teams.ownedBy(accountId);
      return {
        team: own && {
          version: own.version,
          enabled: access.isTeamAccessOn(),
          members: teams.membersOf(own.id).map(({ id, name, role }) => ({ id, name, role })),
        },
        teams: teams.membershipsOf(accountId).map(({ teamId, role, status, joinedAt }) => {
          // Present for certain: the foreign keys delete a membership with its team, and a team
          // with its owner's account.
          const team = teams.get(teamId)!;
          const owner_name = accounts.get(team.ownerId)!.name;
          return { team_id: teamId, name: team.name, owner_name, role, status, joined_at: isoTime(joinedAt) };
        }),
      };
    },
    stop: live.stop,
  });
}
