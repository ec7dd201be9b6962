// The chosen asset at a glance.
import type { MarketQuote, Ticker } from '../../../../../shared/privacy/market';
import { formatCompact, formatPrice, formatQuotedPrice } from '../format/market-format';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { ChangePill } from './change-pill';
import { CoinBadge } from './coin-badge';
import { FlashingPrice } from './flashing-price';

/**
 * The price goes to FlashingPrice twice: as a number, which decides whether it lights up, and as
 * formatted text, which is what is shown. A change too small to alter the rounded text can
 * therefore still flash. The change pill gets the raw percentage and does its own formatting.
 */
export function AssetSummary({ ticker, quote }: { ticker: Ticker; quote: MarketQuote }) {
  const { t, locale } = usePrivacyScreenTranslator();
  const { symbol, name, last } = ticker;
  // Each label is both the React key and the end of a translation key under market, so renaming
  // one means renaming the text as well. The order here is the order on the screen. The volume is
  // an amount in the quote currency, not a count of coins, hence the quote behind it.
  const figures = [
    ['high24h', formatPrice(ticker.high_24h, quote, locale)],
    ['low24h', formatPrice(ticker.low_24h, quote, locale)],
    ['volume24h', `${formatCompact(ticker.volume_24h, locale)} ${quote}`],
  ] as const;
  return (
    <section
      aria-label={`${name} ${symbol}`}
      className="flex shrink-0 flex-wrap items-center justify-between gap-x-8 gap-y-3"
    >
      <div className="flex items-center gap-3.5">
        <CoinBadge symbol={symbol} size={44} />
        <div>
          <h2 className="flex items-baseline gap-2 font-semibold text-body">
            {name}
            <span className="font-normal text-caption text-muted">
              {symbol}/{quote}
            </span>
          </h2>
          <div className="flex items-center gap-3">
            <FlashingPrice value={last} className="font-semibold text-display">
              {formatQuotedPrice(last, quote, locale)}
            </FlashingPrice>
            <ChangePill percent={ticker.change_24h_pct} isLarge />
          </div>
        </div>
      </div>
      <dl className="flex gap-7">
        {figures.map(([label, figure]) => (
          <div key={label}>
            <dt className="text-micro text-muted">{t(`market.${label}`)}</dt>
            <dd className="font-medium text-body-sm tabular-nums">{figure}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
