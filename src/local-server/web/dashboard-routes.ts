// The dashboard's routes: commands for one's own computers, and a stream of how they stand.
import { stream } from 'hono/streaming';
import * as v from 'valibot';
import { HUB_COMMAND_TYPES_V040 } from '../../shared/assistant/command-types';
import type { Logins } from '../account/logins';
import type { Routes } from '../frame/front-door';
import { accountSuspended, notFound } from '../frame/refusal';
import { readBody } from '../frame/request-body';
import { ServiceName, Uuid } from '../frame/rules';
import type { Hub } from '../hub/hub';
import { mayHaveBeenSent } from '../hub/outcome';
import { listComputers } from './computers';
import type { CommandAnswer, LiveState } from './contract';
import type { Sessions } from './sessions';

export type DashboardRoutesDeps = { sessions: Sessions; logins: Pick<Logins, 'list' | 'onEnded'>; hub: Hub };

const WebCommand = v.object({
  deviceId: Uuid,
  type: v.picklist(HUB_COMMAND_TYPES_V040),
  account: v.optional(ServiceName),
  payload: v.optional(v.looseObject({}), {}),
});

export function serveDashboard(routes: Routes, { sessions, logins, hub }: DashboardRoutesDeps) {
  const isOwn = (accountId: string, deviceId: string) => hub.devices.get(deviceId)?.accountId === accountId;

  routes.post('/web/commands', async (call) => {
    const { id, status } = sessions.accountOf(call);
    const order = await readBody(call, WebCommand);
    if (status !== 'active') throw accountSuspended();
    if (!isOwn(id, order.deviceId)) throw notFound();
    const outcome = await hub.ask({ ...order, origin: 'web' });
    const answer: CommandAnswer<unknown> = outcome.ok
      ? { ok: true, result: outcome.result }
      : { ok: false, error: outcome.error, maybeSent: mayHaveBeenSent(order.type, outcome.error) };
    return call.json(answer);
  });

  // A line of JSON for each new state. With `device` and `account` it holds that inbox's lease while it is open.
  routes.get('/web/live', (call) => {
    const { id } = sessions.accountOf(call);
    const { device = '', account } = call.req.query();
    const service = isOwn(id, device) && v.is(ServiceName, account) ? account : null;
    call.header('Content-Type', 'application/x-ndjson');

    return stream(call, async (lines) => {
      let isStale = true;
      let wake = () => {};
      const notice = () => {
        isStale = true;
        wake();
      };
      const { links, inventories, inboxes, devices } = hub;
      const news = [
        links.onUp,
        links.onDown,
        inventories.onChange,
        inboxes.onChange,
        devices.onForgotten,
        logins.onEnded,
      ];
      const undo = news.map((on) => on(notice));
      if (service) undo.push(inboxes.watch(device, service));
      const leave = () => {
        for (const end of undo.splice(0)) end();
        wake();
      };
      call.env.outgoing.once('close', leave);

      // A slow reader gets the newest state when it is ready, not each one in between.
      for (let said = ''; undo.length > 0 && sessions.find(call); ) {
        isStale = false;
        const inbox = service === null ? null : inboxes.copyOf(device, service);
        const state = JSON.stringify({ computers: listComputers({ logins, hub }, id), inbox } satisfies LiveState);
        if (state !== said) await lines.writeln((said = state));
        if (!isStale && undo.length > 0) await new Promise<void>((resolve) => (wake = resolve));
      }
      leave();
    });
  });
}
