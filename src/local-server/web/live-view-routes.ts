// The viewer's routes: what can be watched, a stream that is the session, and the viewer's signals.
import type { Context } from 'hono';
import * as v from 'valibot';
import { LIVE_VIEW_LIMITS } from '../../shared/sharing/live-view-limits';
import { LIVE_VIEW_MODES } from '../../shared/sharing/live-view-vocabulary';
import type { Routes } from '../frame/front-door';
import { accountSuspended, notFound } from '../frame/refusal';
import { readBody } from '../frame/request-body';
import { ServiceName, Uuid } from '../frame/rules';
import type { LiveViewService } from '../live-view/live-view-service';
import { ViewerSignalRule } from '../live-view/signals';
import type { LiveViewOverview } from './contract';
import type { Sessions } from './sessions';

export type LiveViewRoutesDeps = { sessions: Sessions; liveView: LiveViewService };

const WishRule = v.object({ deviceId: Uuid, account: ServiceName, mode: v.picklist(LIVE_VIEW_MODES) });
/** Leaves room for the frame around it. */
const MAX_SIGNAL_BYTES = LIVE_VIEW_LIMITS.frameMaxBytes - 256;

export function serveLiveView(routes: Routes, { sessions, liveView }: LiveViewRoutesDeps) {
  sessions.onEnded(liveView.review);

  function sessionOf(call: Context) {
    sessions.accountOf(call);
    const session = liveView.find(call.req.param('sid') ?? '', sessions.idOf(call));
    if (!session) throw notFound();
    return session;
  }

  routes.get('/web/live-view', (call) => {
    const { id } = sessions.accountOf(call);
    return call.json<LiveViewOverview>({ computers: liveView.listComputers(id), past: liveView.listPast(id) });
  });

  // A line of JSON for each piece of news. The viewer is there for as long as this stream is open.
  routes.post('/web/live-view', async (call) => {
    const wish = await readBody(call, WishRule);
    const { id: accountId, status } = sessions.accountOf(call);
    if (status !== 'active') throw accountSuspended();
    const viewer = {
      accountId,
      browserId: sessions.idOf(call),
      userAgent: call.req.header('User-Agent') ?? '',
      isSignedIn: () => sessions.find(call) !== null,
    };
    const { readable, writable } = new TransformStream();
    const lines = writable.getWriter();
    const { outgoing } = call.env;
    const left = new Promise((resolve) => (outgoing.closed ? resolve(null) : outgoing.once('close', resolve)));

    const session = await liveView.start(viewer, wish, (news) => {
      lines.write(Buffer.from(`${JSON.stringify(news)}\n`)).catch(() => {}); // the viewer has left
      if (news.op === 'end') lines.close().catch(() => {});
    });
    void left.then(() => session.end('viewer_left'));
    return call.body(readable, 200, { 'Content-Type': 'application/x-ndjson' });
  });

  routes.post('/web/live-view/:sid/signal', async (call) => {
    const signal = await readBody(call, ViewerSignalRule, MAX_SIGNAL_BYTES);
    sessionOf(call).fromViewer(signal);
    return call.json({});
  });

  routes.post('/web/live-view/:sid/end', (call) => {
    sessionOf(call).end('ended_from_web');
    return call.json({});
  });
}
