// The dashboard's routes: commands for one's own computers and for what a team shares, and a stream of how they stand.
import type { Context } from 'hono';
import { stream } from 'hono/streaming';
import * as v from 'valibot';
import { HUB_COMMAND_TYPES } from '../../shared/assistant/command-types';
import { attempt } from '../../shared/base/attempt';
import type { Unsubscribe } from '../../shared/base/event';
import type { AccountService } from '../account/account-service';
import type { Account } from '../account/accounts';
import type { Routes } from '../frame/front-door';
import { followState } from '../frame/newest-state';
import { accountSuspended, Refusal } from '../frame/refusal';
import { readBody } from '../frame/request-body';
import { ServiceName, Uuid } from '../frame/rules';
import type { Hub } from '../hub/hub';
import { mayHaveBeenSent } from '../hub/outcome';
import type { TeamService } from '../team/team-service';
import { listComputers } from './computers';
import type { CommandAnswer, LiveState } from './contract';
import type { Sessions } from './sessions';
import { viewSharedComputer } from './shared-computers';

export type DashboardRoutesDeps = {
  sessions: Sessions;
  account: Pick<AccountService, 'accounts' | 'logins' | 'configuration'>;
  hub: Hub;
  team: TeamService;
};

const WebCommand = v.object({
  id: v.optional(Uuid),
  deviceId: Uuid,
  type: v.picklist(HUB_COMMAND_TYPES),
  account: v.optional(ServiceName),
  payload: v.optional(v.looseObject({}), {}),
});
type WebCommand = v.InferOutput<typeof WebCommand>;

/** All that a team member may ask of somebody else's computer. */
const MEMBER_RIGHTS: Partial<Record<WebCommand['type'], 'read' | 'send'>> = {
  'conversation.read': 'read',
  'message.send': 'send',
};

export function serveDashboard(routes: Routes, { sessions, account, hub, team }: DashboardRoutesDeps) {
  const { accounts, logins, configuration } = account;
  const { teams, shares, access } = team;
  const isOwn = (accountId: string, deviceId: string) => hub.devices.get(deviceId)?.accountId === accountId;

  /** Throws unless the command's sender may give it; a team member is named to the desktop. */
  function actorOf(senderId: string, { deviceId, type, account }: WebCommand) {
    if (isOwn(senderId, deviceId)) return {};
    const right = MEMBER_RIGHTS[type];
    access.check(senderId, deviceId, account, right ?? 'read');
    if (!right) throw new Refusal(403, 'permission_denied', 'A team member may not do this.');
    return { actor: { kind: 'member', id: senderId } as const };
  }

  /** What a member has asked for may still wait at the computer, or be typed there, when the right to it ends. */
  function recall() {
    for (const { device } of hub.links.list()) {
      for (const { id, order } of hub.commands.waitingFor(device.id)) {
        const right = MEMBER_RIGHTS[order.type as WebCommand['type']] ?? 'read';
        if (order.actor && !access.isGiven(order.actor.id, device.id, order.account, right)) hub.commands.revoke(id);
      }
    }
  }
  for (const news of [teams.onChange, shares.onChange, configuration.onChange, accounts.onChange, hub.links.onUp])
    news(recall);

  routes.post('/web/commands', async (call) => {
    const order = await readBody(call, WebCommand);
    const { id, status } = sessions.accountOf(call);
    if (status !== 'active') throw accountSuspended();
    const outcome = await hub.ask({ ...order, ...actorOf(id, order), origin: 'web' });
    const answer: CommandAnswer<unknown> = outcome.ok
      ? { ok: true, result: outcome.result }
      : { ok: false, error: outcome.error, maybeSent: mayHaveBeenSent(order.type, outcome.error) };
    return call.json(answer);
  });

  const namesIn = (teamId: string) => teams.membersOf(teamId).map(({ id, name }) => [id, name] as const);

  function readOwn({ id, name }: Account): Omit<LiveState, 'inbox'> {
    const own = teams.ownedBy(id);
    const people = own ? Object.fromEntries([[id, name], ...namesIn(own.id)]) : {};
    return { computers: listComputers({ logins, hub }, id), calls: hub.calls.ofOwner(id), people, team: null };
  }

  /** Throws for somebody who gets nothing from this team now. */
  function readTeam(teamId: string, { id }: Account): Omit<LiveState, 'inbox'> {
    const { ownerId, name } = access.admit(teamId, id);
    const owner = accounts.get(ownerId)!;
    return {
      computers: access.computersFor(teams.get(teamId)!, id).map(viewSharedComputer),
      calls: [],
      people: Object.fromEntries([[ownerId, owner.name], ...namesIn(teamId)]),
      team: { name, ownerName: owner.name },
    };
  }

  // A line of JSON for each new state. With `device` and `account` it holds that inbox's lease while it may be read.
  routes.get('/web/live', (call) => {
    const visitor = sessions.accountOf(call);
    const { device = '', account, team: teamId } = call.req.query();
    const service = v.is(ServiceName, account) ? account : '';
    const read = () => (teamId ? readTeam(teamId, visitor) : readOwn(visitor));
    const mayReadInbox = () =>
      service !== '' &&
      (isOwn(visitor.id, device) ||
        attempt(
          () => access.check(visitor.id, device, service, 'read') === undefined,
          () => false,
        ));
    read();
    call.header('Content-Type', 'application/x-ndjson');

    return stream(call as Context, async (lines) => {
      const { links, inventories, inboxes, calls, devices } = hub;
      let said = '';
      let leaveInbox: Unsubscribe | null = null;

      function readInbox() {
        if (mayReadInbox()) {
          leaveInbox ??= inboxes.watch(device, service);
          return inboxes.copyOf(device, service);
        }
        leaveInbox?.();
        leaveInbox = null;
        return null;
      }

      await followState(call.env.outgoing, {
        news: [
          links.onUp,
          links.onDown,
          inventories.onChange,
          inboxes.onChange,
          calls.onChange,
          devices.onForgotten,
          logins.onEnded,
          teams.onChange,
          shares.onChange,
          configuration.onChange,
        ],
        holds: [() => leaveInbox?.()],
        async say() {
          if (!sessions.find(call)) return false;
          const state = attempt(
            () => JSON.stringify({ ...read(), inbox: readInbox() } satisfies LiveState),
            () => null, // the page asks again, and is told why
          );
          if (state !== null && state !== said) await lines.writeln((said = state));
          return state !== null;
        },
      });
    });
  });
}
