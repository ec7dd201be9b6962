// Keeps the prices fresh while the privacy screen is on, and never asks more often than the server likes.
import { MARKET_REFRESH_MS } from '../../../../shared/app/settings';
import { createEvent } from '../../../../shared/base/event';
import type { MarketError, MarketQuery, MarketQuote, MarketView } from '../../../../shared/privacy/market';
import { SlidingWindowLimiter } from '../../../base/limits/sliding-window-limiter';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { MarketFetchResult } from './fetch-market';
import type { MarketCache } from './market-cache';

const DELAYED_AFTER_MS = 2 * MARKET_REFRESH_MS + 5_000;
const MIN_REFETCH_MS = 8_000;
const CLIENT_LIMIT_PER_MINUTE = 20;

export type MarketFeedDeps = {
  /** Its file is read at the first use. */
  openCache: () => MarketCache;
  fetch: (query: MarketQuery, signal: AbortSignal) => Promise<MarketFetchResult>;
  now: () => number;
  timers: Timers;
  log: Pick<Logger, 'info' | 'warn'>;
};
export type MarketFeed = ReturnType<typeof createMarketFeed>;

const fetchKey = ({ quote, symbols, klines, interval }: MarketQuery) =>
  [quote, symbols.join(), klines, klines && interval].join('|');

export function createMarketFeed({ openCache, fetch, now, timers, log }: MarketFeedDeps) {
  const viewed = createEvent<MarketView>((err) => log.warn('pendengar data pasar gagal', { err }));
  const errors = new Map<MarketQuote, MarketError>();
  const succeededAtMs = new Map<string, number>();
  const flights = new Map<string, Promise<MarketView>>();
  const starts = new SlidingWindowLimiter(CLIENT_LIMIT_PER_MINUTE, 60_000);
  const nextRefresh = createTimerSlot(timers);
  let opened: MarketCache | null = null;
  let blockedUntilMs = 0;
  let focused: MarketQuery | null = null;
  let run = new AbortController();

  const cache = () => (opened ??= openCache());

  function view(query: MarketQuery): MarketView {
    const error = errors.get(query.quote) ?? null;
    const cached = cache().read(query);
    if (!cached) return { snapshot: null, delayed: false, fetchedAt: null, error };
    const isRecent = now() - Date.parse(cached.fetchedAt) < DELAYED_AFTER_MS;
    return { ...cached, delayed: cached.snapshot.stale || error !== null || !isRecent, error };
  }

  function record(query: MarketQuery, result: MarketFetchResult) {
    if (result.ok) {
      cache().write(query, result.snapshot, new Date(now()).toISOString());
      errors.delete(query.quote);
      succeededAtMs.set(fetchKey(query), timers.monotonicMs());
      return;
    }
    errors.set(query.quote, result.error);
    blockedUntilMs = Math.max(blockedUntilMs, timers.monotonicMs() + (result.retryAfterMs ?? 0));
    log.info('data pasar tidak diperbarui', { reason: result.error });
  }

  async function load(query: MarketQuery, { force = false } = {}): Promise<MarketView> {
    const key = fetchKey(query);
    const flying = flights.get(key);
    if (flying) return flying;
    const nowMs = timers.monotonicMs();
    const isFresh = nowMs - (succeededAtMs.get(key) ?? Number.NEGATIVE_INFINITY) < MIN_REFETCH_MS;
    if ((isFresh && !force) || nowMs < blockedUntilMs || !starts.tryTake('market', nowMs)) return view(query);

    const { signal } = run;
    const flight = fetch(query, signal)
      .then((result) => {
        if (!signal.aborted) record(query, result);
        return view(query);
      })
      .finally(() => signal.aborted || flights.delete(key)); // after an abort the key may be another flight's
    flights.set(key, flight);
    return flight;
  }

  async function refresh() {
    const query = focused;
    if (!query) return;
    const { signal } = run;
    const fresh = await load(query, { force: true }).catch((err) => {
      log.warn('pembaruan data pasar gagal', { err });
      return view(query);
    });
    if (signal.aborted || !focused) return;
    nextRefresh.set(Math.max(MARKET_REFRESH_MS, blockedUntilMs - timers.monotonicMs()), refresh);
    if (fetchKey(focused) === fetchKey(query)) viewed.emit(fresh);
  }

  function abortFlights() {
    run.abort();
    run = new AbortController();
    flights.clear();
  }

  return Object.freeze({
    /** What is known, without asking. */
    view,
    load,
    /** After each refresh. */
    onView: viewed.on,
    running: () => focused !== null,
    start(query: MarketQuery) {
      focused = query;
      void refresh();
    },
    focus(query: MarketQuery) {
      if (!focused || fetchKey(focused) === fetchKey(query)) return;
      focused = query;
      void refresh();
    },
    stop() {
      focused = null;
      nextRefresh.cancel();
      abortFlights();
    },
    clearCache() {
      abortFlights(); // an answer on its way would fill it again
      succeededAtMs.clear();
      errors.clear();
      cache().clear();
      if (focused) nextRefresh.set(MARKET_REFRESH_MS, refresh);
    },
    flush: () => opened?.flush(),
  });
}
