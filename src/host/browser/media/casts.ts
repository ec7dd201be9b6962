// Running streams of a page's pictures. Pictures are dropped, never queued: the browser keeps only its newest one until
// it hears that the one before is on its way.
import type { Page, Unsubscribe } from '../../api';
import type { CastLimits } from '../../in-page/cast-wire';
import type { Protocol, ProtocolTarget } from '../protocol/protocol';

export type CastsDeps = {
  protocol: () => Protocol;
  targetIdOf: (page: Page) => string | null;
  /** Also while the page or the window is not shown. */
  keepPainting: (page: Page) => Unsubscribe;
};
export type CastReceiver = {
  /** A JPEG in Base64. The next one comes only after `pictureTaken`. */
  show(picture: string): void;
  /** The page has gone or crashed. Not after `stop`. */
  onEnded(): void;
};
export type Cast = { setLimits(limits: CastLimits): void; pictureTaken(): void; stop(): void };
export type Casts = ReturnType<typeof createCasts>;

const JPEG_QUALITY = 85;

export function createCasts({ protocol, targetIdOf, keepPainting }: CastsDeps) {
  function start(page: Page, firstLimits: CastLimits, receiver: CastReceiver): Cast {
    let isRunning = true;
    const endings = [keepPainting(page), page.onDestroyed(end), page.onProcessGone(end)];
    let session: ProtocolTarget | null = null;
    let limits = firstLimits;
    let waiting: { data: string; sessionId: number } | null = null;
    let isReceiverBusy = false;
    let dueAt = 0;
    let timer: NodeJS.Timeout | undefined;

    function pass() {
      clearTimeout(timer);
      if (!waiting || isReceiverBusy || !isRunning) return;
      const now = performance.now();
      if (now < dueAt) {
        timer = setTimeout(pass, dueAt - now).unref();
        return;
      }
      // A picture that is a little late does not move the beat.
      const gapMs = 1_000 / limits.maxFps;
      dueAt = Math.max(dueAt + gapMs, now + gapMs / 2);
      const { data, sessionId } = waiting;
      waiting = null;
      isReceiverBusy = true;
      session?.send('Page.screencastFrameAck', { sessionId });
      receiver.show(data);
    }

    function askForPictures() {
      const { maxWidth, maxHeight } = limits;
      const options = { quality: JPEG_QUALITY, maxWidth, maxHeight, maxFramesInFlight: 1, sendLastFrame: true };
      session?.send('Page.startScreencast', { format: 'jpeg', ...options }).catch(end);
    }

    /** In a session of its own: one session has one cast. */
    async function open() {
      const attached = await protocol().attach(targetIdOf(page) ?? '', 'page');
      const detach = () => void protocol().detach(attached);
      if (!isRunning) return detach();
      session = attached;
      endings.push(attached.onGone(end), detach);
      attached.on('Page.screencastFrame', (frame) => {
        waiting = frame;
        pass();
      });
      askForPictures();
    }

    function stop() {
      isRunning = false;
      clearTimeout(timer);
      session = null;
      for (const ending of endings.splice(0)) ending();
    }

    function end() {
      if (!isRunning) return;
      stop();
      receiver.onEnded();
    }

    open().catch(end);
    return {
      stop,
      pictureTaken() {
        isReceiverBusy = false;
        pass();
      },
      setLimits(next) {
        const isSameSize = next.maxWidth === limits.maxWidth && next.maxHeight === limits.maxHeight;
        limits = next;
        if (isSameSize) return;
        waiting = null;
        session?.send('Page.stopScreencast');
        askForPictures();
      },
    };
  }

  return Object.freeze({ start });
}
