// The quality ladder of the 2.0 profile: sizes, frame rates and bitrates, the best first.
import {
  type LiveViewSize,
  liveViewEffectiveRelayCapKbps,
  liveViewFitLong,
  liveViewFloorEven,
  liveViewTargetFps,
} from '../../../../shared/sharing/live-view-geometry';
import { LIVE_VIEW_V2, LIVE_VIEW_V2_MODES, type LiveViewQuality } from '../../../../shared/sharing/live-view-limits';
import { type CodecVariant, familyOfVariant } from '../codecs/codec-variants';

export type LadderQuality = Exclude<LiveViewQuality, 'klasik'>;
export type LadderConfig = Readonly<{
  quality: LadderQuality;
  target: LiveViewSize;
  maxFps: 30 | 60;
  relay: boolean;
  relayCapKbps: number;
}>;
export type Tier = Readonly<{ tier: string; w: number; h: number; fps: number; kbps: number }>;

// biome-ignore format: a table
const V2_LADDERS: Record<LadderQuality, ReadonlyArray<readonly [rung: number, fps: number]>> = {
  auto: [[0, 60], [0, 30], [1, 30], [2, 30], [3, 30], [4, 30], [4, 20], [4, 15]],
  tajam: [[0, 30], [0, 20], [0, 15], [0, 10], [1, 10], [2, 10]],
  lancar: [[0, 60]],
  hemat: [[4, 15], [5, 15], [5, 10]],
};
/**
 * Rungs 0 and 1 are missing here because sizeOfRung derives them from the target itself.
 */
const V2_RUNG_LONG_SIDES: Record<number, number> = { 2: 1_920, 3: 1_600, 4: 1_280, 5: 960 };

/**
 * Each position names the column of the same position in the bitrate rows. The order must stay
 * descending for the search in neededKbps.
 */
const TABLE_FPS = [60, 30, 20, 15, 10];
/** In kbit/s for H.264, up to each long side. */
const V2_BITRATE_TABLE: ReadonlyArray<readonly [long: number, kbps: readonly number[]]> = [
  [960, [2_500, 1_500, 1_200, 1_000, 800]],
  [1_280, [4_000, 2_500, 2_000, 1_500, 1_200]],
  [1_600, [6_000, 4_000, 3_000, 2_500, 2_000]],
  [1_920, [8_000, 5_000, 4_000, 3_000, 2_500]],
  [2_560, [12_000, 8_000, 6_000, 5_000, 4_000]],
  [Infinity, [20_000, 14_000, 10_000, 8_000, 6_000]],
];
/** In thousandths. */
const V2_CODEC_FACTORS = { av1: 700, vp9: 800, vp8: 1_150, h264: 1_000 };
const CEILING_KBPS = 20_000;

export const pixelRate = ({ w, h, fps }: Tier) => w * h * fps;

function sizeOfRung({ w, h }: LiveViewSize, rung: number): LiveViewSize | null {
  if (rung === 0) return { w, h };
  if (rung > 1) return liveViewFitLong(w, h, V2_RUNG_LONG_SIDES[rung]!);
  const threeQuarters = Math.max(w, h) * 0.75;
  // Rung 1 exists only where three quarters of the long side is still above rung 2. A side of 3840
  // gives 2880, while 2560 gives exactly 1920 and so no rung.
  return threeQuarters > V2_RUNG_LONG_SIDES[2]! ? liveViewFitLong(w, h, threeQuarters) : null;
}

function neededKbps({ w, h }: LiveViewSize, fps: number, codec: CodecVariant): number {
  // The rows are sorted by long side and the last one is Infinity, so a row is always found for a
  // real size.
  const [, row] = V2_BITRATE_TABLE.find(([long]) => long >= Math.max(w, h))!;
  // This picks the lowest listed rate that still covers fps, so 24 fps uses the column for 30. A
  // rate above 60 would find no column, and the ladders ask for none.
  const column = TABLE_FPS.findLastIndex((most) => most >= fps);
  // For example, AV1 with a long side of 1920 at 30 fps needs 5000 * 700 / 1000 = 3500 kbit/s.
  return Math.round((row[column]! * V2_CODEC_FACTORS[familyOfVariant(codec)]) / 1_000);
}

export function ladderTiers(
  { quality, target, maxFps, relay, relayCapKbps }: LadderConfig,
  codec: CodecVariant,
): Tier[] {
  const mode = LIVE_VIEW_V2_MODES[quality];
  const even = { w: liveViewFloorEven(target.w), h: liveViewFloorEven(target.h) };
  // A target too small for an even size has no tiers at all, which makes currentTier return null
  // and stepLadder treat the tick as idle.
  if (even.w < 2 || even.h < 2) return [];
  const full = quality === 'lancar' ? liveViewFitLong(even.w, even.h, LIVE_VIEW_V2_MODES.lancar.maxLong) : even;
  const capKbps = relay ? liveViewEffectiveRelayCapKbps(relayCapKbps) : Infinity;

  const kept: Tier[] = [];
  let skipped: Tier[] = [];
  for (const [rung, rungFps] of V2_LADDERS[quality]) {
    const size = sizeOfRung(full, rung);
    if (!size) continue;
    const fps = Math.min(rungFps, liveViewTargetFps(quality, maxFps));
    const need = Math.min(neededKbps(size, fps, codec), mode.maxKbps ?? Infinity);
    // The tier carries the capped bitrate, while the uncapped need is kept apart to decide below
    // whether the tier is worth having under the relay cap.
    const tier = { tier: `r${rung}f${fps}`, ...size, fps, kbps: Math.min(need, capKbps, CEILING_KBPS) };
    const last = kept.at(-1);
    // Limits on size or frame rate can make neighbouring rungs equal. With 60 fps held to 30, the
    // first two steps of 'auto' become one, so a step down always changes something.
    if (last?.w === size.w && last.h === size.h && last.fps === fps) continue;
    // A tier that needs far more than the relay lets through would look poor, so it is left out.
    // Only the latest such tier is remembered, and it is used when nothing else was kept, so that
    // the list is not empty.
    if (need > LIVE_VIEW_V2.relaySkipRatio * capKbps) skipped = [tier];
    else kept.push(tier);
  }
  return kept.length > 0 ? kept : skipped;
}
