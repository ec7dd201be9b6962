// Where the tiles of the heatmap lie, and how much text fits on them.
export type Weighted = { id: string; weight: number };
export type Rectangle = { id: string; x: number; y: number; w: number; h: number };
export type SmallTile = { w: number; h: number; symbol: string; plain: string; arrow: string };

export const SMALL_SYMBOL_PX = 11.5;
export const SMALL_CHANGE_PX = 10.5;
export const ONE_LINE_BELOW_PX = 40;
/**
 * The least share of the summed roots that a tile weighs, so that an asset without volume still
 * gets a visible tile.
 */
const WEIGHT_FLOOR = 0.035;

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/** By the root of the volume, or the largest asset would leave no room for the others. */
export function heatmapWeights(assets: ReadonlyArray<{ id: string; volume: number | null }>): Weighted[] {
  // A volume that is null, zero, negative or not finite counts as 0, which keeps NaN out of the
  // total.
  const root = (volume: number | null) => (volume && Number.isFinite(volume) && volume > 0 ? Math.sqrt(volume) : 0);
  const total = sum(assets.map(({ volume }) => root(volume)));
  // Volumes of 100 and 0 have the roots 10 and 0, so the weights are 10 and 0.35. The floor can
  // lift the sum above the total, which does no harm because squarifyLayout scales by its own sum.
  // If no asset has a volume, all weigh 1 and the tiles are equal.
  return assets.map(({ id, volume }) => ({ id, weight: total > 0 ? Math.max(root(volume), WEIGHT_FLOOR * total) : 1 }));
}

/**
 * A row along the side is sum / side thick, and a tile in it is area / thickness long, so length
 * over thickness is area * side² / sum². Only the largest and the smallest area can be the worst.
 * Areas 6 and 6 on a side of 4 give tiles of 3 by 2, and the result is 1.5.
 */
export function worstAspectRatio(areas: readonly number[], side: number): number {
  const scale = side ** 2 / sum(areas) ** 2;
  return Math.max(scale * Math.max(...areas), 1 / (scale * Math.min(...areas)));
}

/** The squarified treemap of Bruls, Huizing and van Wijk. */
export function squarifyLayout(items: readonly Weighted[], left: number, top: number, width: number, height: number) {
  const placed: Rectangle[] = [];
  if (!(width > 0 && height > 0)) return placed;
  const sorted = items
    .filter(({ weight }) => Number.isFinite(weight) && weight > 0)
    .sort((a, b) => b.weight - a.weight);
  const total = sum(sorted.map(({ weight }) => weight));
  const rest = sorted.map(({ id, weight }) => ({ id, area: (weight * width * height) / total }));
  let free = { x: left, y: top, w: width, h: height };

  while (rest.length > 0) {
    const { x, y, w, h } = free;
    const side = Math.min(w, h);
    const areasOf = (count: number) => rest.slice(0, count).map(({ area }) => area);
    const worstOf = (count: number) => worstAspectRatio(areasOf(count), side);
    let count = 1;
    // A row takes the next smaller tile as long as its worst tile gets no longer and thinner by
    // that.
    while (count < rest.length && worstOf(count + 1) <= worstOf(count)) count++;

    // This must be read before splice takes the row's tiles out of the rest.
    const thickness = sum(areasOf(count)) / side;
    const isColumn = w >= h;
    let offset = 0;
    for (const { id, area } of rest.splice(0, count)) {
      const length = area / thickness;
      placed.push(
        isColumn
          ? { id, x, y: y + offset, w: thickness, h: length }
          : { id, x: x + offset, y, w: length, h: thickness },
      );
      offset += length;
    }
    free = isColumn ? { x: x + thickness, y, w: w - thickness, h } : { x, y: y + thickness, w, h: h - thickness };
  }
  return placed;
}

export function tileSize({ w, h }: { w: number; h: number }): 'big' | 'small' | 'tiny' {
  if (w > 92 && h > 54) return 'big';
  return w < 44 || h < 30 ? 'tiny' : 'small';
}

function fits({ w, h, symbol }: SmallTile, change: string): boolean {
  const symbolWidth = symbol.length * SMALL_SYMBOL_PX * 0.62;
  const changeWidth = change.length * SMALL_CHANGE_PX * 0.62;
  // These two cases mirror the button in MarketHeatmap: from 40 px of height the texts are stacked
  // and the wider one counts, below that they share a line with 6 px between them. BTC with a
  // change of six characters needs about 51 px stacked, but 66 px on one line, each time plus the
  // 12 px held back.
  return w - 12 >= (h >= ONE_LINE_BELOW_PX ? Math.max(symbolWidth, changeWidth) : symbolWidth + 6 + changeWidth);
}

/** One choice for all small tiles, so that they look alike. */
export const heatLabelMode = (tiles: readonly SmallTile[]) =>
  (['arrow', 'plain'] as const).find((mode) => tiles.every((tile) => fits(tile, tile[mode]))) ?? 'none';
