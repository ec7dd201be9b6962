// What a signed-in desktop asks of its account.
import * as v from 'valibot';
import { PORTAL_PATHS, WEB_HANDOFF_TARGETS } from '../../shared/online/account-contract';
import { type Clock, isoTime } from '../frame/clock';
import type { Routes } from '../frame/front-door';
import { readBody } from '../frame/request-body';
import type { Accounts } from './accounts';
import type { Configuration } from './configuration';
import { ConsentRule, type DesktopReports, DiagnosticsRule } from './desktop-reports';
import type { Handoffs } from './handoffs';
import type { Logins } from './logins';

export type DesktopRoutesDeps = {
  clock: Clock;
  accounts: Pick<Accounts, 'noticesOf'>;
  logins: Pick<Logins, 'authenticate'>;
  configuration: Pick<Configuration, 'read' | 'versionsFor'>;
  handoffs: Pick<Handoffs, 'make'>;
  reports: DesktopReports;
  transferFactsOf: (loginId: string) => object;
  hubDeviceIdOf: (loginId: string) => string | null;
};

const Handoff = v.object({ target: v.picklist(WEB_HANDOFF_TARGETS) });
const MAX_DIAGNOSTICS_BYTES = 262_144;

export function serveDesktop(routes: Routes, deps: DesktopRoutesDeps) {
  const { clock, accounts, logins, configuration, handoffs, reports, hubDeviceIdOf } = deps;

  routes.get('/v1/desktop/me', (call) => {
    const { login, account } = logins.authenticate(call.req.header('Authorization'));
    const { min_supported_version, latest } = configuration.read().desktop_updates;
    return call.json({
      account,
      notices: accounts.noticesOf(account.id),
      min_supported_version,
      latest_version: new Map(Object.entries(latest)).get(login.platform) ?? null,
      desktop_client: { id: login.id, name: login.name, hub_device_id: hubDeviceIdOf(login.id) },
      ...deps.transferFactsOf(login.id),
      server_time: isoTime(clock.now()),
      config_versions: configuration.versionsFor(login.installId),
    });
  });

  routes.post('/v1/desktop/web-handoff', async (call) => {
    const { account } = logins.authenticate(call.req.header('Authorization'));
    const { target } = await readBody(call, Handoff);
    const { url, expiresAt } = handoffs.make(account.id, PORTAL_PATHS[target]);
    return call.json({ url, expires_at: isoTime(expiresAt) });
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
