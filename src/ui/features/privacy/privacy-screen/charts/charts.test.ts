/*
 * Checks the geometry of the heatmap and the price chart by calling the layout functions with
 * small hand-made inputs and comparing numbers and labels, without rendering anything. The tests
 * share no state and can run in any order. Several expected values follow from constants in
 * chart-layout, so a change there has to be worked through here as well.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Candle } from '../../../../../shared/privacy/market';
import { hoverIndex, layChart } from './chart-layout';
import { heatLabelMode, heatmapWeights, squarifyLayout } from './heatmap-layout';
import { timeTicks } from './time-ticks';

test('the heatmap lays its tiles as square as it can, and leaves nobody out', () => {
  // The weights add up to 24, the area of the 6 by 4 box, so each tile's area equals its weight: 6
  // becomes 3 by 2.
  const items = [6, 6, 4, 3, 2, 2, 1].map((weight, index) => ({ id: String(index), weight }));
  assert.deepEqual(
    squarifyLayout(items, 0, 0, 6, 4).map(({ x, y, w, h }) => [x, y, w, h].map((value) => +value.toFixed(3)).join(' ')),
    [
      '0 0 3 2',
      '0 2 3 2',
      '3 0 1.714 2.333',
      '4.714 0 1.286 2.333',
      '3 2.333 1.2 1.667',
      '4.2 2.333 1.2 1.667',
      '5.4 2.333 0.6 1.667',
    ],
  );
  const weigh = (volumes: Array<number | null>) =>
    heatmapWeights(volumes.map((volume) => ({ id: '', volume }))).map(({ weight }) => Math.round(weight));
  // The first two are square roots of the volumes. An unknown volume gets the same floor as a tiny
  // one, whose root would be only 10,000.
  assert.deepEqual(weigh([1e12, 4e11, null, 1e8]), [1_000_000, 632_456, 57_486, 57_486]);
  // With no volume at all, everyone weighs the same instead of nothing.
  assert.deepEqual(weigh([null, 0]), [1, 1]);
});

test('the narrowest of the small tiles decides about the text of all', () => {
  // Only the width varies, so it alone explains the change of mode; the tile of 90 never rescues
  // its narrow neighbour.
  const tile = (w: number) => ({ w, h: 45, symbol: 'BTC', plain: '+1.00%', arrow: '▲ +1.00%' });
  assert.deepEqual(
    [70, 55, 45].map((w) => heatLabelMode([tile(90), tile(w)])),
    ['arrow', 'plain', 'none'],
  );
});

test('time labels stand at round local times, and never over the edge', () => {
  // Built from local parts, because the labels name local hours.
  const times = Array.from({ length: 48 }, (_, hour) => new Date(2026, 0, 12, hour).getTime());
  const ticks = timeTicks(times, '1h', 600, 'en-US');
  assert.deepEqual(
    ticks.map(({ label }) => label),
    ['Jan 12', '06:00', '12:00', '18:00', 'Jan 13', '06:00', '12:00', '18:00'],
  );
  // The first label starts at its point instead of being centred, which keeps it inside the left
  // edge.
  assert.deepEqual([ticks[0]?.anchor, ticks[0]?.major, ticks[1]?.major], ['start', true, false]);
});

test('a single flat candle is drawn in the middle, and nonsense is not drawn at all', () => {
  const lay = (point: Candle) =>
    layChart({ points: [point], interval: '1h', quote: 'USDT', locale: 'en-US', width: 600, height: 332 });
  const { barWidth, lastLevel, levels, plotWidth } = lay([0, 100, 100, 100, 100, 0])!;
  // The price area runs from 10 to 262, so its middle is 136; a lone bar reaches the cap of 18.
  assert.deepEqual([barWidth, lastLevel.y, levels.length >= 3], [18, 136, true]);
  // The right edge still belongs to the last of ten points, though the plain division would give
  // 10.
  assert.deepEqual(
    [-1, plotWidth, plotWidth + 1].map((x) => hoverIndex(x, plotWidth, 10)),
    [null, 9, null],
  );
  // Here the high of 1 lies below the low of 9.
  assert.equal(lay([0, 5, 1, 9, 5, 0]), null);
});
