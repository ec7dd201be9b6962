// The host's side of in-page/display-media.entry.ts: asks the core what a page may capture, and casts that to it.
import type { CaptureChoice, Frame, Page, PageMessage } from '../../api';
import { CAST_MESSAGES, type CastLimits, type CastNews } from '../../in-page/cast-wire';
import type { Cast, Casts } from './casts';
import type { Screens } from './screens';

export type DisplayMediaDeps = {
  page: Page;
  casts: Pick<Casts, 'start'>;
  screens: Pick<Screens, 'cast'>;
  ask: (message: PageMessage) => Promise<CaptureChoice | null>;
};

export function serveDisplayMedia({ page, casts, screens, ask }: DisplayMediaDeps) {
  const running = new Map<unknown, { cast: Cast; frame: Frame | null; tellCore: () => void }>();
  let documents = 0;

  /** Null: it has ended before. */
  function end(number: unknown) {
    const ended = running.get(number) ?? null;
    running.delete(number);
    ended?.cast.stop();
    return ended;
  }
  function endAll(isMeant: (frame: Frame | null) => boolean = () => true) {
    for (const [number, { frame }] of [...running]) if (isMeant(frame)) end(number)?.tellCore();
  }

  page.handleRequest(CAST_MESSAGES.start, async (message) => {
    const { frame } = message;
    const [number, limits] = message.arguments as [number, CastLimits];
    const document = documents;
    const choice = await ask(message);
    if (!choice) return false;
    const { video, signal, onEnded: tellCore = () => {} } = choice;
    const isSourceGone = 'page' in video && video.page.isDestroyed;
    if (document !== documents || frame?.isDetached || isSourceGone || signal?.aborted) {
      tellCore();
      return false;
    }
    const tellPage = (news: CastNews) => page.send(CAST_MESSAGES.news, news, frame ?? undefined);
    const receiver = {
      show: (picture: string) => tellPage({ cast: number, picture }),
      onEnded() {
        tellPage({ cast: number, picture: null });
        end(number)?.tellCore();
      },
    };
    const cast = 'page' in video ? casts.start(video.page, limits, receiver) : screens.cast(video, limits, receiver);
    running.set(number, { cast, frame, tellCore });
    signal?.addEventListener('abort', () => {
      if (end(number)) tellPage({ cast: number, picture: null });
    });
    return true;
  });
  page.onMessage(CAST_MESSAGES.taken, ({ arguments: [number] }) => running.get(number)?.cast.pictureTaken());
  page.onMessage(CAST_MESSAGES.limit, ({ arguments: [number, limits] }) =>
    running.get(number)?.cast.setLimits(limits as CastLimits),
  );
  page.onMessage(CAST_MESSAGES.stop, ({ arguments: [number] }) => end(number)?.tellCore());

  function leaveDocument() {
    documents++;
    endAll();
  }
  page.onCommitted(leaveDocument);
  page.onLoadFailed(({ isMainFrame }) => isMainFrame && leaveDocument()); // an error page has taken its place
  page.onProcessGone(leaveDocument);
  page.onDestroyed(leaveDocument);
  page.onFrameNavigated(({ frame }) => endAll((owner) => owner === frame));
}
