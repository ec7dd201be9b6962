// The host's side of in-page/display-media.entry.ts: asks the core what a page may capture, and casts that to it.
import type { CaptureChoice, Page, PageMessage } from '../api';
import { CAST_MESSAGES, type CastLimits, type CastNews } from '../in-page/cast-wire';
import type { Cast, Casts } from './casts';
import type { Screens } from './screens';

export type DisplayMediaDeps = {
  page: Page;
  casts: Pick<Casts, 'start'>;
  screens: Pick<Screens, 'cast'>;
  ask: (message: PageMessage) => Promise<CaptureChoice | null>;
};

export function serveDisplayMedia({ page, casts, screens, ask }: DisplayMediaDeps) {
  let running = new Map<unknown, { cast: Cast; tellCore: () => void }>();

  page.handleRequest(CAST_MESSAGES.start, async (message) => {
    const [number, limits] = message.arguments as [number, CastLimits];
    const ofDocument = running;
    const choice = await ask(message);
    if (!choice) return false;
    const { video, signal, onEnded: tellCore = () => {} } = choice;
    if (ofDocument !== running || signal?.aborted || ('page' in video && video.page.isDestroyed)) {
      tellCore();
      return false;
    }
    const tellPage = (news: CastNews) => page.send(CAST_MESSAGES.news, news, message.frame ?? undefined);
    const end = () => running.delete(number) && tellPage({ cast: number, picture: null });
    const receiver = {
      show: (picture: string) => tellPage({ cast: number, picture }),
      onEnded: () => end() && tellCore(),
    };
    const cast = 'page' in video ? casts.start(video.page, limits, receiver) : screens.cast(video, limits, receiver);
    running.set(number, { cast, tellCore });
    signal?.addEventListener('abort', () => {
      cast.stop();
      end();
    });
    return true;
  });
  page.onMessage(CAST_MESSAGES.taken, ({ arguments: [number] }) => running.get(number)?.cast.pictureTaken());
  page.onMessage(CAST_MESSAGES.limit, ({ arguments: [number, limits] }) =>
    running.get(number)?.cast.setLimits(limits as CastLimits),
  );
  page.onMessage(CAST_MESSAGES.stop, ({ arguments: [number] }) => {
    const stopped = running.get(number);
    running.delete(number);
    stopped?.cast.stop();
    stopped?.tellCore();
  });

  function stopAll() {
    const stopped = [...running.values()];
    running = new Map();
    for (const { cast, tellCore } of stopped) {
      cast.stop();
      tellCore();
    }
  }
  page.onCommitted(stopAll);
  page.onProcessGone(stopAll);
  page.onDestroyed(stopAll);
}
