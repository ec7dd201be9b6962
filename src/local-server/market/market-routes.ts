// Serves the prices of the privacy screen. No exchange is asked: they are samples, and say so.
import * as v from 'valibot';
import { MAX_WATCHLIST } from '../../shared/app/settings';
import {
  MARKET_INTERVALS,
  MARKET_PATH,
  MARKET_QUOTES,
  MARKET_SAMPLES,
  type MarketSnapshot,
  MarketSymbolSchema,
} from '../../shared/privacy/market';
import type { Logins } from '../account/logins';
import { type Clock, isoTime } from '../frame/clock';
import type { Routes } from '../frame/front-door';
import { Refusal } from '../frame/refusal';
import { sampleAsset } from './sample-prices';

const Query = v.object({
  symbols: v.pipe(
    v.string(),
    v.transform((list) => [...new Set(list.split(','))]),
    v.array(MarketSymbolSchema),
    v.maxLength(MAX_WATCHLIST),
  ),
  quote: v.picklist(MARKET_QUOTES),
  klines: v.optional(MarketSymbolSchema),
  interval: v.optional(v.picklist(MARKET_INTERVALS), '1h'),
});

export function serveMarket(routes: Routes, { clock, logins }: { clock: Clock; logins: Pick<Logins, 'authenticate'> }) {
  routes.get(MARKET_PATH, (call) => {
    logins.authenticate(call.req.header('Authorization'));
    const query = v.safeParse(Query, call.req.query());
    if (!query.success) throw new Refusal(400, 'invalid_request', 'Name up to 20 symbols and a quote currency.');
    const { symbols, quote, klines, interval } = query.output;
    const nowMs = clock.now();
    const asset = (symbol: string) => sampleAsset(symbol, quote, nowMs);
    return call.json({
      updated_at: isoTime(nowMs),
      source: MARKET_SAMPLES,
      attribution: { name: 'Sample prices', url: 'https://example.com/' },
      stale: false,
      quote,
      tickers: symbols.map((symbol) => asset(symbol).ticker()),
      klines: klines === undefined ? null : { symbol: klines, interval, points: asset(klines).candles(interval) },
    } satisfies MarketSnapshot);
  });
}
