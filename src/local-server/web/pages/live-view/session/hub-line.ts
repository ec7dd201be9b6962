// The viewer's line to the hub: a stream that brings the desktop's signals, and requests that carry its own.
import { LIVE_VIEW_V2 } from '../../../../../shared/sharing/live-view-limits';
import type { ViewerNews, ViewerSignal, Wish } from '../../../contract';
import { linesOf } from '../../lines';
import { ask, Refused, request } from '../../server';

export function createHubLine(wish: Wish) {
  const leaving = new AbortController();
  let sid = '';
  let sending = Promise.resolve();

  async function post(signal: ViewerSignal): Promise<void> {
    // Any other refusal means that the session is over, which the stream will tell.
    const refusal = await ask(`live-view/${sid}/signal`, signal).catch((error) => error);
    if (!(refusal instanceof Refused) || refusal.code !== 'rate_limited') return;
    await new Promise((resolve) => setTimeout(resolve, LIVE_VIEW_V2.restartQuotaWaitMs));
    if (!leaving.signal.aborted) await post(signal);
  }

  return Object.freeze({
    async *listen() {
      for await (const news of linesOf<ViewerNews>(await request('live-view', wish, leaving.signal))) {
        if (news.op === 'session') sid = news.sid;
        yield news;
      }
    },
    /** One after the other. */
    signal(signal: ViewerSignal) {
      sending = sending.then(() => post(signal));
    },
    end: () => ask(`live-view/${sid}/end`, {}).catch(() => leaving.abort()),
    leave: () => leaving.abort(),
  });
}
