// How the dashboard writes prices, changes, volumes and times.
import type { MarketQuote } from '../../../../../shared/privacy/market';
import { dateFormat, numberFormat } from '../../../../texts/formatters';

export type Direction = 'up' | 'down' | 'flat';
type Value = number | null | undefined;

const MISSING = '—';
/**
 * Half of the last decimal shown. Anything smaller would round to 0.00, so it gets no sign, arrow
 * or colour of its own.
 */
const FLAT_BELOW_PERCENT = 0.005;

/**
 * Null, undefined, NaN and the infinities all count as missing.
 */
const isNumber = (value: Value): value is number => Number.isFinite(value);

const withDecimals = (value: number, decimals: number, locale: string) =>
  numberFormat(locale, { minimumFractionDigits: decimals, maximumFractionDigits: decimals }).format(value);

export function priceDecimals(value: number, quote: MarketQuote): number {
  const size = Math.abs(value);
  const isRupiah = quote === 'IDR';
  // Zero has to be caught before the logarithm below, which would give minus infinity and so the
  // full eight decimals.
  if (size === 0 || !Number.isFinite(size) || size >= 1_000) return isRupiah ? 0 : 2;
  if (size >= 100) return 2;
  if (size >= 10) return isRupiah ? 2 : 4;
  if (size >= 1) return isRupiah ? 3 : 4;
  // Keeps about four significant digits below 1. For 0.0012346 the logarithm rounds down to −3, so
  // there are 6 decimals and the text is 0.001235. Eight is the limit.
  return Math.min(8, 3 - Math.floor(Math.log10(size)));
}

export const formatPrice = (value: Value, quote: MarketQuote, locale: string) =>
  isNumber(value) ? withDecimals(value, priceDecimals(value, quote), locale) : MISSING;

export function formatQuotedPrice(value: Value, quote: MarketQuote, locale: string): string {
  if (!isNumber(value)) return MISSING;
  const price = formatPrice(value, quote, locale);
  return quote === 'IDR' ? `Rp ${price}` : `${price} USDT`;
}

export function changeDirection(percent: Value): Direction | null {
  if (!isNumber(percent)) return null;
  if (Math.abs(percent) < FLAT_BELOW_PERCENT) return 'flat';
  return percent > 0 ? 'up' : 'down';
}

export function formatChange(percent: Value, locale: string): string {
  if (!isNumber(percent)) return MISSING;
  // The sign is written here and the number is formatted without one, so a fall does not get two.
  // A flat change is written as plain 0, which avoids a "−0.00".
  const sign = { up: '+', down: '−', flat: '' }[changeDirection(percent) ?? 'flat'];
  return `${sign}${withDecimals(sign ? Math.abs(percent) : 0, 2, locale)}%`;
}

/**
 * A missing change has no direction and falls back to 'flat', so the dash stands without an arrow.
 */
export const formatArrowChange = (percent: Value, locale: string) =>
  `${{ up: '▲ ', down: '▼ ', flat: '' }[changeDirection(percent) ?? 'flat']}${formatChange(percent, locale)}`;

/**
 * 1,234,567 becomes 1.2M, while 999.456 keeps two decimals as 999.46.
 */
export const formatCompact = (value: Value, locale: string) =>
  isNumber(value)
    ? numberFormat(locale, { notation: 'compact', maximumFractionDigits: value >= 1_000 ? 1 : 2 }).format(value)
    : MISSING;

/** From 0 at the low to 1 at the high. */
export function rangePosition(last: number, low: Value, high: Value): number | null {
  // Equal ends would divide by zero, so they give the middle. The result is clamped because the
  // last price can lie outside the given range: 130 in 100 to 120 gives 1.
  if (!isNumber(low) || !isNumber(high) || high < low) return null;
  return high === low ? 0.5 : Math.min(1, Math.max(0, (last - low) / (high - low)));
}

export function formatClock(isoTime: string | null | undefined, locale: string): string {
  const atMs = Date.parse(isoTime ?? '');
  // A time that cannot be parsed gives an empty text and never reaches the formatter.
  if (Number.isNaN(atMs)) return '';
  return dateFormat(locale, { hour: '2-digit', minute: '2-digit', second: '2-digit' }).format(atMs);
}

const DIRECTION_TEXT = { up: 'text-success', down: 'text-danger', flat: 'text-muted' } as const;
export const directionClass = (percent: Value) => DIRECTION_TEXT[changeDirection(percent) ?? 'flat'];
