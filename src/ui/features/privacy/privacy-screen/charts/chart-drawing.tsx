// All of the chart that stays as it is while the pointer moves over it.
import { memo } from 'react';
import type { Candle } from '../../../../../shared/privacy/market';
import { useUniqueSvgId } from '../../../../kit/controls/unique-svg-id';
import type { ChartType } from '../privacy-screen-store';
import type { ChartLayout } from './chart-layout';

/**
 * Keeps the labels of the price levels off the box of the last price. With that price at y 110, a
 * level at 100 loses its label but keeps its line, and one at 95 keeps both.
 */
const LABEL_CLEARANCE_PX = 15;

/**
 * An unchanged price counts as a rise.
 */
export const trendColor = (from: number, to: number) => (to >= from ? 'var(--color-success)' : 'var(--color-danger)');
/**
 * A candle is a tuple of time, open, high, low, close and volume, in this order.
 */
export const candleColor = ([, open, , , close]: Candle) => trendColor(open, close);

type Props = { layout: ChartLayout };

const Axes = ({ layout: { levels, lastLevel, times, plotWidth, height } }: Props) => (
  <g className="fill-subtle">
    {levels.map(({ y, label }) => (
      <g key={y}>
        <line x2={plotWidth} y1={y} y2={y} strokeDasharray="2 4" className="stroke-line" />
        {Math.abs(y - lastLevel.y) >= LABEL_CLEARANCE_PX && (
          <text x={plotWidth + 8} y={y + 3.5}>
            {label}
          </text>
        )}
      </g>
    ))}
    {times.map(({ index, x, anchor, major, label }) => (
      <text key={index} x={x} y={height - 6} textAnchor={anchor} fontWeight={major ? 600 : undefined}>
        {label}
      </text>
    ))}
  </g>
);

/**
 * Bars are scaled to the largest volume in view: with 200 as the largest and 40 px of room, a
 * volume of 50 is 10 px high.
 */
function Volumes({ layout: { points, xOf, barWidth, volumeHeight, volumeBottom } }: Props) {
  const largest = Math.max(...points.map((point) => point[5]));
  // Without any volume the division below would be by zero.
  if (largest <= 0) return null;
  return points.map((point, index) => {
    // Half a pixel at least, so that a tiny volume leaves a trace.
    const height = Math.max(0.5, (point[5] / largest) * volumeHeight);
    const box = { x: xOf(index) - barWidth / 2, y: volumeBottom - height, width: barWidth, height };
    return <rect key={point[0]} {...box} fill={candleColor(point)} opacity={0.28} />;
  });
}

function Line({ layout: { points, last, xOf, yOf, priceBottom } }: Props) {
  // The fill finds its gradient by id in the whole page, so two charts must not share one.
  const gradientId = useUniqueSvgId();
  // Compares the first open with the last close, the trend of the whole period. The first point
  // exists, because layChart gives null for an empty list.
  const color = trendColor(points[0]![1], last[4]);
  const at = (index: number, y: number) => `${xOf(index).toFixed(2)},${y.toFixed(2)}`;
  // Two points give a path like "M10.00,50.00L20.00,40.00". The filled shape extends it down to
  // priceBottom at the right, back to the left, and closes.
  const closes = `M${points.map((point, index) => at(index, yOf(point[4]))).join('L')}`;
  return (
    <g data-testid="chart-line">
      <linearGradient id={gradientId} x2={0} y2={1}>
        <stop offset={0} stopColor={color} stopOpacity={0.28} />
        <stop offset={1} stopColor={color} stopOpacity={0} />
      </linearGradient>
      <path d={`${closes}L${at(points.length - 1, priceBottom)}L${at(0, priceBottom)}Z`} fill={`url(#${gradientId})`} />
      <path d={closes} fill="none" stroke={color} strokeWidth={1.75} strokeLinejoin="round" />
    </g>
  );
}

const Candles = ({ layout: { points, xOf, yOf, barWidth } }: Props) => (
  <g data-testid="chart-candles">
    {points.map((point, index) => {
      const [time, open, high, low, close] = point;
      const x = xOf(index);
      // y grows downwards, so the higher of the two prices gives the upper edge.
      const top = yOf(Math.max(open, close));
      // At least 1 px high, or a candle that closed where it opened would have no body.
      const body = {
        x: x - barWidth / 2,
        y: top,
        width: barWidth,
        height: Math.max(1, yOf(Math.min(open, close)) - top),
      };
      return (
        <g key={time}>
          <line x1={x} x2={x} y1={yOf(high)} y2={yOf(low)} stroke={candleColor(point)} />
          <rect {...body} rx={barWidth > 4 ? 1 : 0} fill={candleColor(point)} />
        </g>
      );
    })}
  </g>
);

/**
 * Drawn around y 0 and moved to the price as a group. The colour is that of the last candle alone
 * and can differ from the line's, which follows the whole period.
 */
const LastPrice = ({ layout: { last, lastLevel, plotWidth, axisWidth } }: Props) => (
  <g transform={`translate(0 ${lastLevel.y})`}>
    <line x2={plotWidth} stroke={candleColor(last)} strokeDasharray="4 3" opacity={0.7} />
    <rect x={plotWidth + 2} y={-9} width={axisWidth - 4} height={18} rx={4} fill={candleColor(last)} />
    <text x={plotWidth + 8} y={3.5} fontWeight={600} className="fill-canvas">
      {lastLevel.label}
    </text>
  </g>
);

/**
 * memo compares props by identity, and layChart makes a new object on each call, so the caller has
 * to keep its layout between pointer moves for this to spare any work. Later parts paint over
 * earlier ones, which puts the last price on top.
 */
export const ChartDrawing = memo(({ layout, type }: Props & { type: ChartType }) => (
  <>
    <Axes layout={layout} />
    <Volumes layout={layout} />
    {type === 'line' ? <Line layout={layout} /> : <Candles layout={layout} />}
    <LastPrice layout={layout} />
  </>
));
