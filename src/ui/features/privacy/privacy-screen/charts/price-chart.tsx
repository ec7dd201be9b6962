// The price history of one asset, which pointer and arrow keys can read candle by candle.
import { Fragment, type KeyboardEvent, type PointerEvent, useId, useMemo, useState } from 'react';
import type { Candle, MarketInterval, MarketQuote } from '../../../../../shared/privacy/market';
import { dateFormat } from '../../../../texts/formatters';
import { formatChange, formatCompact, formatPrice } from '../format/market-format';
import type { ChartType } from '../privacy-screen-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { ChartDrawing, candleColor, trendColor } from './chart-drawing';
import { hoverIndex, layChart, TOP_PX } from './chart-layout';
import { useElementSize } from './use-element-size';

export type PriceChartProps = {
  /** At least one. */
  points: readonly Candle[];
  interval: MarketInterval;
  quote: MarketQuote;
  type: ChartType;
  symbol: string;
};

/**
 * A price of 110 against 100 gives 10. A reference of 0 has no meaningful percentage, so Readout
 * asks only when its reference is above 0.
 */
const percentFrom = (reference: number, price: number) => ((price - reference) / reference) * 100;

export function PriceChart({ points, interval, quote, type, symbol }: PriceChartProps) {
  const { t, locale } = usePrivacyScreenTranslator();
  const { ref, width, height } = useElementSize();
  const descriptionId = useId();
  // The index of the candle being read, or null for none. Pointer and keys write the same state,
  // so the arrow keys go on from where the pointer was; leaving with the pointer or losing focus
  // clears it.
  const [pointedAt, setPointedAt] = useState<number | null>(null);
  // There may be no layout, so the drawing and the pointer handler check for it. The readout does
  // not need one and works from the points alone.
  const layout = useMemo(
    () => layChart({ points, interval, quote, locale, width, height }),
    [points, interval, quote, locale, width, height],
  );
  // The points can be replaced by a shorter list while an index is still held. Index 80 with 50
  // points left then counts as nothing pointed at, instead of reading past the end.
  const hovered = pointedAt !== null && pointedAt < points.length ? pointedAt : null;
  const lastIndex = points.length - 1;
  // A candle is a tuple of time, open, high, low, close and volume, so 4 is the close. The
  // assertion relies on there being at least one point.
  const lastClose = points[lastIndex]![4];

  function onPointerMove({ clientX, currentTarget }: PointerEvent) {
    // The pointer's position is relative to the window, so the chart's left edge is taken off
    // first. It has to be currentTarget, the element with the handler, because the target may be a
    // shape inside the drawing. Without a layout this sets null.
    setPointedAt(
      layout && hoverIndex(clientX - currentTarget.getBoundingClientRect().left, layout.plotWidth, points.length),
    );
  }

  function onKeyDown(event: KeyboardEvent) {
    // With nothing pointed at, the keys start from the newest candle: ArrowLeft goes to the one
    // before it, ArrowRight shows the newest itself.
    const from = hovered ?? lastIndex;
    // Null and undefined differ here: Escape maps to null and clears the readout, while a key that
    // is not listed gives undefined and is left alone.
    const targets: Record<string, number | null> = {
      ArrowLeft: Math.max(0, from - 1),
      ArrowRight: Math.min(lastIndex, from + 1),
      Home: 0,
      End: lastIndex,
      Escape: null,
    };
    const target = targets[event.key];
    if (target === undefined) return;
    // Only the keys handled here lose their default, such as scrolling the page. Tab must keep its
    // own, or focus could not leave the chart.
    event.preventDefault();
    setPointedAt(target);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a picture, not a form
    <div
      ref={ref}
      role="group"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys walk through the candles
      tabIndex={0}
      aria-roledescription={t('market.chart')}
      aria-label={t('market.chartLabel', { symbol, interval: t(`market.intervalNames.${interval}`) })}
      aria-describedby={descriptionId}
      className="relative min-h-[280px] flex-1 rounded-sm"
      onPointerMove={onPointerMove}
      onPointerLeave={() => setPointedAt(null)}
      onBlur={() => setPointedAt(null)}
      onKeyDown={onKeyDown}
    >
      <span id={descriptionId} hidden>
        {symbol} · {t('market.ohlcNames.close')} {formatPrice(lastClose, quote, locale)} ·{' '}
        {formatChange(percentFrom(points[0]![1], lastClose), locale)}
      </span>
      {layout && (
        <svg aria-hidden="true" width={width} height={height} className="absolute text-[10.5px] tabular-nums">
          <ChartDrawing layout={layout} type={type} />
          {hovered !== null && (
            <path
              d={`M${layout.xOf(hovered)},${TOP_PX}V${layout.volumeBottom}M0,${layout.yOf(points[hovered]![4])}H${layout.plotWidth}`}
              strokeDasharray="3 3"
              className="stroke-subtle"
            />
          )}
        </svg>
      )}
      {hovered !== null && (
        <Readout point={points[hovered]!} before={points[hovered - 1]} interval={interval} quote={quote} />
      )}
    </div>
  );
}

/**
 * The candle before is undefined for the first point.
 */
type ReadoutProps = Pick<PriceChartProps, 'interval' | 'quote'> & { point: Candle; before: Candle | undefined };

function Readout({ point, before, interval, quote }: ReadoutProps) {
  const { t, locale } = usePrivacyScreenTranslator();
  const [time, open, high, low, close, volume] = point;
  // The change is measured from the previous close, so a close of 210 after one of 200 reads as
  // 5%. The first candle has none before it and is measured from its own open.
  const reference = before?.[4] ?? open;
  // For daily candles this is false, which spreads to nothing, so the date stands without a time
  // of day.
  const clock = interval !== '1d' && ({ hour: '2-digit', minute: '2-digit' } as const);
  // Each name is also the end of a translation key and the React key of its row.
  const prices = [
    ['open', open],
    ['high', high],
    ['low', low],
    ['close', close],
  ] as const;
  return (
    <div
      data-testid="chart-readout"
      className="pointer-events-none absolute top-2 left-2 min-w-44 rounded-md border border-line bg-raised px-2.5 py-2 text-micro tabular-nums shadow-mid"
    >
      <div className="mb-1 flex justify-between gap-4 font-semibold">
        {dateFormat(locale, { day: 'numeric', month: 'short', ...clock }).format(time)}
        {reference > 0 && (
          <span style={{ color: trendColor(reference, close) }}>
            {formatChange(percentFrom(reference, close), locale)}
          </span>
        )}
      </div>
      <dl className="grid grid-cols-[auto_auto] justify-between gap-x-4 [&>dd]:text-right [&>dt]:text-muted">
        {prices.map(([name, price]) => (
          <Fragment key={name}>
            <dt>{t(`market.ohlcNames.${name}`)}</dt>
            <dd style={{ color: candleColor(point) }}>{formatPrice(price, quote, locale)}</dd>
          </Fragment>
        ))}
        <dt>{t('market.ohlcNames.volume')}</dt>
        <dd>{formatCompact(volume, locale)}</dd>
      </dl>
    </div>
  );
}
