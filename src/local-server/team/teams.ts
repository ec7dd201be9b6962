// Teams: an account may own one, and lets people in by links that work once. What they may do there is in shares.ts.
import { randomUUID } from 'node:crypto';
import { createEvent } from '../../shared/base/event';
import type { TeamMemberRole, TeamMemberStatus } from '../../shared/sharing/team-contract';
import type { Accounts } from '../account/accounts';
import { DAY_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { Refusal } from '../frame/refusal';
import { digestOf, newSecret } from '../frame/secrets';

/**
 * `version` goes up with each change that `tell` announces.
 */
export type Team = { id: string; ownerId: string; name: string; version: number };
/** `id` is the person's account. */
export type Member = {
  id: string;
  teamId: string;
  name: string;
  email: string;
  role: TeamMemberRole;
  status: TeamMemberStatus;
  joinedAt: number;
};
/** `guest`: whom the owner has made it for, in their own words. */
export type Invitation = { id: string; role: TeamMemberRole; guest: string; expiresAt: number };
export type TeamsDeps = { accounts: Pick<Accounts, 'onRemoving' | 'announce'> };
export type Teams = ReturnType<typeof createTeams>;

/**
 * Counted from the moment the invitation is made.
 */
const INVITATION_MS = 7 * DAY_MS;
const MAX_MEMBERS = 200;
const MAX_TEAMS = 20;
const SELECT_TEAM = 'SELECT id, ownerId, name, version FROM teams';
/**
 * Name and email come from the account, so a person who changes them shows up changed in every
 * team. Both tables have a status, hence the prefix.
 */
const SELECT_MEMBER = `SELECT memberId AS id, teamId, name, email, role, team_members.status, joinedAt
  FROM team_members JOIN accounts ON accounts.id = memberId`;

export function createTeams({ database, clock, onError }: Frame, { accounts }: TeamsDeps) {
  // UNIQUE on `ownerId` holds an account to one team, and `ownedBy` and `name` rely on it. Members
  // and invitations go with their team.
  database.migrate('teams', [
    `CREATE TABLE teams (
      id TEXT PRIMARY KEY, ownerId TEXT NOT NULL UNIQUE REFERENCES accounts ON DELETE CASCADE, name TEXT NOT NULL,
      version INTEGER NOT NULL);
    CREATE TABLE team_members (
      teamId TEXT NOT NULL REFERENCES teams ON DELETE CASCADE,
      memberId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, role TEXT NOT NULL, status TEXT NOT NULL,
      joinedAt INTEGER NOT NULL, PRIMARY KEY (teamId, memberId));
    CREATE TABLE team_invitations (
      id TEXT PRIMARY KEY, digest TEXT NOT NULL UNIQUE, teamId TEXT NOT NULL REFERENCES teams ON DELETE CASCADE,
      role TEXT NOT NULL, expiresAt INTEGER NOT NULL)`,
    "ALTER TABLE team_invitations ADD COLUMN guest TEXT NOT NULL DEFAULT ''",
    'ALTER TABLE team_invitations ADD COLUMN usedBy TEXT',
  ]);
  const changed = createEvent<void>(onError);

  const get = (id: string) => database.get<Team>(`${SELECT_TEAM} WHERE id = ?`, id);
  const ownedBy = (accountId: string) => database.get<Team>(`${SELECT_TEAM} WHERE ownerId = ?`, accountId);
  const membersOf = (teamId: string) =>
    database.all<Member>(`${SELECT_MEMBER} WHERE teamId = ? ORDER BY team_members.rowid`, teamId);
  const member = (teamId: string, id: string) =>
    database.get<Member>(`${SELECT_MEMBER} WHERE teamId = ? AND memberId = ?`, teamId, id);
  const membershipsOf = (id: string) =>
    database.all<Member>(`${SELECT_MEMBER} WHERE memberId = ? ORDER BY team_members.rowid`, id);

  /** The desktops of all who see the change read their account again. */
  function tell(teamId: string, ...alsoTold: string[]) {
    // The version rises before anyone is told, so that listeners read the new one.
    database.run('UPDATE teams SET version = version + 1 WHERE id = ?', teamId);
    changed.emit();
    const team = get(teamId);
    // Those in `alsoTold` are named by the caller because a removed member can no longer be found
    // through the team. The set keeps an account from being told twice.
    for (const id of new Set([...(team ? [team.ownerId] : []), ...alsoTold])) accounts.announce(id);
  }

  function remove(teamId: string, memberId: string) {
    const sql = 'DELETE FROM team_members WHERE teamId = ? AND memberId = ?';
    // Only when a row was really deleted: removing someone a second time raises no version and
    // tells nobody.
    if (database.run(sql, teamId, memberId) > 0) tell(teamId, memberId);
  }

  /** Whoever has joined by it finds it as before: the answer that told them so may have been lost. */
  function findInvitation(secret: string, accountId: string) {
    const found = database.get<Invitation & { teamId: string; usedBy: string | null }>(
      'SELECT id, teamId, role, guest, usedBy FROM team_invitations WHERE digest = ? AND expiresAt > ?',
      digestOf(secret),
      clock.now(),
    );
    // If A has used it and is still a member, A finds it again. For B it is over, and for A too
    // once removed, so an old link does not let anyone back in.
    const isOver = found?.usedBy && !(found.usedBy === accountId && member(found.teamId, accountId));
    // Unknown, expired and used ones are refused alike, so the answer does not tell which it was.
    if (!found || isOver) {
      throw new Refusal(404, 'invitation_used', 'This invitation was used, withdrawn or has expired.');
    }
    return { ...found, team: get(found.teamId)! };
  }

  // Each membership is removed singly, though the cascades would delete the rows too: they would
  // do so silently, and the desktops of the others would not hear of it.
  accounts.onRemoving((accountId) => {
    const own = ownedBy(accountId);
    for (const { id } of own ? membersOf(own.id) : []) remove(own!.id, id);
    for (const { teamId } of membershipsOf(accountId)) remove(teamId, accountId);
  });

  return Object.freeze({
    get,
    ownedBy,
    membersOf,
    member,
    membershipsOf,
    /** Makes the account's team, or gives it another name. */
    name(ownerId: string, name: string) {
      const own = ownedBy(ownerId);
      // Starts at 1 and is already 2 when this method returns, because `tell` below raises it.
      if (!own) database.insert('teams', { id: randomUUID(), ownerId, name, version: 1 });
      else database.run('UPDATE teams SET name = ? WHERE id = ?', name, own.id);
      const { id } = ownedBy(ownerId)!;
      // The name is shown to all members, so they are told as well as the owner.
      tell(id, ...membersOf(id).map((one) => one.id));
      return id;
    },
    change(teamId: string, memberId: string, patch: Partial<Pick<Member, 'role' | 'status'>>) {
      const before = member(teamId, memberId);
      // Nobody to change, so nothing is announced either.
      if (!before) return;
      // Fields that the patch leaves out keep their value: `{ status: 'mfa_required' }` does not
      // touch the role.
      const { role, status } = { ...before, ...patch };
      const sql = 'UPDATE team_members SET role = ?, status = ? WHERE teamId = ? AND memberId = ?';
      database.run(sql, role, status, teamId, memberId);
      tell(teamId, memberId);
    },
    remove,

    invitationsOf: (teamId: string) =>
      database.all<Invitation>(
        `SELECT id, role, guest, expiresAt FROM team_invitations
          WHERE teamId = ? AND usedBy IS NULL AND expiresAt > ? ORDER BY rowid`,
        teamId,
        clock.now(),
      ),
    /** Answers the secret, which is kept nowhere. */
    invite(teamId: string, role: TeamMemberRole, guest = ''): string {
      const [secret, expiresAt] = [newSecret(), clock.now() + INVITATION_MS];
      // Clears out expired invitations of all teams, used or not. There is no other clean-up in
      // this module.
      database.run('DELETE FROM team_invitations WHERE expiresAt <= ?', clock.now());
      // Only the digest is stored, so a lost link cannot be shown again and a new invitation is
      // needed.
      database.insert('team_invitations', {
        id: randomUUID(),
        digest: digestOf(secret),
        teamId,
        role,
        guest,
        expiresAt,
      });
      return secret;
    },
    // Asks for the team as well, so an id from another team deletes nothing.
    withdraw: (teamId: string, id: string) =>
      void database.run('DELETE FROM team_invitations WHERE teamId = ? AND id = ?', teamId, id),
    findInvitation,
    join(secret: string, accountId: string) {
      const { id, teamId, role, usedBy, team } = findInvitation(secret, accountId);
      // Joining again after a lost answer: the same team comes back without a second row or
      // another announcement.
      if (usedBy) return team;
      // This check and the two below come before any writing, so a refused person leaves the
      // invitation usable.
      if (team.ownerId === accountId) throw new Refusal(409, 'own_team', 'This is your own team.');
      if (member(teamId, accountId)) throw new Refusal(409, 'already_member', 'You are in this team already.');
      // With 199 members one more gets in; with 200 nobody does. The account's own team does not
      // count towards its 20.
      if (membersOf(teamId).length >= MAX_MEMBERS || membershipsOf(accountId).length >= MAX_TEAMS) {
        throw new Refusal(409, 'team_full', 'There is no room for another member, or another team.');
      }
      // Both or neither: if the second write failed alone, the invitation would be spent and
      // nobody let in.
      database.atomically(() => {
        database.run('UPDATE team_invitations SET usedBy = ? WHERE id = ?', accountId, id);
        const joined = { teamId, memberId: accountId, role, status: 'active', joinedAt: clock.now() };
        database.insert('team_members', joined);
      });
      tell(teamId, accountId);
      // Read before `tell`, so its version is one behind the stored one.
      return team;
    },
    onChange: changed.on,
  });
}
