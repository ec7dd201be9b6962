// One request for prices. Whatever comes back ends as a snapshot or as one of four reasons.
import * as v from 'valibot';
import { attemptAsync } from '../../../../shared/base/attempt';
import {
  MARKET_PATH,
  type MarketError,
  type MarketQuery,
  type MarketSnapshot,
  MarketSnapshotSchema,
} from '../../../../shared/privacy/market';
import { type ApiAccess, type ApiAnswer, exchange } from '../../../online/account/api/exchange';

const MAX_RESPONSE_BYTES = 512 * 1_024;
const FETCH_TIMEOUT_MS = 10_000;
const RETRY_AFTER_MS = { min: 1_000, max: 600_000 };

type FetchError = Exclude<MarketError, 'not_implemented'>;
export type MarketFetchResult =
  { ok: true; snapshot: MarketSnapshot } | { ok: false; error: FetchError; retryAfterMs: number | null };
export type MarketAccess = ApiAccess & { token: () => Promise<string | null> };

const fail = (error: FetchError, retryAfterMs: number | null = null) => ({ ok: false, error, retryAfterMs }) as const;

/** No server may silence the dashboard for longer than ten minutes. */
function readRetryAfter({ header, retryAfterMs }: ApiAnswer): number | null {
  // Seven or more digits in the header give null, as if no wait had been named, instead of the
  // ten-minute cap.
  if (retryAfterMs === null || /^\s*\d{7,}\s*$/.test(header('retry-after') ?? '')) return null;
  // A wait of 200 ms becomes 1,000 and one of 900,000 ms becomes 600,000.
  return Math.min(Math.max(retryAfterMs, RETRY_AFTER_MS.min), RETRY_AFTER_MS.max);
}

function readAnswer(answer: ApiAnswer, query: MarketQuery): MarketFetchResult {
  if (answer.status === 401) return fail('signed_out');
  if (answer.status !== 200)
    return fail(answer.status === 429 ? 'rate_limited' : 'unavailable', readRetryAfter(answer));
  const parsed = v.safeParse(MarketSnapshotSchema, answer.json, { abortEarly: true });
  // A snapshot in another quote than the one asked for is discarded whole, since its prices would
  // be read in the wrong unit.
  if (!parsed.success || parsed.output.quote !== query.quote) return fail('unavailable');
  const { klines } = parsed.output;
  // Klines for another symbol are dropped while the prices stay. When none were asked for,
  // `query.klines` is null and no symbol equals it, so the result is null too.
  return { ok: true, snapshot: { ...parsed.output, klines: klines?.symbol === query.klines ? klines : null } };
}

export async function fetchMarket(
  access: MarketAccess,
  query: MarketQuery,
  signal: AbortSignal,
): Promise<MarketFetchResult> {
  // A token lookup that fails counts as being signed out, and no request is made.
  const token = await attemptAsync(access.token, () => null);
  if (!token) return fail('signed_out');
  const { symbols, quote, klines, interval } = query;
  const search = new URLSearchParams({ symbols: symbols.join(), quote, ...(klines !== null && { klines, interval }) });
  // An answer with any status goes to `readAnswer`; a rejection of `exchange` becomes `offline`
  // whatever its cause, with no wait attached.
  return exchange(access, {
    method: 'GET',
    path: `${MARKET_PATH}?${search}`,
    token,
    limitMs: FETCH_TIMEOUT_MS,
    maxBytes: MAX_RESPONSE_BYTES,
    signal,
  }).then(
    (answer) => readAnswer(answer, query),
    () => fail('offline'),
  );
}
