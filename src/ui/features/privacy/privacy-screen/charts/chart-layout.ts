// The geometry of the price chart.
import type { Candle, MarketInterval, MarketQuote } from '../../../../../shared/privacy/market';
import { formatPrice } from '../format/market-format';
import { priceAxisWidth, priceRange, priceTicks } from './price-scale';
import { timeTicks } from './time-ticks';

export const TOP_PX = 10;
const TIME_BAND_PX = 22;
const VOLUME_SHARE = 0.16;
const VOLUME_GAP_PX = 4;

export type ChartFacts = {
  points: readonly Candle[];
  interval: MarketInterval;
  quote: MarketQuote;
  locale: string;
  width: number;
  height: number;
};
/**
 * Derived from what layChart returns, so a field added there reaches the drawing by itself.
 */
export type ChartLayout = NonNullable<ReturnType<typeof layChart>>;

/** Null while there is nothing to draw, or no room for it. */
export function layChart({ points, interval, quote, locale, width, height }: ChartFacts) {
  const range = priceRange(points);
  const last = points.at(-1);
  // Equal limits would make yOf divide by zero.
  if (!range || !last || range.max <= range.min || width <= 0 || height <= 0) return null;

  // A height of 332 leaves 300 for the plot: 252 for prices, from y 10 to 262, and 44 for volumes
  // above y 310, after the gap of 4.
  const plotHeight = Math.max(0, height - TIME_BAND_PX - TOP_PX);
  const priceHeight = (1 - VOLUME_SHARE) * plotHeight;
  // The highest price of the range lands at TOP_PX, the lowest at priceBottom.
  const yOf = (price: number) => TOP_PX + (1 - (price - range.min) / (range.max - range.min)) * priceHeight;
  const level = (price: number) => ({ y: yOf(price), label: formatPrice(price, quote, locale) });
  const levels = priceTicks(range, priceHeight).map(level);
  const lastLevel = level(last[4]);
  // The labels must exist first, since the widest decides how much is left for the plot. The last
  // price is measured too.
  const axisWidth = priceAxisWidth([...levels, lastLevel].map(({ label }) => label));
  const plotWidth = Math.max(0, width - axisWidth);
  const slot = plotWidth / points.length;
  const times = points.map(([time]) => time);

  return {
    points,
    last,
    height,
    plotWidth,
    axisWidth,
    priceBottom: TOP_PX + priceHeight,
    volumeHeight: Math.max(0, VOLUME_SHARE * plotHeight - VOLUME_GAP_PX),
    volumeBottom: TOP_PX + plotHeight,
    barWidth: Math.max(1, Math.min(18, 0.64 * slot)),
    levels,
    lastLevel,
    times: timeTicks(times, interval, plotWidth, locale),
    // The middle of the slot: with ten points on 500 px, index 0 stands at 25. hoverIndex cuts the
    // width into the same slots, so keep the two in step.
    xOf: (index: number) => slot * (index + 0.5),
    yOf,
  };
}

/** Null beside the plot. */
export const hoverIndex = (x: number, plotWidth: number, count: number) =>
  x < 0 || x > plotWidth || plotWidth <= 0 ? null : Math.min(count - 1, Math.floor((x / plotWidth) * count));
