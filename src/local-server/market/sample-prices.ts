// Made-up prices. Each is a function of its symbol and the time alone, so that tickers and candles always agree and
// nothing has to be stored.
import {
  type Candle,
  INTERVAL_MS,
  type MarketInterval,
  type MarketQuote,
  type Ticker,
} from '../../shared/privacy/market';
import { DAY_MS, MINUTE_MS } from '../frame/clock';

type Asset = [name: string, dollars: number, dailyVolume: number];

const ASSETS = new Map<string, Asset>([
  ['BTC', ['Bitcoin', 94_000, 2.4e9]],
  ['ETH', ['Ethereum', 3_300, 1.3e9]],
  ['BNB', ['BNB', 690, 2.1e8]],
  ['SOL', ['Solana', 185, 5.6e8]],
  ['XRP', ['XRP', 2.2, 4.3e8]],
  ['DOGE', ['Dogecoin', 0.24, 2.6e8]],
  ['ADA', ['Cardano', 0.78, 1.2e8]],
  ['TRX', ['TRON', 0.27, 9e7]],
  ['AVAX', ['Avalanche', 28, 6e7]],
  ['DOT', ['Polkadot', 5.1, 4e7]],
  ['LINK', ['Chainlink', 18, 7e7]],
  ['LTC', ['Litecoin', 102, 6e7]],
  ['SHIB', ['Shiba Inu', 0.000_016, 5e7]],
  ['TON', ['Toncoin', 3.6, 3e7]],
]);
const PER_DOLLAR: Readonly<Record<MarketQuote, number>> = { USDT: 1, IDR: 16_250 };

const CANDLES = 96;
const QUARTER_MS = INTERVAL_MS['15m'];
const LOOK_EVERY_MS = 3 * MINUTE_MS;
/** From half a minute to two months. The longer a wave, the higher it is, as in a random walk. */
const WAVES = Array.from({ length: 12 }, (_, index) => {
  const lengthMs = 30_000 * 3 ** index;
  return { lengthMs, height: 0.03 * (lengthMs / DAY_MS) ** 0.42 };
});

/** From -1 to 1; always the same for the same two numbers. */
function scatter(seed: number, step: number): number {
  let bits = Math.imul(seed ^ step, 0x9e3779b1);
  bits = Math.imul(bits ^ (bits >>> 15), 0x85ebca6b);
  bits = Math.imul(bits ^ (bits >>> 13), 0xc2b2ae35);
  return (bits ^ (bits >>> 16)) / 2 ** 31;
}

function wave(seed: number, position: number): number {
  const step = Math.floor(position);
  const from = scatter(seed, step);
  return from + (scatter(seed, step + 1) - from) * (position - step);
}

export function sampleAsset(symbol: string, quote: MarketQuote, nowMs: number) {
  const seed = [...symbol].reduce((sum, letter) => Math.imul(sum + letter.charCodeAt(0), 0x2c1b3c6d), 7);
  const [name, dollars, dailyVolume] = ASSETS.get(symbol) ?? [symbol, 10 ** (2 * scatter(seed, 0)), 3e7];
  const rate = PER_DOLLAR[quote];

  function priceAt(atMs: number): number {
    const swing = WAVES.reduce(
      (sum, { lengthMs, height }, index) => sum + height * wave(seed + index * 0x1000193, atMs / lengthMs),
      0,
    );
    return dollars * rate * Math.exp(swing);
  }

  /** From the start of a quarter of an hour, at most up to now. */
  function candle(fromMs: number, lengthMs: number): Candle {
    const untilMs = Math.min(fromMs + lengthMs, nowMs);
    const prices = [];
    let volume = 0;
    for (let atMs = fromMs; atMs < untilMs; atMs += LOOK_EVERY_MS) {
      const bustle = wave(seed, atMs / (40 * MINUTE_MS)) + 0.6 * wave(~seed, atMs / (2 * DAY_MS));
      volume += (dailyVolume * rate * Math.exp(bustle) * Math.min(LOOK_EVERY_MS, untilMs - atMs)) / DAY_MS;
      prices.push(priceAt(atMs));
    }
    const close = priceAt(untilMs);
    return [fromMs, priceAt(fromMs), Math.max(close, ...prices), Math.min(close, ...prices), close, volume];
  }

  const startOf = (lengthMs: number) => nowMs - (nowMs % lengthMs);

  return Object.freeze({
    ticker(): Ticker {
      const [, open, high, low, last, volume] = candle(startOf(QUARTER_MS) + QUARTER_MS - DAY_MS, DAY_MS);
      const change = (last / open - 1) * 100;
      return { symbol, name, last, change_24h_pct: change, high_24h: high, low_24h: low, volume_24h: volume };
    },
    candles(interval: MarketInterval): Candle[] {
      const lengthMs = INTERVAL_MS[interval];
      const firstMs = startOf(lengthMs) - (CANDLES - 1) * lengthMs;
      return Array.from({ length: CANDLES }, (_, index) => candle(firstMs + index * lengthMs, lengthMs));
    },
  });
}
