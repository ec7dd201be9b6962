// What the viewer asks of the picture.
import { LIVE_VIEW_LIMITS as LIMITS, LIVE_VIEW_V2 } from '../../../../../shared/sharing/live-view-limits';
import type { LiveViewDecodeHint, LiveViewInputMessage } from '../../../../../shared/sharing/live-view-viewer-message';
import { LIVE_VIEW_CODECS, LIVE_VIEW_QUALITY_MODES } from '../../../../../shared/sharing/live-view-vocabulary';
import type { ViewerState } from './viewer-state';

export type StageSize = { width: number; height: number; scale: number };

const within = (value: number, min: number, max: number) => Math.max(min, Math.min(max, value));

export const viewportOf = ({ width, height, scale }: StageSize): LiveViewInputMessage => ({
  t: 'viewport',
  w: within(Math.round(width), 1, LIMITS.viewportMax),
  h: within(Math.round(height), 1, LIMITS.viewportMax),
  dpr: within(scale, LIMITS.dprMin, LIMITS.dprMax),
});

export function preferencesOf({ look, hasProfiles }: ViewerState, decode: LiveViewDecodeHint[]): LiveViewInputMessage {
  // A desktop that keeps to the classic profile knows three qualities, and nothing else of this.
  const classic = LIVE_VIEW_QUALITY_MODES.find((mode) => mode === look.quality) ?? 'auto';
  if (!hasProfiles) return { t: 'quality', mode: classic };
  return {
    t: 'prefs',
    v: 2,
    ...look,
    max_fps: 60,
    decode,
    lan_direct: true,
    fast_start: true,
    relay_cap_kbps: LIVE_VIEW_V2.relayCapKbps,
    stats_ms: LIVE_VIEW_V2.statsMs,
  };
}

export const askDecoders = () =>
  Promise.all(
    LIVE_VIEW_CODECS.map(async (codec): Promise<LiveViewDecodeHint> => {
      const video = { contentType: `video/${codec}`, width: 1_920, height: 1_080, bitrate: 4_000_000, framerate: 30 };
      const answer = await navigator.mediaCapabilities.decodingInfo({ type: 'webrtc', video }).catch(() => null);
      return { codec, hw: answer?.supported ? answer.powerEfficient : null };
    }),
  );
