// The chart's price axis: what it spans, where its lines are, and how wide its labels get.
import type { Candle } from '../../../../../shared/privacy/market';

export type PriceRange = { min: number; max: number };

/**
 * The distance between lines that is aimed for, and the one that priceTicks may go down to.
 */
const TICK_SPACING_PX = { wanted: 56, least: 28 };
const FEWEST_TICKS = 3;

/**
 * Prices from 100 to 200 give 92 to 208. A flat price of 50 gets 1% either way, and a flat 0 gives
 * 0 to 1, so the range is never empty. The lower end stays at 0 or above. Without finite prices,
 * Math.min and Math.max return infinities and the result is null.
 */
export function priceRange(points: readonly Candle[], marginShare = 0.08): PriceRange | null {
  const low = Math.min(...points.map((point) => point[3]).filter(Number.isFinite));
  const high = Math.max(...points.map((point) => point[2]).filter(Number.isFinite));
  if (!Number.isFinite(low) || !Number.isFinite(high)) return null;
  const margin = high === low ? high * 0.01 || 1 : marginShare * (high - low);
  return { min: Math.max(0, low - margin), max: high + margin };
}

/**
 * A span of 116 in 5 parts is 23.2 raw, which is rounded up to 2.5 times 10, so 25.
 */
export function niceStep(span: number, count: number): number {
  if (!(span > 0) || count < 1) return 1;
  const raw = span / count;
  const power = 10 ** Math.floor(Math.log10(raw));
  return power * ([1, 2, 2.5, 5].find((multiplier) => multiplier >= raw / power) ?? 10);
}

export function niceTicks({ min, max }: PriceRange, count = 5): number[] {
  const step = niceStep(max - min, count);
  const first = Math.ceil(min / step);
  // Multiplying whole numbers by the step keeps rounding errors from adding up. The small
  // tolerance saves a last line that lands a hair above max, and toPrecision trims values such as
  // 0.30000000000000004.
  return Array.from({ length: 50 }, (_, index) => (first + index) * step)
    .filter((value) => value <= max + step * 1e-9)
    .map((value) => Number(value.toPrecision(12)));
}

/** Round steps may leave too few lines; then they move closer, as far as their labels allow. */
export function priceTicks(range: PriceRange, heightPx: number): number[] {
  const most = Math.floor(heightPx / TICK_SPACING_PX.least);
  let count = Math.max(1, Math.round(heightPx / TICK_SPACING_PX.wanted));
  while (count < most && niceTicks(range, count).length < FEWEST_TICKS) count++;
  return niceTicks(range, count);
}

const CHARACTER_PX: Readonly<Record<string, number>> = { '.': 3.4, ',': 3.4, ' ': 3 };

/**
 * The label 1,250.5 takes 39.8 px, and with 16 px added the axis is 56 px wide.
 */
export function priceAxisWidth(labels: readonly string[]): number {
  const widths = labels.map((label) => [...label].reduce((sum, one) => sum + (CHARACTER_PX[one] ?? 6.6), 0));
  return Math.round(Math.min(140, Math.max(52, Math.max(0, ...widths) + 16)));
}
