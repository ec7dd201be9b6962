// What a signed-in desktop asks of its account.
import * as v from 'valibot';
import { PORTAL_PATHS, WEB_HANDOFF_TARGETS } from '../../shared/online/account-contract';
import { TEAM_PANEL_TARGET } from '../../shared/sharing/team-contract';
import { teamPanelPath } from '../../shared/sharing/team-dashboard';
import { userOf } from '../frame/caller';
import { type Clock, isoTime } from '../frame/clock';
import type { Routes } from '../frame/front-door';
import { readBody } from '../frame/request-body';
import { matching, ServiceName, Uuid } from '../frame/rules';
import type { Accounts } from './accounts';
import type { Configuration } from './configuration';
import { ConsentRule, type DesktopReports, DiagnosticsRule } from './desktop-reports';
import type { Handoffs } from './handoffs';
import type { LocalOwner } from './local-owner';
import type { Logins } from './logins';

/** What team access adds to an account. `admit` throws for somebody who is not in the team. */
export type TeamFacts = {
  factsOf: (accountId: string) => object;
  admit: (teamId: string, accountId: string) => unknown;
};
export type DesktopRoutesDeps = {
  clock: Clock;
  accounts: Pick<Accounts, 'noticesOf' | 'passwordHashOf'>;
  logins: Pick<Logins, 'authenticate'>;
  configuration: Pick<Configuration, 'read' | 'versionsFor'>;
  handoffs: Pick<Handoffs, 'make'>;
  owner: Pick<LocalOwner, 'mayAdopt'>;
  reports: DesktopReports;
  transferFactsOf: (loginId: string) => object;
  hubDeviceIdOf: (loginId: string) => string | null;
  team: TeamFacts;
};

const Handoff = v.variant('target', [
  v.object({ target: v.picklist(WEB_HANDOFF_TARGETS) }),
  v.object({ target: v.literal(TEAM_PANEL_TARGET.home), team_id: Uuid }),
  v.object({
    target: v.picklist([TEAM_PANEL_TARGET.inbox, TEAM_PANEL_TARGET.live_view]),
    team_id: Uuid,
    device_id: Uuid,
    account: ServiceName,
  }),
]);
const Adoption = v.object({ data_owner: matching(/^[\w-]{43}$/) });
const MAX_DIAGNOSTICS_BYTES = 262_144;

export function serveDesktop(routes: Routes, deps: DesktopRoutesDeps) {
  const { clock, accounts, logins, configuration, handoffs, owner, reports, hubDeviceIdOf, team } = deps;

  routes.get('/v1/desktop/me', (call) => {
    const { login, account } = logins.authenticate(call.req.header('Authorization'));
    const { min_supported_version, latest } = configuration.read().desktop_updates;
    return call.json({
      account,
      has_password: accounts.passwordHashOf(account.id) !== null,
      notices: accounts.noticesOf(account.id),
      min_supported_version,
      latest_version: new Map(Object.entries(latest)).get(login.platform) ?? null,
      desktop_client: { id: login.id, name: login.name, hub_device_id: hubDeviceIdOf(login.id) },
      ...deps.transferFactsOf(login.id),
      ...team.factsOf(account.id),
      server_time: isoTime(clock.now()),
      config_versions: configuration.versionsFor(login.installId),
    });
  });

  routes.post('/v1/desktop/web-handoff', async (call) => {
    const wish = await readBody(call, Handoff);
    const { account } = logins.authenticate(call.req.header('Authorization')); // it may have ended while the body came
    if ('team_id' in wish) team.admit(wish.team_id, account.id);
    const path = 'team_id' in wish ? teamPanelPath(wish) : PORTAL_PATHS[wish.target];
    const { url, expiresAt } = handoffs.make(account.id, path, { user: await userOf(call) });
    return call.json({ url, expires_at: isoTime(expiresAt) });
  });

  routes.post('/v1/desktop/data-adoption', async (call) => {
    const { login, account } = logins.authenticate(call.req.header('Authorization'));
    const { data_owner: dataOwner } = await readBody(call, Adoption);
    const caller = { user: await userOf(call), installId: login.installId };
    return call.json({ allowed: owner.mayAdopt(account, caller, dataOwner) });
  });

  routes.post('/v1/desktop/consents', async (call) => {
    const { account } = logins.authenticate(call.req.header('Authorization'));
    return call.json(reports.addConsent(account.id, await readBody(call, ConsentRule)), 201);
  });

  routes.post('/v1/desktop/diagnostics', async (call) => {
    const { account } = logins.authenticate(call.req.header('Authorization'));
    const { events } = await readBody(call, DiagnosticsRule, MAX_DIAGNOSTICS_BYTES);
    reports.addDiagnostics(account.id, events);
    return call.json({ accepted: events.length, dropped: 0 }, 202);
  });
}
