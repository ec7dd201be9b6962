// The prices that the privacy screen shows: as the account API sends them, and as the page gets them.
import * as v from 'valibot';
import { DEFAULT_WATCHLIST, MARKET_SYMBOL_PATTERN, MAX_WATCHLIST } from '../app/settings';
import { matching } from '../base/schema-rules';

export const MARKET_PATH = '/v1/desktop/market';
export const MARKET_QUOTES = ['IDR', 'USDT'] as const;
export const MARKET_INTERVALS = ['15m', '1h', '4h', '1d'] as const;
/** The `source` of prices that are made up. */
export const MARKET_SAMPLES = 'samples';
export type MarketQuote = (typeof MARKET_QUOTES)[number];
export type MarketInterval = (typeof MARKET_INTERVALS)[number];

export const INTERVAL_MS: Readonly<Record<MarketInterval, number>> = {
  '15m': 900_000,
  '1h': 3_600_000,
  '4h': 14_400_000,
  '1d': 86_400_000,
};

export type MarketQuery = {
  readonly symbols: readonly string[];
  readonly quote: MarketQuote;
  /** The asset whose price history is wanted. */
  readonly klines: string | null;
  readonly interval: MarketInterval;
};

export function effectiveWatchlist(watchlist: readonly string[]): readonly string[] {
  const symbols = [...new Set(watchlist.filter((symbol) => MARKET_SYMBOL_PATTERN.test(symbol)))];
  return symbols.length > 0 ? symbols.slice(0, MAX_WATCHLIST) : DEFAULT_WATCHLIST;
}

const between = (min: number, max: number) => v.pipe(v.number(), v.minValue(min), v.maxValue(max));
const price = between(0, 1e15);
const amount = between(0, 1e20);
const printableName = matching(/^\P{Cc}{1,64}$/u);
const isDate = (time: string | number) => !Number.isNaN(new Date(time).getTime());

export const MarketSymbolSchema = matching(MARKET_SYMBOL_PATTERN);

export type Candle = [openedAtMs: number, open: number, high: number, low: number, close: number, volume: number];

/** A chart never draws backwards, and cannot label a time that is no date. */
const inOrder = (points: Candle[]) =>
  points
    .filter(([time]) => isDate(time))
    .sort(([a], [b]) => a - b)
    .filter(([time], index, sorted) => time !== sorted[index - 1]?.[0]);

export const PriceHistorySchema = v.object({
  symbol: MarketSymbolSchema,
  interval: v.picklist(MARKET_INTERVALS),
  points: v.pipe(
    v.array(v.strictTuple([amount, amount, amount, amount, amount, amount])),
    v.maxLength(200),
    v.transform(inOrder),
  ),
});

const TickerSchema = v.object({
  symbol: MarketSymbolSchema,
  name: printableName,
  last: price,
  change_24h_pct: v.nullable(between(-100, 1e6)),
  high_24h: v.nullable(price),
  low_24h: v.nullable(price),
  volume_24h: v.nullable(amount),
});

export const MarketSnapshotSchema = v.object({
  updated_at: v.pipe(
    v.string(),
    v.maxLength(64),
    v.check((time) => isDate(time)),
  ),
  source: matching(/^[a-z][a-z0-9_]{1,31}$/),
  attribution: v.object({
    name: printableName,
    url: v.pipe(v.string(), v.maxLength(200), v.startsWith('https://'), v.url()),
  }),
  /** The server itself calls its data old. */
  stale: v.boolean(),
  quote: v.picklist(MARKET_QUOTES),
  tickers: v.pipe(v.array(TickerSchema), v.maxLength(MAX_WATCHLIST)),
  klines: v.nullable(PriceHistorySchema),
});

export type Ticker = v.InferOutput<typeof TickerSchema>;
export type MarketSnapshot = v.InferOutput<typeof MarketSnapshotSchema>;
export type MarketError = 'signed_out' | 'offline' | 'rate_limited' | 'unavailable' | 'not_implemented';

export type MarketView = {
  readonly snapshot: MarketSnapshot | null;
  /** There is a snapshot, but it is not current. */
  readonly delayed: boolean;
  readonly fetchedAt: string | null;
  /** How the last fetch in this currency failed. */
  readonly error: MarketError | null;
};
