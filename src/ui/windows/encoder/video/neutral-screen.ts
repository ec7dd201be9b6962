// The neutral screen as a video track. Its frames are written by hand: a captured canvas gives none while the window
// is minimized, and the viewer would keep the service's last picture.
import type { Lang } from '../../../../shared/base/language';
import { LIVE_VIEW_LIMITS as LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewNeutralReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { PageTimers } from '../environment';
import { drawNeutralScreen } from './draw-neutral-screen';

declare const MediaStreamTrackGenerator: new (options: {
  kind: 'video';
}) => MediaStreamTrack & { writable: WritableStream<VideoFrame> };

export type PictureSize = { width: number; height: number };
export type NeutralScreen = {
  /** Always the same track, until `stop`. Null when none can be made. */
  show(reason: LiveViewNeutralReason, size: PictureSize): MediaStreamTrack | null;
  /** Sends a frame now. */
  refresh(): void;
  stop(): void;
};

const MIN_SIDE = 64;

/** In the shape of the service's picture, so that nothing jumps for the viewer. */
export function neutralCanvasSize({ width = 0, height = 0 }: Partial<PictureSize>): PictureSize {
  const { captureMaxWidth: maxWidth, captureMaxHeight: maxHeight } = LIMITS;
  if (Math.min(width, height) < MIN_SIDE || width > 4 * maxWidth || height > 4 * maxHeight) {
    return { width: LIMITS.neutralDefaultWidth, height: LIMITS.neutralDefaultHeight };
  }
  const scale = Math.min(1, maxWidth / width, maxHeight / height);
  const even = (side: number) => Math.max(MIN_SIDE, Math.round((side * scale) / 2) * 2);
  return { width: even(width), height: even(height) };
}

export function createNeutralScreen({ timers, lang }: { timers: PageTimers; lang: Lang }): NeutralScreen {
  let output: { track: MediaStreamTrack; writer: WritableStreamDefaultWriter<VideoFrame>; cancel(): void } | null =
    null;
  let picture: ImageBitmap | null = null;

  function refresh() {
    if (!output || !picture) return;
    const frame = new VideoFrame(picture, { timestamp: Math.round(timers.monotonicMs() * 1_000), alpha: 'discard' });
    output.writer.write(frame).catch(() => frame.close()); // the track has just ended
  }

  function stop() {
    output?.cancel();
    output?.track.stop();
    picture?.close();
    output = null;
    picture = null;
  }

  function open() {
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    track.contentHint = 'text';
    return { track, writer: track.writable.getWriter(), cancel: timers.every(1_000 / LIMITS.neutralFps, refresh) };
  }

  return {
    refresh,
    stop,
    show(reason, { width, height }) {
      try {
        const canvas = new OffscreenCanvas(width, height);
        drawNeutralScreen(canvas.getContext('2d', { willReadFrequently: true })!, reason, lang);
        picture?.close();
        picture = canvas.transferToImageBitmap();
        output ??= open();
        return output.track;
      } catch {
        stop();
        return null;
      }
    },
  };
}
