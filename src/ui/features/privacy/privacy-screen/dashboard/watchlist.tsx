// The watched assets to choose from: a column in a wide window, a row of chips in a narrow one.
import { Search } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import type { MarketQuote, Ticker } from '../../../../../shared/privacy/market';
import { TextInput } from '../../../../kit/controls/text-input';
import { directionClass, formatArrowChange, formatChange, formatPrice, rangePosition } from '../format/market-format';
import { selectMarketSymbol } from '../market-loader';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { pillClass } from './change-pill';
import { CoinBadge } from './coin-badge';
import { FlashingPrice } from './flashing-price';

/**
 * `selected` may be null or name a symbol that is not among the tickers; then no entry is marked.
 */
type Props = { tickers: readonly Ticker[]; selected: string | null };

/**
 * The search text lives here and filters only this column; the tickers in the store stay as they
 * are, and the number in the heading counts them all, not the matches. The column is hidden in a
 * window narrower than `lg`, where `TickerChipStrip` is shown.
 */
export function WatchlistPanel({ tickers, selected, quote }: Props & { quote: MarketQuote }) {
  const { t } = usePrivacyScreenTranslator();
  const [search, setSearch] = useState('');
  // Names are raised to upper case for the comparison but symbols are taken as they are, so a
  // symbol must already be in upper case to be found. Typing " bit " looks for "BIT". A search of
  // nothing but spaces keeps the full list.
  const wanted = search.trim().toUpperCase();
  const matches = tickers.filter(({ symbol, name }) => symbol.includes(wanted) || name.toUpperCase().includes(wanted));
  // One option alone can be reached with Tab, and the arrow keys do the rest. If the search has
  // filtered out the selected asset, `findIndex` gives −1, which is raised to 0; without that no
  // option could be reached with Tab.
  const tabStop = Math.max(
    0,
    matches.findIndex(({ symbol }) => symbol === selected),
  );

  // Moves the selection and the focus together. `from` is a place among the matches, not among all
  // tickers.
  function move(event: KeyboardEvent, from: number) {
    const last = matches.length - 1;
    // All four targets are worked out first and the pressed key picks one. The ends hold instead
    // of wrapping round: with three matches, ArrowDown on index 2 gives min(2, 3) = 2.
    const index = { ArrowDown: Math.min(last, from + 1), ArrowUp: Math.max(0, from - 1), Home: 0, End: last }[
      event.key
    ];
    // Compared with undefined because 0 is a valid target. Other keys leave here before
    // `preventDefault`, so Tab and Enter keep their usual effect.
    if (index === undefined) return;
    // Keeps the arrow keys, Home and End from scrolling the list as well.
    event.preventDefault();
    // The index is in range, since only a drawn option calls this and so there is at least one
    // match. Each step asks for new prices; the loader drops the answers to older requests when
    // keys are pressed quickly.
    selectMarketSymbol(matches[index]!.symbol);
    // Relies on the options being the direct children of the listbox, in the order of `matches`. A
    // wrapper or a heading among them would send the focus to the wrong place.
    (event.currentTarget.parentElement?.children[index] as HTMLElement | undefined)?.focus();
  }

  return (
    <aside
      aria-label={t('market.watchlistLabel')}
      className="flex w-72 shrink-0 flex-col border-line border-r max-lg:hidden"
    >
      <div className="flex items-baseline justify-between px-4 pt-4">
        <h2 className="font-semibold text-body-sm">{t('market.watchlist')}</h2>
        <span className="text-caption text-subtle tabular-nums">{tickers.length}</span>
      </div>
      <div className="relative mx-3 my-2.5">
        <Search aria-hidden className="pointer-events-none absolute top-2 left-2.5 size-4 text-subtle" />
        <TextInput
          aria-label={t('market.search')}
          placeholder={t('market.searchPlaceholder')}
          spellCheck={false}
          className="h-8 w-full pl-8"
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
      </div>
      {matches.length > 0 && (
        <div
          role="listbox"
          aria-label={t('market.watchlistLabel')}
          className="flex flex-col gap-0.5 overflow-y-auto px-2 py-1"
        >
          {matches.map((ticker, index) => (
            <button
              key={ticker.symbol}
              type="button"
              role="option"
              aria-selected={ticker.symbol === selected}
              tabIndex={index === tabStop ? 0 : -1}
              className="flex items-center gap-2.5 rounded-md px-2 py-2 text-left hover:bg-hover aria-selected:bg-pressed"
              onClick={() => selectMarketSymbol(ticker.symbol)}
              onKeyDown={(event) => move(event, index)}
            >
              <WatchlistRow ticker={ticker} quote={quote} />
            </button>
          ))}
        </div>
      )}
      {matches.length === 0 && wanted && (
        <p className="p-6 text-center text-caption text-muted">{t('market.noMatch')}</p>
      )}
    </aside>
  );
}

function WatchlistRow({ ticker, quote }: { ticker: Ticker; quote: MarketQuote }) {
  const { t, locale } = usePrivacyScreenTranslator();
  const { symbol, name, last, change_24h_pct: percent } = ticker;
  // Null when the day's low or high is missing or the two are reversed; the bar is then left out.
  // A price of 115 between 100 and 120 gives 0.75, so the dot is centred at 75 % of the bar.
  const position = rangePosition(last, ticker.low_24h, ticker.high_24h);
  return (
    <>
      <CoinBadge symbol={symbol} />
      <span className="flex min-w-0 flex-1 flex-col gap-1">
        <span className="flex items-baseline gap-1.5">
          <span className="font-semibold text-body-sm">{symbol}</span>
          <span className="mr-auto truncate text-micro text-muted">{name}</span>
          <FlashingPrice value={last} className="font-medium text-body-sm">
            {formatPrice(last, quote, locale)}
          </FlashingPrice>
        </span>
        <span className="flex items-center justify-end gap-3">
          {position !== null && (
            <span
              title={t('market.rangePosition')}
              className="relative mr-auto h-1 max-w-[120px] flex-1 rounded-full bg-linear-to-r from-danger-line via-line to-success-line"
            >
              <span
                className="-translate-1/2 absolute top-1/2 size-1.5 rounded-full bg-muted"
                style={{ left: `${position * 100}%` }}
              />
            </span>
          )}
          <span className={pillClass(percent)}>{formatArrowChange(percent, locale)}</span>
        </span>
      </span>
    </>
  );
}

/**
 * Offers every ticker, without a search, as toggle buttons that go through the same
 * `selectMarketSymbol` as the column. The padding gives the chips room inside the scrolling box,
 * which cuts off what sticks out, and the negative margin takes that room back from the layout.
 */
export function TickerChipStrip({ tickers, selected }: Props) {
  const { t, locale } = usePrivacyScreenTranslator();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset does not shrink below its content
    <div
      role="group"
      aria-label={t('market.watchlistLabel')}
      className="-m-1 flex shrink-0 gap-1.5 overflow-x-auto p-1 lg:hidden"
    >
      {tickers.map(({ symbol, change_24h_pct: percent }) => (
        <button
          key={symbol}
          type="button"
          aria-pressed={symbol === selected}
          className="flex shrink-0 gap-1.5 rounded-full border border-line bg-surface px-3 py-1.5 text-caption hover:bg-surface-hover aria-pressed:border-control aria-pressed:bg-pressed"
          onClick={() => selectMarketSymbol(symbol)}
        >
          <span className="font-semibold">{symbol}</span>
          <span className={`tabular-nums ${directionClass(percent)}`}>{formatChange(percent, locale)}</span>
        </button>
      ))}
    </div>
  );
}
