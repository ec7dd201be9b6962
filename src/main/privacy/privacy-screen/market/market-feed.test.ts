// The feed with its real cache, against the local server.
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import type { Misdeed } from '../../../../local-server/frame/mischief';
import { MARKET_INTERVALS, MARKET_PATH, type MarketQuery, type MarketView } from '../../../../shared/privacy/market';
import { until } from '../../../../testing/desk/private-desktop';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { startTestServer } from '../../../../testing/fixtures/test-server';
import { watchFetch } from '../../../../testing/fixtures/watch-fetch';
import { nullLogger as log } from '../../../base/logging/logger';
import { fetchMarket } from './fetch-market';
import { createMarketCache } from './market-cache';
import { createMarketFeed } from './market-feed';

const QUERY: MarketQuery = { symbols: ['BTC', 'NEW1'], quote: 'IDR', klines: 'BTC', interval: '15m' };

async function setup() {
  const rig = await startTestServer();
  onTestFinished(rig.stop);
  const computer = { installId: 'one', name: 'PC', platform: 'linux', appVersion: '1.0.0' };
  const { access_token } = rig.server.logins.begin(rig.account().id, computer);
  const timers = createManualTimers();
  const now = () => 1_800_000_000_000 + timers.monotonicMs();
  const { fetch, asked } = watchFetch(() => true);
  const access = { fetch, apiUrl: rig.origin, timers, now, token: async () => access_token };
  const path = join(rig.folder, 'privacy-screen/market-cache.json');
  const open = () =>
    createMarketFeed({
      openCache: () => createMarketCache({ path, timers, log }),
      fetch: (query, signal) => fetchMarket(access, query, signal),
      now,
      timers,
      log,
    });
  const misbehave = (misdeed: Misdeed) => rig.server.mischief.answer(MARKET_PATH, misdeed, 1);
  return { rig, feed: open(), open, access, timers, asked, misbehave, path };
}

const reply = (body: unknown) => (_: unknown, response: ServerResponse) => response.end(JSON.stringify(body));

test('the sample prices move, agree with their candles, and are for signed-in desktops only', async () => {
  const { rig, feed, access } = await setup();
  for (const interval of MARKET_INTERVALS) {
    const { tickers, klines, attribution } = (await feed.load({ ...QUERY, interval })).snapshot!;
    const { points } = klines!;
    assert.match(attribution.name, /sample/i);
    assert.equal(points.at(-1)![4], tickers[0]!.last);
    assert.ok(
      points.every(([, open, high, low, close]) => low <= Math.min(open, close) && high >= Math.max(open, close)),
    );
    assert.ok(points.slice(1).every(([, open], index) => open === points[index]![4]));
    assert.ok(new Set(points.map((point) => point[4])).size > 90);
    if (interval === '15m') assert.equal(tickers[0]!.high_24h, Math.max(...points.map((point) => point[2])));
  }
  assert.deepEqual(rig.faults, []);
  access.token = async () => 'not-a-token';
  assert.equal((await feed.load(QUERY, { force: true })).error, 'signed_out');
});

test('a bad answer leaves the last prices in place, marked as delayed', async () => {
  const { feed, misbehave, timers, asked } = await setup();
  const good = (await feed.load(QUERY)).snapshot!;
  const cases: Array<[string, Misdeed, MarketView['error']]> = [
    ['huge', reply({ ...good, padding: 'x'.repeat(600_000) }), 'unavailable'],
    ['endless', (_, response) => response.write('x'.repeat(600_000)), 'unavailable'],
    ['no JSON', (_, response) => response.end('<html>'), 'unavailable'],
    ['another currency', reply({ ...good, quote: 'USDT' }), 'unavailable'],
    ['a link that is not https', reply({ ...good, attribution: { name: 'x', url: 'file:///etc' } }), 'unavailable'],
    ['redirected', (_, response) => response.writeHead(302, { Location: '/v1/desktop/me' }).end(), 'offline'],
    ['cut off', 'lose_answer', 'offline'],
    ['refused', { status: 503 }, 'unavailable'],
  ];
  for (const [name, misdeed, error] of cases) {
    misbehave(misdeed);
    const view = await feed.load(QUERY, { force: true });
    assert.deepEqual([view.snapshot, view.delayed, view.error], [good, true, error], name);
  }

  misbehave('silence');
  const before = asked.length;
  const slow = feed.load(QUERY, { force: true });
  await until(() => asked.length > before, 'the request');
  timers.advance(10_000);
  assert.equal((await slow).error, 'offline');
  assert.equal(feed.view({ ...QUERY, quote: 'USDT' }).error, null);
});

test('candles are put in order, and those of another asset or without a date are dropped', async () => {
  const { feed, misbehave } = await setup();
  const good = (await feed.load({ ...QUERY, klines: null })).snapshot!;
  const points = [3, 1e19, 1, 3, 2].map((time) => [time, 1, 1, 1, 1, 1]);
  const timesAfter = async (symbol: string) => {
    misbehave(reply({ ...good, klines: { symbol, interval: '15m', points } }));
    return (await feed.load(QUERY, { force: true })).snapshot?.klines?.points.map(([time]) => time);
  };
  assert.equal(await timesAfter('ETH'), undefined);
  assert.deepEqual(await timesAfter('BTC'), [1, 2, 3]);
});

test('it asks sparingly: once for the same data, twenty times a minute, and not while the server says no', async () => {
  const { feed, timers, asked, misbehave } = await setup();
  await Promise.all([feed.load(QUERY), feed.load(QUERY)]);
  await feed.load(QUERY);
  assert.equal(asked.length, 1);
  for (let round = 0; round < 25; round++) await feed.load(QUERY, { force: true });
  assert.equal(asked.length, 20);

  for (const [retryAfterS, pauseMs] of [
    [0, 1_000],
    [120, 120_000],
    [999_999, 600_000],
  ] as const) {
    timers.advance(60_000);
    misbehave({ status: 429, retryAfterS });
    await feed.load(QUERY);
    timers.advance(pauseMs - 1);
    assert.equal((await feed.load(QUERY)).error, 'rate_limited');
    timers.advance(1);
    assert.equal((await feed.load(QUERY)).error, null);
  }
});

test('it refreshes until it is stopped; its cache outlives it, ages, and can be wiped', async () => {
  const { feed, open, timers, asked, path } = await setup();
  const views: MarketView[] = [];
  feed.onView((view) => views.push(view));
  feed.start(QUERY);
  await until(() => views.length === 1, 'the first prices');
  timers.advance(20_000);
  await until(() => views.length === 2, 'the next prices');

  const late = feed.load({ ...QUERY, quote: 'USDT' });
  feed.stop();
  feed.flush();
  assert.deepEqual(await late, { snapshot: null, delayed: false, fetchedAt: null, error: null });
  const askedSoFar = asked.length;
  await timers.advanceAsync(44_000);
  assert.deepEqual(open().view(QUERY), views[1]);
  await timers.advanceAsync(1_000);
  assert.equal(open().view(QUERY).delayed, true);
  assert.equal(asked.length, askedSoFar);

  feed.clearCache();
  assert.equal(existsSync(path), false);
});
