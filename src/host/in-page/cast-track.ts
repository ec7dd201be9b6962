// Makes a video track of the pictures of a cast. It behaves like one that the browser captures itself.
import type { CastLimits } from './cast-wire';

declare const MediaStreamTrackGenerator: new (options: {
  kind: 'video';
}) => MediaStreamTrack & { writable: WritableStream<VideoFrame> };
const { fromBase64 } = Uint8Array as unknown as { fromBase64(text: string): Uint8Array<ArrayBuffer> };

export type CastTrackDeps = { limits: CastLimits; onLimits(limits: CastLimits): void; onStopped(): void };
export type CastTrack = ReturnType<typeof createCastTrack>;

/** A still page casts nothing, and whoever takes the track later would stay black. */
const REPEAT_MS = 1_000;
/** A video encoder sharpens a still picture with each frame, and begins blurred with a new track or size. */
const EARLY_REPEAT_MS = 100;
const EARLY_MS = 2_500;
/** A page that hangs paints nothing. */
const PICTURE_LIMIT_MS = 2_000;
const WIDEST: CastLimits = { maxWidth: 16_384, maxHeight: 16_384, maxFps: 60 };

export function resolveCastLimits(video: MediaTrackConstraints | boolean | undefined): CastLimits {
  const { width, height, frameRate } = typeof video === 'object' ? video : {};
  const most = (asked: ConstrainDouble | undefined, widest: number) => {
    const value = typeof asked === 'object' ? (asked.max ?? asked.exact ?? asked.ideal) : asked;
    return value !== undefined && value >= 1 ? Math.min(Math.round(value), widest) : widest;
  };
  return {
    maxWidth: most(width, WIDEST.maxWidth),
    maxHeight: most(height, WIDEST.maxHeight),
    maxFps: most(frameRate, 60),
  };
}

export function createCastTrack({ limits: firstLimits, onLimits, onStopped }: CastTrackDeps) {
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const writer = track.writable.getWriter();
  const stopTrack = track.stop.bind(track);
  const waiting: Array<() => void> = [];
  let limits = firstLimits;
  let last: ImageBitmap | null = null;
  let size: MediaTrackSettings = {};
  let begunAt = performance.now();
  let repeat = 0;
  let isEnded = false;

  function write(picture: ImageBitmap) {
    const frame = new VideoFrame(picture, { timestamp: Math.round(performance.now() * 1_000), alpha: 'discard' });
    // It fails once nobody has the track any more, nor a copy of it.
    writer.write(frame).catch(() => {
      frame.close();
      if (isEnded) return;
      end();
      onStopped();
    });
    clearTimeout(repeat);
    repeat = setTimeout(write, performance.now() - begunAt < EARLY_MS ? EARLY_REPEAT_MS : REPEAT_MS, picture);
  }

  const nextPicture = () =>
    new Promise<void>((resolve) => {
      if (isEnded) return resolve();
      waiting.push(resolve);
      setTimeout(resolve, PICTURE_LIMIT_MS);
    });

  function end() {
    isEnded = true;
    clearTimeout(repeat);
    last?.close();
    writer.close().catch(() => {}); // it was stopped
    for (const resolve of waiting.splice(0)) resolve();
  }

  Object.assign(track, {
    getSettings: () => ({ ...size, frameRate: limits.maxFps, displaySurface: 'browser' }),
    async applyConstraints(constraints?: MediaTrackConstraints) {
      const before = limits;
      limits = resolveCastLimits(constraints);
      if (isEnded) return;
      onLimits(limits);
      if (before.maxWidth === limits.maxWidth && before.maxHeight === limits.maxHeight) return;
      begunAt = performance.now();
      await nextPicture();
    },
    stop() {
      stopTrack();
      end();
      onStopped();
    },
  });

  return {
    track: track as MediaStreamTrack,
    nextPicture,
    /** The track tells its listeners that it has ended. */
    end,
    async show(jpeg: string) {
      const picture = await createImageBitmap(new Blob([fromBase64(jpeg)], { type: 'image/jpeg' }));
      if (isEnded) return picture.close();
      last?.close();
      last = picture;
      size = { width: picture.width, height: picture.height };
      write(picture);
      for (const resolve of waiting.splice(0)) resolve();
    },
  };
}
