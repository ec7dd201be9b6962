// Sizes and choices of live view that the core and the encoder page must work out alike.

import type { LiveViewInputPolicy } from '../app/settings';
import { LIVE_VIEW_LIMITS, LIVE_VIEW_V2, LIVE_VIEW_V2_MODES, type LiveViewQuality } from './live-view-limits';
import type { LiveViewFit } from './live-view-vocabulary';

export type LiveViewSize = { readonly w: number; readonly h: number };

// A size that was multiplied by a scale may miss its whole number by this much.
const ROUNDING_ERROR = 0.000001;
const isPositive = (value: number) => Number.isFinite(value) && value > 0;

/** Video encoders want even sides. */
export function liveViewFloorEven(value: number): number {
  if (!isPositive(value)) return 0;
  const whole = Math.floor(value + ROUNDING_ERROR);
  return whole - (whole % 2);
}

export function liveViewCeilEven(value: number): number {
  if (!isPositive(value)) return 0;
  const whole = Math.ceil(value - ROUNDING_ERROR);
  return whole + (whole % 2);
}

/** The largest even size of the same shape inside the box; never an enlarged one. */
export function liveViewFitInside(w: number, h: number, maxW: number, maxH: number): LiveViewSize {
  const scale = Math.min(1, maxW / w, maxH / h);
  // A very long and thin view must not lose its short side.
  return { w: Math.max(2, liveViewFloorEven(w * scale)), h: Math.max(2, liveViewFloorEven(h * scale)) };
}

export const liveViewFitLong = (w: number, h: number, long: number) => liveViewFitInside(w, h, long, long);

/** The size of a view in pixels of the screen. */
export function liveViewPhysicalSize(width: number, height: number, scale: number): LiveViewSize | null {
  if (!isPositive(width) || !isPositive(height)) return null;
  if (!(scale >= LIVE_VIEW_LIMITS.dprMin && scale <= LIVE_VIEW_LIMITS.dprMax)) return null;
  const w = Math.ceil(width * scale - ROUNDING_ERROR);
  const h = Math.ceil(height * scale - ROUNDING_ERROR);
  return w >= 2 && h >= 2 ? { w, h } : null;
}

export type LiveViewViewport = LiveViewSize & { readonly dpr: number };
export type CaptureTargetFacts = {
  readonly view: { readonly width: number; readonly height: number; readonly scale: number };
  readonly viewport: LiveViewViewport | null | undefined;
  readonly zoom: number;
  readonly fit: LiveViewFit;
};

/** The pixels that the viewer has for the picture. */
function stageOf({ viewport, zoom }: CaptureTargetFacts): LiveViewSize | null {
  if (!viewport || !liveViewPhysicalSize(viewport.w, viewport.h, viewport.dpr)) return null;
  const { zoomMin, zoomMax } = LIVE_VIEW_V2;
  const scale = viewport.dpr * (Number.isFinite(zoom) ? Math.min(zoomMax, Math.max(zoomMin, zoom)) : 1);
  const w = Math.floor(viewport.w * scale + ROUNDING_ERROR);
  const h = Math.floor(viewport.h * scale + ROUNDING_ERROR);
  return w >= 2 && h >= 2 ? { w, h } : null;
}

/** The size at which a view is captured: `request` is asked for, `w` and `h` are expected. */
export function liveViewCaptureTarget(facts: CaptureTargetFacts) {
  const physical = liveViewPhysicalSize(facts.view.width, facts.view.height, facts.view.scale);
  if (!physical) return null;
  const { maxCaptureLong: long, maxCaptureShort: short, minCaptureLong } = LIVE_VIEW_V2;
  const box = physical.w >= physical.h ? { w: long, h: short } : { w: short, h: long };
  const exceeds = (size: LiveViewSize, limit: LiveViewSize) => size.w > limit.w || size.h > limit.h;

  let scaled = exceeds(physical, box) ? liveViewFitInside(physical.w, physical.h, box.w, box.h) : null;
  const src = scaled ?? physical;
  const stage = stageOf(facts);
  if (facts.fit === 'pas' && stage && exceeds(src, stage)) scaled = liveViewFitInside(src.w, src.h, stage.w, stage.h);
  if (scaled && Math.max(scaled.w, scaled.h) < minCaptureLong) {
    scaled = Math.max(src.w, src.h) <= minCaptureLong ? null : liveViewFitLong(src.w, src.h, minCaptureLong);
  }
  const expected = scaled ?? { w: liveViewFloorEven(src.w), h: liveViewFloorEven(src.h) };
  const request = scaled ?? { w: liveViewCeilEven(src.w), h: liveViewCeilEven(src.h) };
  return { physical, src, stage, ...expected, request };
}

/** From a fraction of a view's side to the pixel on it. */
export function mapLiveViewCoord(fraction: number, size: number): number | null {
  const { coordSlack } = LIVE_VIEW_LIMITS;
  if (!isPositive(size) || !(fraction >= -coordSlack && fraction <= 1 + coordSlack)) return null;
  return Math.max(0, Math.min(Math.ceil(size) - 1, Math.floor(fraction * size)));
}

/** The viewer may ask for less than the ceiling, not for more. */
export function liveViewEffectiveRelayCapKbps(preferred: number | null | undefined): number {
  const { relayCapKbps, relayCapMinKbps } = LIVE_VIEW_V2;
  if (typeof preferred !== 'number' || !Number.isFinite(preferred)) return relayCapKbps;
  return Math.max(relayCapMinKbps, Math.min(relayCapKbps, Math.round(preferred)));
}

/** A viewer asks for 30 or for all there is. */
export const liveViewTargetFps = (quality: LiveViewQuality, viewerMaxFps: number | null | undefined) =>
  Math.min(LIVE_VIEW_V2_MODES[quality].maxFps, viewerMaxFps === 30 ? 30 : LIVE_VIEW_V2.maxFps);

/** Each side can only make it stricter. */
export const effectiveLiveViewInputPolicy = (
  local: LiveViewInputPolicy | null | undefined,
  requested: LiveViewInputPolicy | null | undefined,
): LiveViewInputPolicy => (local === 'strict' || requested === 'strict' ? 'strict' : 'shared');

export type LanDirectFacts = {
  readonly authorized: boolean;
  readonly inputPolicy: LiveViewInputPolicy;
  /** The vendor, or the user, wants no direct connections. */
  readonly relayOnly: boolean;
  readonly lanDirect: boolean;
  readonly prefsLanDirect: boolean;
};

/** A direct connection tells the viewer this computer's address in its network. */
export const liveViewLanDirectAllowed = (facts: LanDirectFacts) =>
  facts.authorized && facts.inputPolicy === 'shared' && !facts.relayOnly && facts.lanDirect && facts.prefsLanDirect;

export const liveViewHiddenEndMs = (inputPolicy: LiveViewInputPolicy) =>
  inputPolicy === 'shared' ? LIVE_VIEW_V2.viewerHiddenEndSharedMs : LIVE_VIEW_LIMITS.viewerHiddenEndMs;
