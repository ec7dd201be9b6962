// Where a session stands on its quality ladder, and what it remembers of the way there.
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import type { CodecVariant } from '../codecs/codec-variants';
import { type LadderConfig, ladderTiers, pixelRate, type Tier } from './ladder-tiers';

/** How much of one tick was spent in which trouble. */
export type TickRecord = Record<'at' | 'dtMs' | 'cpuMs' | 'bwMs' | 'lagMs' | 'satMs' | 'frames', number> & {
  encMs: number | null;
};

export type Ladder = Readonly<{
  config: LadderConfig;
  codec: CodecVariant;
  tiers: readonly Tier[];
  index: number;
  /** The codecs that were left for want of CPU, the oldest first. */
  trail: readonly CodecVariant[];
  window: readonly TickRecord[];
  availLowMs: number;
  cleanMs: number;
  spareMs: number;
  /** From one step up to the next. */
  upWaitMs: number;
  /** Minus infinity: never. */
  lastUpAt: number;
  lastDownAt: number;
  lastCodecAt: number;
  lastDownCause: 'cpu' | 'bandwidth' | null;
  /** Steps down that are not made good yet. */
  downs: number;
}>;

export const NO_MEASUREMENTS = { window: [], availLowMs: 0, cleanMs: 0, spareMs: 0 } as const;

export const freshLadder = (config: LadderConfig, codec: CodecVariant, lastCodecAt = -Infinity): Ladder => ({
  config,
  codec,
  tiers: ladderTiers(config, codec),
  index: 0,
  trail: [],
  ...NO_MEASUREMENTS,
  upWaitMs: LIVE_VIEW_V2.upCleanMs,
  lastUpAt: -Infinity,
  lastDownAt: -Infinity,
  lastCodecAt,
  lastDownCause: null,
  downs: 0,
});

export const currentTier = ({ tiers, index }: Ladder): Tier | null => tiers[index] ?? tiers.at(-1) ?? null;

export function changeLadderCodec(ladder: Ladder, codec: CodecVariant, now: number): Ladder {
  const tiers = ladderTiers(ladder.config, codec);
  return { ...ladder, codec, tiers, index: Math.max(0, Math.min(ladder.index, tiers.length - 1)), lastCodecAt: now };
}

/** A ladder that has stepped down asks no more of the computer afterwards than before. */
export function reconfigureLadder(ladder: Ladder, config: LadderConfig): Ladder {
  if (config.quality !== ladder.config.quality) return freshLadder(config, ladder.codec, ladder.lastCodecAt);
  const tiers = ladderTiers(config, ladder.codec);
  const before = currentTier(ladder);
  if (ladder.downs === 0 || !before) return { ...ladder, config, tiers, index: 0 };
  const comparable = tiers.findIndex((tier) => pixelRate(tier) <= pixelRate(before));
  const index = comparable >= 0 ? comparable : Math.max(0, tiers.length - 1);
  return { ...ladder, config, tiers, index, downs: Math.max(ladder.downs, index) };
}
