// The chart of the chosen asset, with the choice of its interval and its kind.
import { ChartCandlestick, ChartLine } from 'lucide-react';
import { MARKET_INTERVALS, type MarketSnapshot } from '../../../../../shared/privacy/market';
import { SegmentedControl } from '../../../../kit/controls/segmented-control';
import { PriceChart } from '../charts/price-chart';
import { loadMarketView } from '../market-loader';
import { setMarketChartType, usePrivacyScreenStore } from '../privacy-screen-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { MarketCard } from './market-card';
import { Shimmer } from './placeholders';

/**
 * Exactly one of three things fills the card below the controls: the chart, a shimmer while
 * loading, or a note that there is no chart. Choosing an interval starts a load, while choosing
 * the chart type only changes the store and redraws the same points.
 */
export function ChartCard({
  snapshot: { klines, quote },
  selected,
}: {
  snapshot: MarketSnapshot;
  selected: string | null;
}) {
  const { t } = usePrivacyScreenTranslator();
  const { interval, chartType, loading } = usePrivacyScreenStore();
  // The candles in the snapshot may still belong to an earlier choice. If 1d has just been chosen
  // and the points are for another interval, this is false, so old candles never appear under the
  // new label. Without klines the first comparison fails, also when nothing is selected, since
  // undefined is not null; the later reads are therefore reached only with klines present.
  const hasChart = klines?.symbol === selected && klines.interval === interval && klines.points.length > 0;
  return (
    <MarketCard label={t('market.chart')} isHeaded={false} className="min-h-[348px] flex-1">
      <div className="flex justify-between gap-3">
        <SegmentedControl
          size="sm"
          label={t('market.interval')}
          value={interval}
          options={MARKET_INTERVALS.map((value) => ({ value, label: t(`market.intervals.${value}`) }))}
          onChange={(chosen) => void loadMarketView({ interval: chosen })}
        />
        <SegmentedControl
          size="sm"
          label={t('market.chartType')}
          value={chartType}
          options={[
            { value: 'candles', label: t('market.candles'), icon: <ChartCandlestick aria-hidden /> },
            { value: 'line', label: t('market.line'), icon: <ChartLine aria-hidden /> },
          ]}
          onChange={setMarketChartType}
        />
      </div>
      {hasChart && (
        <PriceChart points={klines.points} interval={interval} quote={quote} type={chartType} symbol={klines.symbol} />
      )}
      {!hasChart && loading && <Shimmer className="flex-1" />}
      {!hasChart && !loading && <p className="m-auto text-body-sm text-muted">{t('market.noChart')}</p>}
    </MarketCard>
  );
}
