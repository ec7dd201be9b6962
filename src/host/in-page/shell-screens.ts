// Screens and windows of the desktop that a person has chosen in the browser's own chooser.
import type { CastLimits } from './cast-wire';
import type { ShellFunctions, Tell } from './desktop-functions';

declare const MediaStreamTrackProcessor: new (options: {
  track: MediaStreamTrack;
  maxBufferSize: number;
}) => { readable: ReadableStream<VideoFrame> };

export type ChosenScreen = { isWindow: boolean; width: number; height: number };
/** The pictures of one capture are numbered from 1. */
export type ScreenPicture = { number: number; jpeg: string };
type Capture = {
  frame: HTMLIFrameElement;
  track: MediaStreamTrack;
  last: VideoFrame | null;
  number: number;
  waiting: Array<() => void>;
};

const JPEG_QUALITY = 0.85;
const MAX_FPS = 30;
const FIRST_FRAME_LIMIT_MS = 2_000;

export function createShellScreens(tell: Tell): ShellFunctions {
  const captures = new Map<number, Capture>();
  const frames = new Map<number, HTMLIFrameElement>();
  /** How each open chooser is closed. */
  const choosers = new Map<number, () => void>();

  function note(capture: Capture, frame: VideoFrame | null) {
    capture.last?.close();
    capture.last = frame;
    capture.number++;
    for (const wake of capture.waiting.splice(0)) wake();
  }

  function stop(screen: number) {
    const capture = captures.get(screen);
    if (!capture) return;
    captures.delete(screen);
    capture.track.stop();
    capture.frame.remove();
    note(capture, null);
  }

  /** Only the newest frame is kept, until somebody wants it. */
  async function follow(screen: number, capture: Capture) {
    const { readable } = new MediaStreamTrackProcessor({ track: capture.track, maxBufferSize: 1 });
    const frames = readable.getReader();
    for (let next = await frames.read(); !next.done; next = await frames.read()) {
      if (captures.get(screen) !== capture) return next.value.close();
      note(capture, next.value);
    }
  }

  const nextFrame = async (capture: Capture, after: number) => {
    if (capture.number <= after) await new Promise<void>((wake) => capture.waiting.push(wake));
  };

  /** Null: closed without a choice. */
  async function ask(frame: HTMLIFrameElement, options: DisplayMediaStreamOptions): Promise<MediaStream | null> {
    try {
      return await frame.contentWindow!.navigator.mediaDevices.getDisplayMedia(options);
    } catch (error) {
      frame.remove();
      if ((error as DOMException).name === 'NotAllowedError') return null;
      throw error;
    }
  }

  return {
    /**
     * A frame asks, since the browser closes its chooser only when the page that has asked is gone. It has to be there
     * before the call that asks: that call's permission to do so counts only for frames of that moment.
     */
    prepareScreen(screen: number) {
      const frame = document.createElement('iframe');
      frame.hidden = true;
      document.body.append(frame);
      frames.set(screen, frame);
    },
    /** Null: closed without a choice. */
    async chooseScreen(screen: number, first: 'screen' | 'window'): Promise<ChosenScreen | null> {
      const options = {
        video: { frameRate: { max: MAX_FPS }, displaySurface: first === 'screen' ? 'monitor' : 'window' },
        audio: false,
        monitorTypeSurfaces: 'include',
        surfaceSwitching: 'exclude',
      };
      const frame = frames.get(screen)!;
      frames.delete(screen);
      const closed = new Promise<null>((resolve) => {
        choosers.set(screen, () => {
          frame.remove();
          resolve(null);
        });
      });
      const stream = await Promise.race([closed, ask(frame, options)]).finally(() => choosers.delete(screen));
      const [track] = stream?.getVideoTracks() ?? [];
      if (!track) return null;
      const capture: Capture = { frame, track, last: null, number: 0, waiting: [] };
      captures.set(screen, capture);
      // By the Stop of the browser's own bar, or because the window has gone.
      track.addEventListener('ended', () => {
        stop(screen);
        tell('screenEnded', { screen });
      });
      follow(screen, capture).catch(() => stop(screen));
      // Only now is its size known. A minimized window paints nothing.
      await Promise.race([nextFrame(capture, 0), new Promise((giveUp) => setTimeout(giveUp, FIRST_FRAME_LIMIT_MS))]);
      const { displayWidth: width = 0, displayHeight: height = 0 } = capture.last ?? {};
      return { isWindow: track.getSettings().displaySurface !== 'monitor', width, height };
    },
    /** In Base64, as soon as there is one after that number. Null: the capture has ended. */
    async nextScreenPicture(
      screen: number,
      { maxWidth, maxHeight }: CastLimits,
      after: number,
    ): Promise<ScreenPicture | null> {
      const capture = captures.get(screen);
      if (capture) await nextFrame(capture, after);
      if (!capture?.last) return null;
      const { last, number } = capture;
      const scale = Math.min(1, maxWidth / last.displayWidth, maxHeight / last.displayHeight);
      const size = (side: number) => Math.max(1, Math.round(side * scale));
      const canvas = new OffscreenCanvas(size(last.displayWidth), size(last.displayHeight));
      canvas.getContext('2d')!.drawImage(last, 0, 0, canvas.width, canvas.height);
      const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality: JPEG_QUALITY });
      return { number, jpeg: ((await picture.bytes()) as Uint8Array & { toBase64(): string }).toBase64() };
    },
    closeScreenChoosers() {
      for (const close of choosers.values()) close();
    },
    stopScreen: stop,
  };
}
