// The routes of the portal's team page: an owner's members and what is shared with them, and joining by invitation.
import type { Context } from 'hono';
import * as v from 'valibot';
import { TEAM_MEMBER_ROLES } from '../../shared/sharing/team-contract';
import type { Accounts } from '../account/accounts';
import type { Routes } from '../frame/front-door';
import { accountSuspended, notFound } from '../frame/refusal';
import { readBody } from '../frame/request-body';
import { label, ServiceName, text, Uuid } from '../frame/rules';
import type { Hub } from '../hub/hub';
import type { TeamService } from '../team/team-service';
import type { InvitationView, TeamPage } from './contract';
import type { Sessions } from './sessions';

export type TeamRoutesDeps = {
  sessions: Pick<Sessions, 'accountOf'>;
  accounts: Pick<Accounts, 'get'>;
  hub: Pick<Hub, 'devices' | 'inventories'>;
  team: TeamService;
};

const Name = v.object({ name: v.pipe(v.string(), v.trim(), label(60)) });
const Role = v.object({ role: v.picklist(TEAM_MEMBER_ROLES) });
const InvitationRule = v.object({ ...Role.entries, guest: v.optional(v.pipe(v.string(), v.trim(), text(0, 60)), '') });
const Secret = v.object({ secret: text(0, 128) });
const ShareRule = v.object({
  deviceId: Uuid,
  account: ServiceName,
  read: v.boolean(),
  send: v.boolean(),
  liveView: v.picklist(['off', 'view', 'control']),
});

export function serveTeam(
  routes: Routes,
  { sessions, accounts, hub, team: { teams, shares, access } }: TeamRoutesDeps,
) {
  function visitorOf(call: Context) {
    const account = sessions.accountOf(call);
    if (account.status !== 'active') throw accountSuspended();
    return account;
  }
  function ownTeamOf(call: Context) {
    const team = teams.ownedBy(visitorOf(call).id);
    if (!team) throw notFound();
    return team;
  }
  function memberOf(call: Context) {
    const member = teams.member(ownTeamOf(call).id, call.req.param('id') ?? '');
    if (!member) throw notFound();
    return member;
  }

  routes.get('/web/team', (call) => {
    const { id } = sessions.accountOf(call);
    const own = teams.ownedBy(id);
    return call.json<TeamPage>({
      own: own && {
        name: own.name,
        members: teams.membersOf(own.id).map((member) => ({
          ...member,
          shares: shares.list(own.id, member.id),
          sees: access.computersFor(own, member.id),
        })),
        invitations: teams.invitationsOf(own.id),
      },
      computers: hub.devices.list(id).map((device) => ({
        deviceId: device.id,
        name: device.name,
        services: (hub.inventories.of(device.id)?.services ?? []).map(({ account, name }) => ({ account, name })),
      })),
      memberOf: teams.membershipsOf(id).map(({ teamId, role, status }) => {
        const { name, ownerId } = teams.get(teamId)!;
        return { teamId, name, ownerName: accounts.get(ownerId)!.name, role, status };
      }),
    });
  });

  routes.post('/web/team', async (call) => {
    const { name } = await readBody(call, Name);
    teams.name(visitorOf(call).id, name);
    return call.json({});
  });

  routes.post('/web/team/invitations', async (call) => {
    const { role, guest } = await readBody(call, InvitationRule);
    return call.json({ secret: teams.invite(ownTeamOf(call).id, role, guest) });
  });
  routes.post('/web/team/invitations/:id/withdraw', (call) => {
    teams.withdraw(ownTeamOf(call).id, call.req.param('id'));
    return call.json({});
  });
  routes.post('/web/team/invitation', async (call) => {
    const { secret } = await readBody(call, Secret);
    const { role, team } = teams.findInvitation(secret, sessions.accountOf(call).id);
    return call.json<InvitationView>({ role, name: team.name, ownerName: accounts.get(team.ownerId)!.name });
  });
  routes.post('/web/team/join', async (call) => {
    const { secret } = await readBody(call, Secret);
    return call.json({ teamId: teams.join(secret, visitorOf(call).id).id });
  });

  routes.post('/web/team/members/:id/role', async (call) => {
    const { role } = await readBody(call, Role);
    const { teamId, id } = memberOf(call);
    teams.change(teamId, id, { role });
    return call.json({});
  });
  routes.post('/web/team/members/:id/remove', (call) => {
    const { teamId, id } = memberOf(call);
    teams.remove(teamId, id);
    return call.json({});
  });
  routes.post('/web/team/members/:id/share', async (call) => {
    const wish = await readBody(call, ShareRule);
    const { teamId, id } = memberOf(call);
    const { deviceId, account } = wish;
    if (hub.devices.get(deviceId)?.accountId !== visitorOf(call).id) throw notFound();
    const known =
      hub.inventories.of(deviceId)?.services.find((service) => service.account === account) ??
      shares.list(teamId, id).find((share) => share.deviceId === deviceId && share.account === account);
    if (!known) throw notFound();
    shares.set(teamId, id, { ...wish, service: known.service, name: known.name });
    return call.json({});
  });
}
