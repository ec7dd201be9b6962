// The teams of others that this account belongs to.
import { attempt } from '../../../../shared/base/attempt';
import { TEAM_LIMITS } from '../../../../shared/sharing/team-contract';
import {
  createMemberTeam,
  type MemberTeam,
  type MemberTeamDeps,
  type MemberTeamView,
  type RevocationCause,
  type TeamMembership,
} from './member-team';
import type { TeamChannelItem } from './sidebar-items';
import type { TeamBlock } from './stream-decision';

export type MemberTeams = ReturnType<typeof createMemberTeams>;

export function createMemberTeams(deps: MemberTeamDeps) {
  const { log, onRevoked } = deps;
  // The order of insertion is the order in which `teams()` answers.
  const teams = new Map<string, MemberTeam>();

  const tellChange = () => attempt(deps.onChange, (err) => log.warn('pendengar tim anggota melempar error', { err }));
  const tellRevoked = (...news: Parameters<typeof onRevoked>) =>
    attempt(
      () => onRevoked(...news),
      (err) => log.warn('pendengar pencabutan tim melempar error', { err }),
    );
  // Each team gets the wrapped listeners, so a listener that throws ends as a warning in the log
  // and not inside the team that called it.
  const parts = { ...deps, onChange: tellChange, onRevoked: tellRevoked };

  function drop(id: string) {
    const team = teams.get(id);
    if (!team) return;
    // Read before the team is disposed of and deleted, because the news below needs its name and
    // what it showed until now.
    const { name, items, stream, blocked } = team.view();
    team.dispose();
    teams.delete(id);
    // A team that had no items, no live stream and no block goes silently.
    if (items.length > 0 || stream === 'live' || blocked) tellRevoked(id, name, 'gone');
  }

  return Object.freeze({
    setMemberships(memberships: readonly TeamMembership[] | null, { updateRequired }: { updateRequired: boolean }) {
      const listed = new Map<string, TeamMembership>();
      // Null counts as an empty list, so it drops all teams. The cut comes before duplicates are
      // sorted out, so a repeated id also uses up a place.
      for (const membership of (memberships ?? []).slice(0, TEAM_LIMITS.maxTeams)) {
        if (!listed.has(membership.team_id)) listed.set(membership.team_id, membership);
      }
      for (const id of [...teams.keys()]) if (!listed.has(id)) drop(id);

      // Clearing the map disposes of nothing: a team that is still listed is taken from this copy
      // and goes on as the same object.
      const known = new Map(teams);
      teams.clear(); // the order may be another one
      for (const [id, membership] of listed) {
        const team = known.get(id) ?? createMemberTeam(membership, parts);
        // Stored before `apply`, so a lookup by id during that call already finds the team.
        teams.set(id, team);
        team.apply(membership, updateRequired);
      }
      tellChange();
    },
    teams: (): MemberTeamView[] => [...teams.values()].map((team) => team.view()),
    team: (id: string) => teams.get(id)?.view() ?? null,
    item(teamId: string, deviceId: string, account: string): TeamChannelItem | null {
      const items = teams.get(teamId)?.view().items ?? [];
      return items.find((item) => item.deviceId === deviceId && item.account === account) ?? null;
    },
    /** Without waiting for account data. */
    reconnectNow() {
      for (const team of teams.values()) team.reconnectNow();
    },
    revoke: (id: string, block: TeamBlock | null, cause: RevocationCause) => teams.get(id)?.revoke(block, cause),
    // Unlike `drop`, this reports no revocation, only the change.
    clear() {
      for (const team of teams.values()) team.dispose();
      teams.clear();
      tellChange();
    },
  });
}
