// The host's side of in-page/display-media.entry.ts: asks the core what a page may capture, and casts that to it.
import type { CaptureChoice, Page, PageMessage } from '../api';
import { CAST_MESSAGES, type CastLimits, type CastNews } from '../in-page/cast-wire';
import type { Cast, Casts } from './casts';

export type DisplayMediaDeps = {
  /** One of the application's own, so what it sends is not checked. */
  page: Page;
  casts: Pick<Casts, 'start'>;
  ask: (message: PageMessage) => Promise<CaptureChoice | null>;
};

export function serveDisplayMedia({ page, casts, ask }: DisplayMediaDeps) {
  let running = new Map<unknown, Cast>();
  const tell = (news: CastNews) => page.send(CAST_MESSAGES.news, news);

  page.handleRequest(CAST_MESSAGES.start, async (message) => {
    const [cast, limits] = message.arguments as [number, CastLimits];
    const ofDocument = running;
    const video = (await ask(message))?.video;
    if (ofDocument !== running || !video || !('page' in video) || video.page.isDestroyed) return false;
    const show = (picture: string) => tell({ cast, picture });
    const onEnded = () => running.delete(cast) && tell({ cast, picture: null });
    running.set(cast, casts.start(video.page, limits, { show, onEnded }));
    return true;
  });
  page.onMessage(CAST_MESSAGES.taken, ({ arguments: [cast] }) => running.get(cast)?.pictureTaken());
  page.onMessage(CAST_MESSAGES.limit, ({ arguments: [cast, limits] }) =>
    running.get(cast)?.setLimits(limits as CastLimits),
  );
  page.onMessage(CAST_MESSAGES.stop, ({ arguments: [cast] }) => {
    running.get(cast)?.stop();
    running.delete(cast);
  });

  function stopAll() {
    for (const cast of running.values()) cast.stop();
    running = new Map();
  }
  page.onCommitted(stopAll);
  page.onProcessGone(stopAll);
  page.onDestroyed(stopAll);
}
