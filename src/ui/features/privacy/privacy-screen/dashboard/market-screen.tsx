// The market dashboard that stands in place of the whole window. Nothing on it names the application.
import type { MarketSnapshot } from '../../../../../shared/privacy/market';
import { useAppStore } from '../../../../state/store/app-store';
import { MarketHeatmap } from '../charts/market-heatmap';
import { selectedMarketSymbol, selectMarketSymbol } from '../market-loader';
import { usePrivacyScreenStore } from '../privacy-screen-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { AssetSummary } from './asset-summary';
import { ChartCard } from './chart-card';
import { MarketCard } from './market-card';
import { MarketFooter } from './market-footer';
import { MarketHeader } from './market-header';
import { MoversCard } from './movers-card';
import { LOWER_GRID_CLASS, MarketEmptyState, MarketLoadingSkeleton, Shimmer } from './placeholders';
import { TickerChipStrip, WatchlistPanel } from './watchlist';

/**
 * Draws a snapshot that has arrived. `selected` comes from the store and may name a symbol that
 * these tickers do not hold, so the parts below must cope with a selection that has no ticker.
 */
function Prices({ snapshot, selected }: { snapshot: MarketSnapshot; selected: string | null }) {
  const { t } = usePrivacyScreenTranslator();
  const { tickers, quote } = snapshot;
  // No match, or a null `selected`, gives undefined. The summary is then replaced by a shimmer
  // 72px high, the height of the skeleton's top row, while the chart and the lower cards are still
  // drawn.
  const ticker = tickers.find(({ symbol }) => symbol === selected);
  return (
    <>
      {tickers.length > 0 && <TickerChipStrip tickers={tickers} selected={selected} />}
      {ticker ? <AssetSummary ticker={ticker} quote={quote} /> : <Shimmer className="h-[72px] shrink-0" />}
      <ChartCard snapshot={snapshot} selected={selected} />
      <div className={LOWER_GRID_CLASS}>
        <MarketCard label={t('market.heatmap')}>
          <MarketHeatmap tickers={tickers} selected={selected} onSelect={selectMarketSymbol} />
        </MarketCard>
        <MoversCard snapshot={snapshot} />
      </div>
    </>
  );
}

export function MarketScreen() {
  const state = usePrivacyScreenStore();
  const quoteSetting = useAppStore(({ settings }) => settings.privacyScreen.quote);
  const { market, loading } = state;
  const snapshot = market?.snapshot ?? null;
  // The quote of the snapshot comes first, because the prices on screen are in that currency until
  // a newly chosen one has loaded. After it come the choice made on the dashboard and then the
  // saved setting.
  const quote = snapshot?.quote ?? state.quote ?? quoteSetting;
  const selected = selectedMarketSymbol(state);
  // Used only while there is no snapshot. A reload therefore leaves the old prices in view and
  // shows itself through `aria-busy` alone. The empty state needs an answer that came without a
  // snapshot, since it reads the error from it.
  const withoutPrices =
    loading || !market ? <MarketLoadingSkeleton /> : <MarketEmptyState error={market.error} quote={quote} />;

  return (
    <div data-testid="market-screen" className="flex h-full flex-col">
      <MarketHeader quote={quote} />
      <div className="flex min-h-0 flex-1">
        <WatchlistPanel tickers={snapshot?.tickers ?? []} selected={selected} quote={quote} />
        <main aria-busy={loading} className="flex min-w-0 flex-1 flex-col gap-4 overflow-y-auto p-4">
          {snapshot ? <Prices snapshot={snapshot} selected={selected} /> : withoutPrices}
        </main>
      </div>
      <MarketFooter snapshot={snapshot} />
    </div>
  );
}
