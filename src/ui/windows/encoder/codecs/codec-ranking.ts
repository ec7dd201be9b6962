// Which codec is best for a picture: what the graphics card encodes first, and what the viewer decodes with ease.
import type { CaptureTarget } from '../../../../shared/sharing/live-view-encoder-messages';
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewDecodeHint } from '../../../../shared/sharing/live-view-viewer-message';
import type { LiveViewGpuState } from '../../../../shared/sharing/live-view-vocabulary';
import { type CodecVariant, familyOfVariant } from './codec-variants';

/**
 * A missing entry means unknown, and the ranking then treats the variant as not encoded in
 * hardware.
 */
export type HardwareMap = Partial<Record<CodecVariant, boolean>>;
export type RankingFacts = {
  candidates: readonly CodecVariant[];
  hw: HardwareMap;
  gpu: LiveViewGpuState;
  decode: readonly LiveViewDecodeHint[];
  target: CaptureTarget;
};
export type Ranking = {
  /** The best first. */
  rank: CodecVariant[];
  /** Encoded in hardware. */
  gpu: CodecVariant[];
  /** A burden for the viewer at this size. */
  avoid: CodecVariant[];
};

/**
 * VP8 is not in this list, so it is ranked as software even if the map says otherwise.
 */
const HARDWARE_VARIANT_ORDER = ['av1', 'h264-high', 'h264-main', 'h264-cb', 'vp9'] as const;
const SOFTWARE_VARIANT_ORDER = ['av1', 'vp9', 'vp8', 'h264-cb', 'h264-main', 'h264-high'] as const;

export function rankSendVariants({ candidates, hw, gpu, decode, target: { w, h, fps } }: RankingFacts): Ranking {
  const inHardware: CodecVariant[] = gpu === 'on' ? HARDWARE_VARIANT_ORDER.filter((variant) => hw[variant]) : [];
  const isAv1Affordable = w * h * fps <= LIVE_VIEW_V2.av1SoftwareMaxPixelRate;
  const inSoftware = SOFTWARE_VARIANT_ORDER.filter((variant) => variant !== 'av1' || isAv1Affordable);
  // The set keeps the first place of each variant. If hardware does only h264-high and AV1 is too
  // costly in software, the order is h264-high, vp9, vp8, h264-cb, h264-main, av1. The trailing
  // 'av1' keeps it available as a last resort.
  const all = [...new Set<CodecVariant>([...inHardware, ...inSoftware, 'av1'])].filter((variant) =>
    candidates.includes(variant),
  );
  // Only an explicit false from the viewer counts, and only for pictures above the pixel limit. No
  // hint, or one without a clear answer, is no burden.
  const isBurden = (variant: CodecVariant) =>
    w * h > LIVE_VIEW_V2.hwDecodeMinPixels &&
    decode.some((hint) => hint.codec === familyOfVariant(variant) && hint.hw === false);
  const avoid = all.filter(isBurden);
  // Variants that burden the viewer move to the end but stay in the rank, so there is still a
  // choice when every candidate is a burden. The gpu list can contain them as well.
  const rank = [...all.filter((variant) => !isBurden(variant)), ...avoid];
  return { rank, gpu: rank.filter((variant) => inHardware.includes(variant)), avoid };
}
