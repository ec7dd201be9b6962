// What one request to share can choose from. The picker's page knows each source only by a token, which means nothing
// in another request.
import type { ScreenSource } from '../../../../host/api';
import { printableLabel } from '../../../../shared/base/clean-text';
import { SCREEN_SHARE_LIMITS } from '../../../../shared/sharing/call-contract';
import type { ScreenShareSource, ScreenShareSourceList } from '../../../../shared/sharing/screen-share';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { Timers } from '../../../base/timing/timers';
import { type CaptureSource, releaseSource, type ServiceSource } from '../capture-source';

export type PickerSourcesDeps = {
  /** The desktop names no sources: the person finds one in the browser's own chooser. */
  chooseScreen: (first: ScreenSource['kind']) => Promise<ScreenSource | null>;
  /** Those that may be shared now. */
  services: () => readonly ServiceSource[];
  newToken: () => string;
  timers: Timers;
};
export type PickerSources = ReturnType<typeof createPickerSources>;

const { thumbnailWidth, thumbnailHeight, thumbnailMinIntervalMs, thumbnailMaxBytes } = SCREEN_SHARE_LIMITS;
const THUMBNAIL_LIMIT_MS = 1_000;
const JPEG_QUALITY = 60;
const SHARPNESS = 2; // enough for any screen; they are shown smaller
const NEVER_MS = 60_000;
/** Nobody sees them, yet they tell two names apart or turn one around. */
const INVISIBLE = /[\u00AD\p{Bidi_Control}]/gu;

export const UNAVAILABLE: ScreenShareSourceList = Object.freeze({
  state: 'unavailable',
  sources: [],
  nextRefreshMs: NEVER_MS,
});

function toThumbnail(jpeg: Uint8Array | null): string | null {
  if (!jpeg?.length) return null;
  const address = `data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')}`;
  return address.length <= thumbnailMaxBytes ? address : null;
}

const listOf = (sources: readonly ScreenShareSource[], nextRefreshMs: number): ScreenShareSourceList => ({
  state: sources.length > 0 ? 'ok' : 'empty',
  sources,
  nextRefreshMs,
});

export function createPickerSources({ chooseScreen, services, newToken, timers }: PickerSourcesDeps) {
  const serviceTokens = new Map<string, string>();
  let chosen: { token: string; source: CaptureSource } | null = null;
  let isOver = false;

  function tokenOf(serviceId: string): string {
    const token = serviceTokens.get(serviceId) ?? newToken();
    serviceTokens.set(serviceId, token);
    return token;
  }

  const takeThumbnail = async (picture: Promise<Uint8Array | null>) =>
    toThumbnail(await withTimeLimit(timers, THUMBNAIL_LIMIT_MS, picture, () => null).catch(() => null));

  async function toView(source: ServiceSource): Promise<ScreenShareSource> {
    const picture = source.page.captureJpeg({ maxWidth: thumbnailWidth * SHARPNESS, quality: JPEG_QUALITY });
    return {
      token: tokenOf(source.instanceId),
      kind: 'service',
      label: printableLabel(source.label.replace(INVISIBLE, ' '), SCREEN_SHARE_LIMITS.labelMaxChars),
      detail: null,
      thumbnail: await takeThumbnail(picture),
    };
  }

  function drop() {
    if (chosen) releaseSource(chosen.source);
    chosen = null;
  }

  return Object.freeze({
    async listServices(): Promise<ScreenShareSourceList> {
      const startedAt = timers.monotonicMs();
      const views = await Promise.all(services().slice(0, SCREEN_SHARE_LIMITS.sourcesMax).map(toView));
      const tookMs = timers.monotonicMs() - startedAt;
      return listOf(views, Math.max(thumbnailMinIntervalMs, Math.ceil(4 * tookMs)));
    },
    /** What was chosen before stays when the chooser is closed without a choice. */
    async choose(kind: ScreenSource['kind']): Promise<ScreenShareSourceList> {
      const screen = await chooseScreen(kind);
      if (screen && isOver) screen.stop();
      if (!screen || isOver) return listOf([], NEVER_MS);
      drop();
      const token = newToken();
      chosen = { token, source: { kind: screen.kind, label: '', screen } };
      screen.onEnded(() => {
        if (chosen?.token === token) chosen = null; // by the browser's own Stop, or its window has gone
      });
      const size = { maxWidth: thumbnailWidth * SHARPNESS, maxHeight: thumbnailHeight * SHARPNESS };
      const thumbnail = await takeThumbnail(screen.picture(size));
      const { width, height } = screen.size;
      const detail = width > 0 ? `${width}×${height}` : null;
      return listOf([{ token, kind: screen.kind, label: '', detail, thumbnail }], NEVER_MS);
    },
    find: (token: string): CaptureSource | null =>
      chosen?.token === token
        ? chosen.source
        : (services().find(({ instanceId }) => serviceTokens.get(instanceId) === token) ?? null),
    /** Whatever was chosen but not `taken` is captured no longer. */
    end(taken: CaptureSource | null) {
      isOver = true;
      if (chosen?.source !== taken) drop();
    },
  });
}
