// The watchlist as tiles: the larger the more was traded, the stronger in colour the more it moved.
import { useMemo } from 'react';
import type { Ticker } from '../../../../../shared/privacy/market';
import { cn } from '../../../../kit/controls/class-names';
import { changeDirection, formatArrowChange, formatChange } from '../format/market-format';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import {
  heatLabelMode,
  heatmapWeights,
  ONE_LINE_BELOW_PX,
  SMALL_CHANGE_PX,
  SMALL_SYMBOL_PX,
  squarifyLayout,
  tileSize,
} from './heatmap-layout';
import { useElementSize } from './use-element-size';

/**
 * Taken off the width and height of each tile while its x and y stay, so the gap lies to its right
 * and below it.
 */
const GAP_PX = 3;
/**
 * From this change on, up or down, the colour grows no stronger.
 */
const FULL_COLOR_PERCENT = 8;
const COLORS = { up: 'var(--color-success)', down: 'var(--color-danger)', flat: 'var(--color-subtle)' };

/**
 * Holds the wanted size between min and max, then rounds it to whole pixels.
 */
const fontPx = (wanted: number, min: number, max: number) => Math.round(Math.min(max, Math.max(min, wanted)));

function tint(percent: number | null) {
  const color = COLORS[changeDirection(percent) ?? 'flat'];
  // Runs from 0.25 at no change to 1 at the full percentage, so even a still tile has a trace of
  // colour. A change of 4 gives 0.625, which mixes about 28% of the colour into the background and
  // 33% into the border. An unknown change counts as 0.
  const strength = 0.25 + 0.75 * Math.min(1, Math.abs(percent ?? 0) / FULL_COLOR_PERCENT);
  return {
    background: `color-mix(in srgb, ${color} ${strength * 45}%, var(--color-surface))`,
    borderColor: `color-mix(in srgb, ${color} ${strength * 40 + 8}%, var(--color-line))`,
  };
}

/**
 * Volumes become weights, weights become rectangles, and only then are the texts chosen, since
 * their form depends on the room that all small tiles have.
 */
function layTiles(tickers: readonly Ticker[], width: number, height: number, locale: string) {
  const weights = heatmapWeights(tickers.map(({ symbol, volume_24h }) => ({ id: symbol, volume: volume_24h })));
  const tiles = squarifyLayout(weights, 0, 0, width, height).map(({ id, x, y, w, h }) => {
    // The layout returns its tiles sorted by weight, so a ticker has to be found by its symbol,
    // not by its index. The ids come from these same tickers, so one is found. Symbols must be
    // unique, or two tiles would show the first ticker's name and change.
    const { name, change_24h_pct: percent } = tickers.find(({ symbol }) => symbol === id)!;
    // The size class is judged by what is left after the gap, as that is the size the button is
    // drawn in.
    const inner = { w: Math.max(0, w - GAP_PX), h: Math.max(0, h - GAP_PX) };
    const texts = { plain: formatChange(percent, locale), arrow: formatArrowChange(percent, locale) };
    return { symbol: id, name, percent, x, y, ...inner, ...texts, size: tileSize(inner) };
  });
  // Big and tiny tiles have no say here, or one tiny tile could take the change away from all the
  // others. Without small tiles the mode is 'arrow', which then affects no visible text.
  const mode = heatLabelMode(tiles.filter(({ size }) => size === 'small'));
  // The change is false where the mode is 'none', and the button then shows the symbol alone. A
  // tiny tile may carry a text here too, but the button leaves out both its texts; its aria-label
  // still names the asset and the change.
  return tiles.map((tile) => ({ ...tile, change: tile.size === 'big' ? tile.arrow : mode !== 'none' && tile[mode] }));
}

export type MarketHeatmapProps = {
  tickers: readonly Ticker[];
  selected: string | null;
  onSelect: (symbol: string) => void;
};

export function MarketHeatmap({ tickers, selected, onSelect }: MarketHeatmapProps) {
  const { t, locale } = usePrivacyScreenTranslator();
  const { ref, width, height } = useElementSize();
  // Both sizes are 0 until the element is measured, which gives an empty list, so the first render
  // has no buttons.
  const tiles = useMemo(() => layTiles(tickers, width, height, locale), [tickers, width, height, locale]);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a picture, not a form
    <div ref={ref} role="group" aria-label={t('market.heatmapLabel')} className="relative min-h-[180px] flex-1">
      {tiles.map(({ symbol, name, percent, x, y, w, h, size, plain, change }) => {
        const isBig = size === 'big';
        // The texts of a big tile grow with its shorter side: 120 by 80 gives a symbol of 19 px
        // and a change of 12 px. Small tiles keep the fixed sizes that the fitting was computed
        // with.
        const side = Math.min(w, h);
        return (
          <button
            key={symbol}
            type="button"
            aria-pressed={symbol === selected}
            aria-label={`${name} ${symbol}, ${plain}`}
            onClick={() => onSelect(symbol)}
            className={cn(
              'absolute flex items-center justify-center overflow-hidden rounded-sm border px-1 leading-tight',
              'hover:brightness-110 aria-pressed:shadow-[inset_0_0_0_1.5px_var(--color-foreground)]',
              h < ONE_LINE_BELOW_PX ? 'gap-1.5' : 'flex-col gap-0.5',
            )}
            style={{ left: x, top: y, width: w, height: h, ...tint(percent) }}
          >
            {size !== 'tiny' && (
              <>
                <span
                  className="max-w-full truncate font-semibold"
                  style={{ fontSize: isBig ? fontPx(side / 4.2, 15, 26) : SMALL_SYMBOL_PX }}
                >
                  {symbol}
                </span>
                {change && (
                  <span
                    className="whitespace-nowrap tabular-nums"
                    style={{ fontSize: isBig ? fontPx(side / 6.5, 12, 17) : SMALL_CHANGE_PX }}
                  >
                    {change}
                  </span>
                )}
              </>
            )}
          </button>
        );
      })}
    </div>
  );
}
