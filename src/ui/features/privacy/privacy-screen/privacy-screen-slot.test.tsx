// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { onTestFinished, test, vi } from 'vitest';
import { installManualBridge } from '../../../../testing/fixtures/manual-bridge';
import { loadMarketView } from './market-loader';
import { privacyScreenSlot } from './privacy-screen-slot';
import { usePrivacyScreenStore as store } from './privacy-screen-store';
import { startPrivacyScreenSync } from './privacy-screen-sync';

// Drawing the dashboard throws, which puts the screen on its error path. A test that draws it
// cannot pass by way of the real dashboard.
vi.mock('./dashboard/market-screen', () => ({ MarketScreen: () => assert.fail('it cannot be drawn') }));
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * The store belongs to the module and outlives a test, so it is put back to its initial state
 * before the sync starts. What `startPrivacyScreenSync` returns is run when the test ends.
 */
function setup() {
  store.setState(store.getInitialState());
  const core = installManualBridge();
  onTestFinished(startPrivacyScreenSync(core.bridge));
  return core;
}
/**
 * Holds only the fields these tests need. Null gives an answer with tickers but without a chart.
 */
const view = (symbol: string | null) => ({ snapshot: { tickers: [{ symbol: 'BTC' }], klines: symbol && { symbol } } });

test('the window stays covered until the core has told, and a broken dashboard can still be left', async () => {
  const core = setup();
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const { useActive, Screen } = privacyScreenSlot;
  const Window = () => (useActive() ? <Screen /> : 'chats');
  const element = document.createElement('div');
  const root = createRoot(element, { onCaughtError() {} });
  onTestFinished(() => act(() => root.unmount()));
  await act(async () => root.render(<Window />));
  // While the status is unknown neither the chats nor the screen may be drawn, so the element has
  // to stay empty even after a failure.
  await core.request('privacyScreen:status').fail();
  assert.equal(element.innerHTML, '');

  // The status is asked for again after the failure. The wait is in real time, hence the limit of
  // 20 seconds.
  const again = await vi.waitFor(() => core.request('privacyScreen:status'), 20_000);
  await act(() => again.answer({ active: true }));
  // The dashboard comes through a dynamic import, so its failure shows only once that has settled.
  await act(() => vi.dynamicImportSettled());
  assert.doesNotMatch(element.textContent, /chats|Halvana/);
  element.querySelector('button')!.click();
  await act(() => core.request('privacyScreen:exit').answer({ ok: true, status: { active: false } }));
  assert.equal(element.textContent, 'chats');
});

test('the chart belongs to the asset that was chosen last', async () => {
  const core = setup();
  const charted = () => store.getState().market?.snapshot?.klines?.symbol;
  core.push('privacyScreen:changed', { active: true });
  await core.request('privacyScreen:status').answer({ active: false }); // older than the event
  // Nothing was chosen, so the first request names no asset. Its answer puts BTC first, and the
  // loader at once asks again with BTC; that second request is held open here.
  await core.request('privacyScreen:market').answer(view(null));
  const first = core.request('privacyScreen:market');
  assert.deepEqual(first.args, [{ klines: 'BTC', interval: '1h' }]);

  void loadMarketView({ selected: 'ETH' });
  await core.request('privacyScreen:market').answer(view('ETH'));
  // Arrives after a newer request was made, so the loader drops it by its number.
  await first.answer(view('BTC'));
  // A pushed view has no request number. Its candles are for BTC while ETH is chosen, so the ETH
  // chart must stay; `applyMarketView` holds that rule.
  core.push('privacyScreen:marketChanged', view('BTC'));
  assert.deepEqual([charted(), store.getState().loading, store.getState().status?.active], ['ETH', false, true]);
});
