/*
 * Pins the exact texts of the price, change and volume formatters, the place in the day's range
 * and the colours of the badges. The functions are called with fixed locales and share no state,
 * so the tests do not depend on their order.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { coinBadgeColors } from './coin-colors';
import { formatChange, formatCompact, formatPrice, formatQuotedPrice, rangePosition } from './market-format';

test('small prices get more decimals', () => {
  const write = (quote: 'IDR' | 'USDT', values: Array<number | null>) =>
    values.map((value) => formatPrice(value, quote, 'en-US'));
  assert.deepEqual(write('IDR', [1_234_567.8, 123.456, 5.4321, 0.0012346, 0]), [
    '1,234,568',
    '123.46',
    '5.432',
    '0.001235',
    '0',
  ]);
  // 1e-9 would need 12 decimals but is cut at 8, so it reads as zeros.
  assert.deepEqual(write('USDT', [65_000, 12.3456, 0.5, 1e-9, null]), [
    '65,000.00',
    '12.3456',
    '0.5000',
    '0.00000000',
    '—',
  ]);
  assert.equal(formatQuotedPrice(15_000, 'IDR', 'id-ID'), 'Rp 15.000');
});

test('changes, volumes and the place in the range', () => {
  // 0.005 is the smallest rise that counts; −0.004 is flat and loses its minus.
  assert.deepEqual(
    [0.005, -0.004, -0.5, null].map((value) => formatChange(value, 'en-US')),
    ['+0.01%', '0.00%', '−0.50%', '—'],
  );
  assert.deepEqual(
    [1_234_567, 999.456, 0].map((value) => formatCompact(value, 'en-US')),
    ['1.2M', '999.46', '0'],
  );
  // A price above the high is held at 1, and a range without width gives the middle.
  assert.deepEqual([rangePosition(130, 100, 120), rangePosition(1, 1, 1), rangePosition(1, 2, 0)], [1, 0.5, null]);
});

test.each([
  ['BTC', '#f7931a', '#14120e'],
  ['ETH', '#536bc7', '#ffffff'],
  ['USDT', '#1e8162', '#ffffff'],
  ['SOL', '#9945ff', '#ffffff'],
  ['ABC', '#2dbe58', '#14120e'],
])('the badge of %s can be read', (symbol, background, color) => {
  assert.deepEqual(coinBadgeColors(symbol), { background, color });
});
