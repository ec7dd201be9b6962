// The round mark of an asset.
import { coinBadgeColors } from '../format/coin-colors';

/**
 * Symbols not listed here show their letters instead.
 */
const COIN_GLYPHS: Readonly<Record<string, string>> = { BTC: '₿', ETH: 'Ξ', DOGE: 'Ð', LTC: 'Ł' };

export function CoinBadge({ symbol, size = 28 }: { symbol: string; size?: number }) {
  const glyph = COIN_GLYPHS[symbol];
  // Up to three letters are shown whole, longer symbols by their first two, so USDT becomes US.
  const letters = symbol.length <= 3 ? symbol : symbol.slice(0, 2);
  // Three letters need a smaller font to fit the circle: 13.2 px at size 44.
  const letterShare = letters.length === 3 ? 0.3 : 0.36;
  return (
    <span
      aria-hidden
      className="flex shrink-0 select-none items-center justify-center rounded-full font-semibold leading-none tracking-[-0.02em]"
      style={{ width: size, height: size, fontSize: size * (glyph ? 0.52 : letterShare), ...coinBadgeColors(symbol) }}
    >
      {glyph ?? letters}
    </span>
  );
}
