// The assets that rose and fell the most in a day.
import type { Ticker } from '../../../../../shared/privacy/market';
import { changeDirection, type Direction } from '../format/market-format';

export function topMovers(tickers: readonly Ticker[], count = 3) {
  const size = ({ change_24h_pct }: Ticker) => Math.abs(change_24h_pct ?? 0);
  const top = (direction: Direction) =>
    tickers
      .filter(({ change_24h_pct }) => changeDirection(change_24h_pct) === direction)
      .sort((a, b) => size(b) - size(a))
      .slice(0, count);
  return { gainers: top('up'), losers: top('down') };
}
