// The winners and the losers of the day.
import type { MarketSnapshot } from '../../../../../shared/privacy/market';
import { formatPrice } from '../format/market-format';
import { selectMarketSymbol } from '../market-loader';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { ChangePill } from './change-pill';
import { CoinBadge } from './coin-badge';
import { MarketCard } from './market-card';
import { topMovers } from './top-movers';

/**
 * The first word of each pair is both a key of what `topMovers` returns and the name of the
 * heading's text; the second names the text for an empty list. `as const` keeps them as literals,
 * so that `movers[list]` can be typed.
 */
const LISTS = [
  ['gainers', 'noGainers'],
  ['losers', 'noLosers'],
] as const;

export function MoversCard({ snapshot: { tickers, quote } }: { snapshot: MarketSnapshot }) {
  const { t, locale } = usePrivacyScreenTranslator();
  // At most three assets a side, strongest first. Changes of 5, 2, 9, 1 and −0.3 give 9, 5, 2 as
  // gainers and −0.3 as the one loser. A flat or missing change is in neither list, so both can be
  // empty even when there are tickers.
  const movers = topMovers(tickers);
  return (
    <MarketCard label={t('market.movers')}>
      <div className="grid gap-x-8 gap-y-2 sm:max-xl:grid-cols-2">
        {LISTS.map(([list, emptyText]) => (
          <div key={list} className="flex flex-col">
            <h3 className="text-micro text-muted">{t(`market.${list}`)}</h3>
            {movers[list].map(({ symbol, last, change_24h_pct }) => (
              <button
                key={symbol}
                type="button"
                className="-mx-1.5 flex items-center gap-2.5 rounded-md px-1.5 py-1 text-body-sm hover:bg-hover"
                onClick={() => selectMarketSymbol(symbol)}
              >
                <CoinBadge symbol={symbol} size={22} />
                <span className="mr-auto font-semibold">{symbol}</span>
                <span className="text-muted tabular-nums">{formatPrice(last, quote, locale)}</span>
                <ChangePill percent={change_24h_pct} />
              </button>
            ))}
            {movers[list].length === 0 && <p className="py-1.5 text-caption text-subtle">{t(`market.${emptyText}`)}</p>}
          </div>
        ))}
      </div>
    </MarketCard>
  );
}
