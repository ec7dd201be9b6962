// The last good prices on the disk, so that the dashboard is full at once after a restart and while offline.
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import {
  type MarketQuery,
  type MarketSnapshot,
  MarketSnapshotSchema,
  PriceHistorySchema,
} from '../../../../shared/privacy/market';
import type { Logger } from '../../../base/logging/log';
import { JsonStore } from '../../../base/storage/json-store';
import type { Timers } from '../../../base/timing/timers';

const MAX_CACHED_KLINES = 24;
const WRITE_DELAY_MS = 2_000;

const time = v.pipe(v.string(), v.maxLength(64));
const quoteEntry = v.nullish(v.object({ fetchedAt: time, snapshot: MarketSnapshotSchema }), null);
const historyEntry = v.object({
  key: v.pipe(v.string(), v.maxLength(40)),
  fetchedAt: time,
  klines: PriceHistorySchema,
});
const CacheSchema = v.object({
  version: v.optional(v.literal(1), 1),
  tickers: v.object({ IDR: quoteEntry, USDT: quoteEntry }),
  /** The newest first. */
  klines: v.optional(v.pipe(v.array(historyEntry), v.maxLength(MAX_CACHED_KLINES)), () => []),
});
const empty = (): v.InferOutput<typeof CacheSchema> => ({ version: 1, tickers: { IDR: null, USDT: null }, klines: [] });

const historyKey = (quote: string, symbol: string | null, interval: string) => [quote, symbol, interval].join(':');

export type MarketCacheDeps = { path: string; timers: Timers; log: Pick<Logger, 'warn'> };
export type MarketCache = ReturnType<typeof createMarketCache>;

export function createMarketCache({ path, timers, log }: MarketCacheDeps) {
  attempt(
    () => mkdirSync(dirname(path), { recursive: true }),
    () => {}, // the store tells when it cannot write
  );
  const store = new JsonStore({
    path,
    schema: CacheSchema,
    defaults: empty,
    debounceMs: WRITE_DELAY_MS,
    timers,
    onError: (err, context) => log.warn(context, { err }),
  });

  return Object.freeze({
    read(query: MarketQuery): { snapshot: MarketSnapshot; fetchedAt: string } | null {
      const { tickers, klines } = store.get();
      const entry = tickers[query.quote];
      const wanted = historyKey(query.quote, query.klines, query.interval);
      const history = klines.find(({ key }) => key === wanted)?.klines ?? null;
      return entry && { fetchedAt: entry.fetchedAt, snapshot: { ...entry.snapshot, klines: history } };
    },
    write(query: MarketQuery, snapshot: MarketSnapshot, fetchedAt: string) {
      const before = store.get();
      const { quote, klines: history } = snapshot;
      let { klines } = before;
      if (history?.symbol === query.klines) {
        const key = historyKey(quote, history.symbol, history.interval);
        const others = klines.filter((entry) => entry.key !== key);
        klines = [{ key, fetchedAt, klines: history }, ...others].slice(0, MAX_CACHED_KLINES);
      }
      const tickers = { ...before.tickers, [quote]: { fetchedAt, snapshot: { ...snapshot, klines: null } } };
      store.set({ version: 1, tickers, klines });
    },
    clear: () => store.erase(),
    flush: () => store.flush(),
  });
}
