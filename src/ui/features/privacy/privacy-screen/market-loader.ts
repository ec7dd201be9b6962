// Asks the core for the prices of what is chosen on the dashboard. Only the newest answer counts.
import type { MarketView } from '../../../../shared/privacy/market';
import { getBridge } from '../../../state/bridge/bridge';
import { type PrivacyScreenState, usePrivacyScreenStore } from './privacy-screen-store';

const { getState, setState } = usePrivacyScreenStore;
let newestRequest = 0;

export const selectedMarketSymbol = ({ selected, market }: PrivacyScreenState) =>
  selected ?? market?.snapshot?.tickers[0]?.symbol ?? null;

/** Late candles of an asset that the user has left do not replace the chart. */
export function applyMarketView(view: MarketView) {
  const { selected, market } = getState();
  const { snapshot } = view;
  if (!snapshot?.klines || selected === null || snapshot.klines.symbol === selected) return setState({ market: view });
  const kept = market?.snapshot?.quote === snapshot.quote ? market.snapshot.klines : null;
  setState({ market: { ...view, snapshot: { ...snapshot, klines: kept } } });
}

/** Never fails: the prices that are there stay. */
export async function loadMarketView(patch: Partial<Pick<PrivacyScreenState, 'selected' | 'interval' | 'quote'>> = {}) {
  setState({ ...patch, loading: true });
  const { interval, quote } = getState();
  const klines = selectedMarketSymbol(getState());
  const request = ++newestRequest;
  const view = await getBridge()
    .invoke('privacyScreen:market', { klines, interval, ...(quote && { quote }) })
    .catch(() => null);
  if (request !== newestRequest) return;
  if (view) applyMarketView(view);
  // Only the answer tells which asset comes first.
  const first = selectedMarketSymbol(getState());
  if (first !== null && first !== klines) await loadMarketView();
  else setState({ loading: false });
}

export const selectMarketSymbol = (selected: string) => void loadMarketView({ selected });
